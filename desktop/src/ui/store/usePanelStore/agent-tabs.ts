/** The tabs that a running agent puts into the panel, with the files that they show. */
import { newestByKey } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { mayPanelOpen } from '../../lib/room';
import { fileService } from '../../services/web-file-service';
import { fileKey, withoutSavedEdit } from './file-edits';
import { FILES_TAB, LOCAL_AGENTS_TAB, type PanelAccess, type Slice } from './slice';
import type { PanelData, PanelFileContent } from './types';

/** The user is typing in a file of their own or to a local agent; an agent's tabs wait. */
const isWriting = ({ activeTabId, adHocActiveTabId, fileEdits, followUps }: PanelData): boolean =>
  (activeTabId === FILES_TAB && adHocActiveTabId !== null && adHocActiveTabId in fileEdits) ||
  (activeTabId === LOCAL_AGENTS_TAB && Object.keys(followUps).length > 0);

export function agentTabs({
  get,
  set,
}: PanelAccess): Slice<'setLLMTabs' | 'clearPanelJson' | 'refreshFileTab' | 'saveFileTab'> {
  const reads = newestByKey<string>();
  /** Replaced with the session in view: another one's tabs may have the same ids. */
  let view = {};
  const patchContent = (tabId: string, fields: PanelFileContent) =>
    set(({ fileTabContent }) => ({
      fileTabContent: { ...fileTabContent, [tabId]: { ...fileTabContent[tabId], ...fields } },
    }));
  const fileTab = (tabId: string) => get().jsonTabs.find(({ id, type }) => id === tabId && type === 'file');

  return {
    setLLMTabs: ({ tabs }) => {
      const state = get();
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
        reportHandled(error, 'desktop/src/ui/store/usePanelStore/agent-tabs:1');
        if (isCurrent()) patchContent(tabId, { loading: false, error: errorText(error, 'Failed to read file') });
      }
    },

    saveFileTab: async (tabId, workspace = '', threadId, content) => {
      const path = fileTab(tabId)?.path;
      if (path === undefined) return;
      const mine = view;
      await fileService.writeFile(path, workspace, threadId, content);
      set(withoutSavedEdit(get(), fileKey(path, workspace, threadId), content));
      if (mine !== view || !fileTab(tabId)) return;
      // A read that began before the write would bring the old text back.
      reads.begin(tabId);
      patchContent(tabId, { loading: false, content, error: undefined });
    },
  };
}
