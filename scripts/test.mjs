// npm test: types, lint, unit and end-to-end tests. Arguments go to the test runner.
import { existsSync } from 'node:fs';
import { canInstall, installSystemPackages, prepare, run, runTool } from './prepare.mjs';
import { runVitest } from './vitest.mjs';

prepare();
runTool('tsc', ['-p', '.']);
runTool('biome', ['check', '--error-on-warnings', '.']);
run(process.execPath, ['scripts/build.mjs']);

// Secure storage is tested against a real credential store where the machine can run one.
const hasKeyring = () =>
  ['/usr/bin/dbus-run-session', '/usr/bin/gnome-keyring-daemon'].every((path) => existsSync(path));
if (canInstall && !hasKeyring()) installSystemPackages(['dbus', 'gnome-keyring']);
const isUnlocked = process.platform === 'linux' && hasKeyring();
runVitest(['unit', 'e2e'], process.argv.slice(2), isUnlocked ? ['scripts/with-keyring'] : []);
