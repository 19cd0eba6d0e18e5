// npm run picture: takes the README's picture from the running application.
import { prepare, run } from './prepare.mjs';
import { runVitest } from './vitest.mjs';

prepare();
run(process.execPath, ['scripts/build.mjs']);
runVitest(['picture']);
