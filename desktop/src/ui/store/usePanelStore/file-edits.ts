/**
 * Edits in progress. Their text belongs to the file, not to what the panel shows: it outlives every refresh, every push
 * of tabs and every change of session, until it is saved or cancelled.
 */
import { fileService } from '../../services/web-file-service';
import { type PanelAccess, type Slice, without } from './slice';
import type { PanelData } from './types';

/** Names one file; also the id of the tab in which the user opens it. */
export const fileKey = (path: string, workspace: string | undefined, threadId: string): string =>
  `file:${threadId}:${workspace ?? ''}:${path}`;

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
      set(({ fileEdits: edits, adHocFileTabs }) => ({
        fileEdits: { ...edits, [key]: { text: file.content, from: file.content } },
        adHocFileTabs: adHocFileTabs.map((tab) => (tab.id === key ? { ...tab, ...file, error: undefined } : tab)),
      }));
    },
    setFileEdit: (key, text) => {
      const edit = get().fileEdits[key];
      if (edit) set(({ fileEdits: edits }) => ({ fileEdits: { ...edits, [key]: { ...edit, text } } }));
    },
    endFileEdit: (key) => set(({ fileEdits: edits }) => ({ fileEdits: without(edits, key) })),
  };
}
