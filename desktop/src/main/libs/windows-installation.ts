import { lstatSync } from 'node:fs';
import { dirname } from 'node:path';

/**
 * The Windows installer marks its work with an entry beside the folder that it replaces. A marker that
 * cannot be examined counts as one: starting in the middle of an installation breaks it.
 */
export function isWindowsInstallationInProgress(
  platform: NodeJS.Platform,
  packaged: boolean,
  executablePath: string,
): boolean {
  if (platform !== 'win32' || !packaged) return false;
  try {
    lstatSync(`${dirname(executablePath)}.installing`);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ENOENT';
  }
}
