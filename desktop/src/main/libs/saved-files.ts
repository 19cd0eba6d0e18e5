/** Text files that the user saves through the system's dialog. */
import { extname } from 'node:path';
import { dialogs } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import type { TextFileSaveRequest } from '../../shared/types';
import { getMainWindow } from '../main-window';
import { writeFileAtomically } from './files';

export function requireWindow() {
  const window = getMainWindow();
  if (!window) throw new Error('The application window is not available');
  return window;
}

/** Writes a file that the user named: whole, or not at all. */
export async function writeUserFile(target: string, bytes: string | Uint8Array): Promise<void> {
  try {
    await writeFileAtomically(target, bytes, `.kavu-download-${process.pid}-${Date.now()}`);
  } catch (error) {
    reportHandled(error);
    throw error;
  }
}

const KIND_NAMES: Record<string, string> = {
  csv: 'CSV files',
  md: 'Markdown files',
  txt: 'Text files',
  json: 'JSON files',
};

/** The filter of the file's own kind, so that the dialog neither forces nor appends another ending. */
function filterFor(defaultPath: string): { name: string; extensions: string[] } | undefined {
  const extension = extname(defaultPath).slice(1).toLowerCase();
  return extension
    ? { name: KIND_NAMES[extension] ?? `${extension.toUpperCase()} files`, extensions: [extension] }
    : undefined;
}

export async function saveTextFile(request: TextFileSaveRequest): Promise<{ saved: boolean; path?: string }> {
  const { defaultPath, content } = request;
  const path = await dialogs.chooseSavePath({ window: requireWindow(), defaultPath, filter: filterFor(defaultPath) });
  if (!path) return { saved: false };
  await writeUserFile(path, content);
  return { saved: true, path };
}
