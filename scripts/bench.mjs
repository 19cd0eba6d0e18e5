// npm run bench: speed, as ratios within one run.
import { prepare, run } from './prepare.mjs';
import { runVitest, withCredentialStore } from './vitest.mjs';

prepare();
run(process.execPath, ['scripts/build.mjs']);
runVitest(['bench'], process.argv.slice(2), withCredentialStore());
