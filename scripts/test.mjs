// npm test: types, lint, unit and end-to-end tests. Arguments go to the test runner.
import { prepare, run, runTool } from './prepare.mjs';
import { runVitest, withCredentialStore } from './vitest.mjs';

prepare();
runTool('tsc', ['-p', '.']);
runTool('biome', ['check', '--error-on-warnings', '.']);
run(process.execPath, ['scripts/build.mjs']);

runVitest(['unit', 'e2e'], process.argv.slice(2), withCredentialStore());
