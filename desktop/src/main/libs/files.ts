import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { keyedQueue } from '../../shared/async';

const inTurn = keyedQueue<string>();

/**
 * Writes beside the target and renames onto it, so that the target is always the old or the new content, whole.
 * Writers of one target take turns; a temporary file found there is the rest of a run that was killed.
 */
export function writeFileAtomically(
  target: string,
  bytes: string | Uint8Array,
  temporarySuffix = '.tmp',
  mode?: number,
): Promise<void> {
  return inTurn(target, async () => {
    const temporary = `${target}${temporarySuffix}`;
    await rm(temporary, { force: true });
    try {
      await writeFile(temporary, bytes, { flag: 'wx', flush: true, mode });
      await rename(temporary, target);
    } catch (error) {
      await rm(temporary, { force: true }).catch(() => undefined);
      throw error;
    }
  });
}

/** The same at once, for the small files of start and quit. Creates the folder. */
export function writeFileAtomicallySync(target: string, bytes: string | Uint8Array, mode?: number): void {
  const temporary = `${target}.${process.pid}.tmp`;
  mkdirSync(dirname(target), { recursive: true });
  rmSync(temporary, { force: true });
  try {
    writeFileSync(temporary, bytes, { flag: 'wx', flush: true, mode });
    renameSync(temporary, target);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
