/*
 * Runs `runOpener` on real shell scripts: an opener that leaves its viewer in the background, one
 * that lasts as long as the viewer, and one that fails at once.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { runOpener } from './run-program';

const open = (script: string, limit: number) => runOpener({ program: 'sh', args: ['-c', script] }, limit);

it.skipIf(process.platform === 'win32')('what was opened lives on, whatever it still has to say', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kavu-opened-'));
  const [released, alive] = [join(folder, 'released'), join(folder, 'alive')];
  try {
    // The viewer writes its warning only once `released` exists, so after `runOpener` has
    // answered. `alive` then appears only if that late write did not end it.
    const viewer = `(until [ -e ${released} ]; do sleep 0.02; done; echo warning >&2; echo text; touch ${alive})`;
    for (const opener of [`${viewer} &`, viewer]) {
      expect(await open(opener, 200)).toMatchObject({ code: 0 });
      writeFileSync(released, '');
      await vi.waitFor(() => expect(existsSync(alive)).toBe(true), 15_000);
      for (const mark of [released, alive]) rmSync(mark);
    }
    expect(await open('echo No program opens this >&2; exit 3', 5000)).toMatchObject({
      code: 3,
      errorText: 'No program opens this',
    });
  } finally {
    rmSync(folder, { recursive: true });
  }
});
