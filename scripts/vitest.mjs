import { runTool } from './prepare.mjs';

/** Runs tests of the named projects; further arguments choose among them. */
export const runVitest = (projects, args = [], through = []) =>
  runTool('vitest', ['run', ...projects.flatMap((name) => ['--project', name]), ...args], through);
