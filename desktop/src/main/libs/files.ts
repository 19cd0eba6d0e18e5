import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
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

/** More than anybody reads. */
const LARGEST_TEXT = 50 * 1024 * 1024;

/**
 * The text of a file in a folder where agents, too, make what they like. A pipe or a device would never end, and nothing else
 * would work meanwhile.
 */
export function readTextFileSync(path: string): string {
  const about = statSync(path);
  if (!about.isFile()) throw new Error('This is not a file that can be read.');
  if (about.size > LARGEST_TEXT) throw new Error('This file is too large to be shown.');
  return readFileSync(path, 'utf8');
}

/**
 * What the page needs of a file's text. Other files are shown by their own viewers: of those it only has to know that they are no
 * text, and whether they have changed. Their bytes written as letters would keep it busy for many seconds.
 */
export const textOrDigest = (content: string): string =>
  content.includes('\0') ? `\0${createHash('sha256').update(content).digest('hex')}` : content;
