/** The tabs that a running agent puts into the panel, with the files that they show. */
import { newestByKey } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { PanelTab } from '../../../shared/types';
import { mayPanelOpen } from '../../lib/room';
import { fileService } from '../../services/web-file-service';
import { CHANGED_ELSEWHERE, fileKey, withoutSavedEdit, writeOverKnown } from './file-edits';
import { FILES_TAB, LOCAL_AGENTS_TAB, type PanelAccess, type Slice } from './slice';
import type { PanelData, PanelFileContent } from './types';

const isEdited = ({ fileEdits }: PanelData, tab: PanelTab | undefined): boolean =>
  tab?.type === 'file' &&
  Object.values(fileEdits).some(({ path, workspace }) => path === tab.path && workspace === tab.workspace);

/** The user is typing in the panel: in a file, to a local agent or in any other field. What others bring there waits. */
function isWriting(state: PanelData): boolean {
  const { isOpen, activeTabId, adHocActiveTabId, jsonTabs, fileEdits, followUps } = state;
  if (!isOpen) return false;
  if (activeTabId === FILES_TAB && adHocActiveTabId !== null && adHocActiveTabId in fileEdits) return true;
  if (activeTabId === LOCAL_AGENTS_TAB && Object.keys(followUps).length > 0) return true;
  const shown = jsonTabs.find(({ id }) => id === activeTabId);
  return (
    isEdited(state, shown) || Boolean(globalThis.document?.querySelector('#right-panel :is(input, textarea):focus'))
  );
}

/** An agent's new tabs, with those in which the user is editing a file as they are. */
function besideEdits(state: PanelData, tabs: PanelTab[]): PanelTab[] {
  const edited = new Map(state.jsonTabs.filter((tab) => isEdited(state, tab)).map((tab) => [tab.id, tab]));
  const all = tabs.map((tab) => edited.get(tab.id) ?? tab);
  return [...all, ...[...edited.values()].filter((tab) => !all.includes(tab))];
}

export function agentTabs({
  get,
  set,
}: PanelAccess): Slice<'offerTab' | 'setLLMTabs' | 'clearPanelJson' | 'refreshFileTab' | 'saveFileTab'> {
  const reads = newestByKey<string>();
  /** Replaced with the session in view: another one's tabs may have the same ids. */
  let view = {};
  const patchContent = (tabId: string, fields: PanelFileContent) =>
    set(({ fileTabContent }) => ({
      fileTabContent: { ...fileTabContent, [tabId]: { ...fileTabContent[tabId], ...fields } },
    }));
  const fileTab = (tabId: string) => get().jsonTabs.find(({ id, type }) => id === tabId && type === 'file');

  return {
    offerTab: (tabId) => {
      if (isWriting(get())) return;
      get().setActiveTab(tabId);
      set(({ isOpen }) => ({ isOpen: isOpen || mayPanelOpen() }));
    },

    setLLMTabs: ({ tabs: pushed }) => {
      const state = get();
      const tabs = besideEdits(state, pushed);
      const isKept = tabs.some(({ id }) => id === state.activeTabId) || isWriting(state);
      const unread = tabs.filter(({ id, type }) => type === 'file' && state.fileTabContent[id]?.content === undefined);
      set({
        jsonTabs: tabs,
        activeTabId: isKept ? state.activeTabId : (tabs[0]?.id ?? null),
        isOpen: state.isOpen || mayPanelOpen(),
        fileTabContent: {
          ...state.fileTabContent,
          ...Object.fromEntries(unread.map(({ id }) => [id, { loading: true }])),
        },
      });
    },

    clearPanelJson: () => {
      reads.forget();
      view = {};
      const { jsonTabs, fileTabContent } = get();
      if (jsonTabs.length || Object.keys(fileTabContent).length) set({ jsonTabs: [], fileTabContent: {} });
    },

    /** What was read before stays in view until the new text is there. */
    refreshFileTab: async (tabId, workspace = '', sessionId) => {
      const tab = fileTab(tabId);
      if (!tab) return;
      const isCurrent = reads.begin(tabId);
      patchContent(tabId, { loading: true, error: undefined });
      try {
        const file = await fileService.readFile(tab.path ?? '', workspace, sessionId);
        if (isCurrent()) patchContent(tabId, { loading: false, ...file });
      } catch (error) {
        reportHandled(error);
        if (isCurrent()) patchContent(tabId, { loading: false, error: errorText(error, 'Failed to read file') });
      }
    },

    saveFileTab: async (tabId, workspace = '', threadId, content) => {
      const path = fileTab(tabId)?.path;
      if (path === undefined) return;
      const mine = view;
      const key = fileKey(path, workspace, threadId);
      const known = [get().fileEdits[key]?.from, get().fileTabContent[tabId]?.content];
      const changed = await writeOverKnown({ path, workspace, threadId }, content, known);
      if (!changed) set(withoutSavedEdit(get(), key, content));
      if (mine === view && fileTab(tabId)) {
        // A read that began before would bring the old text back.
        reads.begin(tabId);
        patchContent(tabId, { loading: false, error: undefined, ...(changed ?? { content }) });
      }
      if (changed) throw new Error(CHANGED_ELSEWHERE);
    },
  };
}
