import { join } from 'node:path';
import { root, run } from './prepare.mjs';

/** Runs tests of the named projects; further arguments choose among them. */
export function runVitest(projects, args = [], through = []) {
  const windows = process.platform === 'win32';
  const vitest = join(root, 'node_modules', '.bin', windows ? 'vitest.cmd' : 'vitest');
  const command = [...through, vitest, 'run', ...projects.flatMap((name) => ['--project', name]), ...args];
  run(command[0], command.slice(1), { shell: windows });
}
