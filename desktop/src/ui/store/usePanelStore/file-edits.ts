/**
 * Edits in progress. Their text belongs to the file, not to what the panel shows: it outlives every refresh, every push
 * of tabs, every change of session and the application itself, until it is saved or cancelled.
 */
import { fileService, type ViewerFile } from '../../services/web-file-service';
import { type PanelAccess, type Slice, without } from './slice';
import type { FileEdit, PanelData } from './types';

/** Names one file; also the id of the tab in which the user opens it. */
export const fileKey = (path: string, workspace: string | undefined, threadId: string): string =>
  `file:${threadId}:${workspace ?? ''}:${path}`;

/**
 * Writes an edit over what its user knows of: what the file held when they began, or what they have been shown since.
 * Anything else was written elsewhere meanwhile. It is given back, and the user decides.
 */
export async function writeOverKnown(
  { path, workspace = '', threadId }: Pick<FileEdit, 'path' | 'workspace' | 'threadId'>,
  text: string,
  known: (string | undefined)[],
): Promise<ViewerFile | undefined> {
  const now = await fileService.findFile(path, workspace, threadId);
  if (now && now.content !== text && !known.includes(now.content)) return now;
  await fileService.writeFile(path, workspace, threadId, text);
  return undefined;
}

/** The page stands still at each letter that is typed into a longer field. */
const EDIT_LIMIT = 1_000_000;

export const CHANGED_ELSEWHERE = 'Somebody else has changed the file.';

/** Ends an edit whose text has been saved; one that went on meanwhile stays open. */
export const withoutSavedEdit = (
  { fileEdits }: PanelData,
  key: string,
  saved: string,
): Pick<PanelData, 'fileEdits'> => ({
  fileEdits: fileEdits[key]?.text === saved ? without(fileEdits, key) : fileEdits,
});

export function fileEdits({ get, set }: PanelAccess): Slice<'beginFileEdit' | 'setFileEdit' | 'endFileEdit'> {
  return {
    beginFileEdit: async (path, workspace, threadId) => {
      const key = fileKey(path, workspace, threadId);
      if (key in get().fileEdits) return;
      const file = await fileService.readFile(path, workspace ?? '', threadId);
      if (key in get().fileEdits) return;
      if (file.encoding !== 'utf8') throw new Error('The file no longer holds text');
      if (file.content.length > EDIT_LIMIT) throw new Error('The file is too large. Open it in an editor instead.');
      const edit: FileEdit = { text: file.content, from: file.content, path, workspace, threadId };
      set(({ fileEdits: edits, adHocFileTabs }) => ({
        fileEdits: { ...edits, [key]: edit },
        adHocFileTabs: adHocFileTabs.map((tab) => (tab.id === key ? { ...tab, ...file, error: undefined } : tab)),
      }));
    },
    setFileEdit: (key, text) => {
      const edit = get().fileEdits[key];
      if (edit)
        set(({ fileEdits: edits }) => ({ fileEdits: { ...edits, [key]: { ...edit, text, isLeftOver: undefined } } }));
    },
    endFileEdit: (key) => set(({ fileEdits: edits }) => ({ fileEdits: without(edits, key) })),
  };
}
