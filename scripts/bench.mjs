// npm run bench: speed, as ratios within one run.
import { join } from 'node:path';
import { prepare, root, run } from './prepare.mjs';

prepare();
run(process.execPath, ['scripts/build.mjs']);
const bin = join(root, 'node_modules', '.bin', process.platform === 'win32' ? 'vitest.cmd' : 'vitest');
run(bin, ['run', '--project', 'bench', ...process.argv.slice(2)], { shell: process.platform === 'win32' });
