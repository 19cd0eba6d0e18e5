import { existsSync } from 'node:fs';
import { canInstall, installSystemPackages, runTool } from './prepare.mjs';

const hasKeyring = () =>
  ['/usr/bin/dbus-run-session', '/usr/bin/gnome-keyring-daemon'].every((path) => existsSync(path));

/** What runs a command beside a real credential store; nothing where the machine cannot run one. */
export function withCredentialStore() {
  if (canInstall && !hasKeyring()) installSystemPackages(['dbus', 'gnome-keyring']);
  return process.platform === 'linux' && hasKeyring() ? ['scripts/with-keyring'] : [];
}

/** Runs tests of the named projects; further arguments choose among them. */
export const runVitest = (projects, args = [], through = []) =>
  runTool('vitest', ['run', ...projects.flatMap((name) => ['--project', name]), ...args], through);
