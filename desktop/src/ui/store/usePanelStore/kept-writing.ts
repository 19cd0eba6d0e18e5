/** Edits that have not been saved, and what local agents have not been told yet, are the user's drafts. */
import { keepDrafts, keptDrafts, onDraftsRead } from '../../services/drafts';
import { fileTab } from './ad-hoc-tabs';
import { FILES_TAB } from './slice';
import type { FileEdit, PanelState } from './types';

interface PanelStore {
  getState: () => PanelState;
  setState: (fields: Partial<PanelState>) => void;
  subscribe: (listener: (state: PanelState, before: PanelState) => void) => void;
}

export function keepWriting({ getState, setState, subscribe }: PanelStore): void {
  onDraftsRead(() => {
    // The mark tells a draft from an earlier run from one begun now; the first change through
    // `setFileEdit` takes it off.
    const edits = keptDrafts<FileEdit>('file-edit').map(([key, edit]) => [key, { ...edit, isLeftOver: true }] as const);
    setState({
      followUps: Object.fromEntries(keptDrafts<string>('follow-up')),
      fileEdits: Object.fromEntries(edits),
    });
    // Follow-ups alone don't open the panel. Past this point there is at least one edit, so
    // `tabs.at(-1)!` holds.
    if (edits.length === 0) return;
    const tabs = edits.map(([, edit]) => fileTab(edit));
    setState({ adHocFileTabs: tabs, adHocActiveTabId: tabs.at(-1)!.id, activeTabId: FILES_TAB, isOpen: true });
    for (const { id } of tabs) void getState().refreshAdHocFile(id);
  });

  subscribe(({ fileEdits, followUps }, before) => {
    // Compares by reference: each change puts a new object in place, so one that was altered in
    // place would not be kept.
    if (fileEdits !== before.fileEdits) keepDrafts('file-edit', fileEdits);
    if (followUps !== before.followUps) keepDrafts('follow-up', followUps);
  });
}
