// npm test: types, lint, unit and end-to-end tests. Arguments go to the test runner.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { canInstall, installSystemPackages, prepare, root, run } from './prepare.mjs';
import { runVitest } from './vitest.mjs';

prepare();
const bin = (name) => join(root, 'node_modules', '.bin', process.platform === 'win32' ? `${name}.cmd` : name);
const options = { shell: process.platform === 'win32' };
run(bin('tsc'), ['-p', '.'], options);
run(bin('biome'), ['check', '--error-on-warnings', '.'], options);
run(process.execPath, ['scripts/build.mjs']);

// Secure storage is tested against a real credential store where the machine can run one.
const hasKeyring = () =>
  ['/usr/bin/dbus-run-session', '/usr/bin/gnome-keyring-daemon'].every((path) => existsSync(path));
if (canInstall && !hasKeyring()) installSystemPackages(['dbus', 'gnome-keyring']);
const isUnlocked = process.platform === 'linux' && hasKeyring();
runVitest(['unit', 'e2e'], process.argv.slice(2), isUnlocked ? ['scripts/with-keyring'] : []);
