/** What concerns the right panel, the workspace list and the user's alerts. */
import type { WorkspaceListEntry } from '../../../../shared/types';
import { notifyExtensionsChanged } from '../../../lib/extension-changes';
import { desktopBridge } from '../../../services/desktop-bridge';
import { usePanelStore } from '../../usePanelStore';
import { useSessionConfigStore } from '../../useSessionConfigStore';
import { readAgentTabs, showAgentTabs } from '../agent-tabs';
import { joinPrompts } from '../drafts';
import { startOf, withoutStart } from '../pending-start';
import { type EventHandlers, type StoreAccess, updateSession } from '../store-access';

const isForOther = (store: StoreAccess, targetClientId?: string): boolean => {
  const { _clientId } = store.get();
  return Boolean(targetClientId && _clientId && targetClientId !== _clientId);
};

const isOnline = ({ status }: WorkspaceListEntry): boolean => status === 'online';

export const panelEvents: EventHandlers = {
  'session.panel_content_changed': (store, { sessionId, tabs }) => {
    const { agentSlug, workspaceId } = store.get().sessions[sessionId] ?? {};
    if (!agentSlug) return;
    const withContacts = tabs.includes('permissions') && !tabs.includes('contacts') ? [...tabs, 'contacts'] : tabs;
    useSessionConfigStore.getState().invalidateTabs(sessionId, agentSlug, workspaceId ?? '', withContacts);
  },

  'panel.update': (store, { sessionId, tabs, targetClientId, selectTabId }) => {
    if (isForOther(store, targetClientId)) return;
    const panelTabs = readAgentTabs(tabs);
    updateSession(store, sessionId, (record) => ({ ...record, panelTabs }));
    if (store.get().activeSessionId !== sessionId) return;
    showAgentTabs(panelTabs, sessionId);
    if (selectTabId) usePanelStore.getState().offerTab(selectTabId);
  },

  'panel.query': (store, { requestId, threadId, targetClientId }) => {
    if (isForOther(store, targetClientId)) return;
    const { jsonTabs, adHocFileTabs } = usePanelStore.getState();
    // The panel has the tabs of the open session; another one's agent asks for its own.
    const session = store.get().sessions[threadId];
    const llmTabs = session ? (session.panelTabs ?? []) : jsonTabs;
    const adhocTabs = adHocFileTabs.map(({ id, title, type, path }) => ({ id, label: title, type, path }));
    desktopBridge()?.sendClientEvent?.({
      type: 'panel.response',
      payload: { requestId, threadId, llmTabs, adhocTabs },
    });
  },

  'runner.error': (store, { message, sessionId, queueItemId }) => {
    const { sessions, changeDraft } = store.get();
    const refused = startOf(store.get(), queueItemId);
    const failed = sessionId && sessions[sessionId] ? sessionId : null;
    store.set({ globalError: message, globalErrorSessionId: failed });
    if (refused) {
      store.set(withoutStart(store.get(), refused));
      changeDraft(null, (text) => joinPrompts(refused.content, text));
    }
    // A turn that is running goes on: it may be only a prompt behind it, or the wish to stop it, that failed.
    if (failed) {
      updateSession(store, failed, (record) => ({
        ...record,
        error: message,
        errorEventId: crypto.randomUUID(),
        updatedAt: Date.now(),
      }));
    }
    usePanelStore.getState().addNotification({ type: 'error', message, dismissed: false });
  },

  'workspace.list': (store, { workspaces, error }) => {
    // A refresh that has failed says nothing about other computers: what was known last stays.
    const told = new Set(workspaces.map(({ workspaceId }) => workspaceId));
    const before = store.get().workspaces;
    const last = error ? before.filter(({ workspaceId }) => !told.has(workspaceId)) : [];
    store.set({ workspaces: [...workspaces, ...last], workspaceListError: error ?? null });
    const wasOnline = new Set(before.filter(isOnline).map(({ workspaceId }) => workspaceId));
    // What was read of a project while it was away says little about it.
    if (workspaces.some((one) => isOnline(one) && !wasOnline.has(one.workspaceId))) notifyExtensionsChanged();
  },

  'session.sync_recovered': (_store, { sessionId, message }) =>
    console.log(`Sync recovered for session ${sessionId}: ${message}`),
};
