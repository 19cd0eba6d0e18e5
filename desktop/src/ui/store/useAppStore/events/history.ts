/** Pages of a session's transcript. */
import type { PanelTabsByClient, SessionMessage } from '../../../../shared/types';
import { usePanelStore } from '../../usePanelStore';
import { addInterruptPlaceholders, collapseDuplicateInterrupts } from '../interrupts';
import { mergeHydratedHistory, sortByEventSeq } from '../message-order';
import { reconcileQueuedPrompts } from '../queue-check';
import { hasPromptForQueueItem } from '../queued-prompts';
import { type EventHandlers, type StoreAccess, updateSession } from '../store-access';
import { interruptPendingTools, rebuildToolData } from '../tool-data';
import type { SessionState } from '../types';
import { applySessionPatch } from '../waiting-events';
import { showAgentTabs } from './panel';
import { isPermissionEvent } from './permissions';

export const historyEvents: EventHandlers = {
  'session.history': (store, page) => {
    const { sessionId, source, panelTabs } = page;
    if (!store.get().sessions[sessionId]) return;
    const isOlder = source === 'pagination';
    updateSession(store, sessionId, (record) => {
      const joined = isOlder ? [...page.messages, ...record.messages] : withNewestPage(record, page);
      const messages = sortByEventSeq(
        collapseDuplicateInterrupts(addInterruptPlaceholders(joined, record.permissionRequests)),
      );
      const { toolData, toolEventIds } = rebuildToolData(messages, record);
      const askedAbout = record.permissionRequests.flatMap(({ toolUseId, toolCallId }) => [
        toolUseId,
        toolCallId ?? '',
      ]);
      return applySessionPatch({
        ...record,
        messages,
        queuedPrompts: record.queuedPrompts.filter(({ id }) => !hasPromptForQueueItem(page.messages, id)),
        toolData: page.status === 'running' ? toolData : interruptPendingTools(toolData, askedAbout),
        toolEventIds,
        status: page.status,
        hydrated: true,
        historyLoading: false,
        historyError: undefined,
        error: record.historyError && record.error === record.historyError ? undefined : record.error,
        hasMoreHistory: page.hasMore,
        nextBeforeSeq: page.nextBeforeSeq ?? null,
      });
    });
    if (!isOlder) store.replayBufferedEvents(sessionId, isPermissionEvent);
    if (!isOlder && page.status === 'idle') void reconcileQueuedPrompts(sessionId, store);
    if (panelTabs && store.get().activeSessionId === sessionId) showStoredTabs(store, sessionId, panelTabs);
  },

  'session.history_error': (store, { sessionId, message }) =>
    updateSession(store, sessionId, (record) => ({
      ...record,
      historyLoading: false,
      historyError: message,
      error: record.error ?? message,
    })),

  'session.clear_messages': (store, { sessionId }) =>
    updateSession(store, sessionId, (record) => ({ ...record, messages: [], toolData: {}, toolEventIds: {} })),
};

/** Only a thread that was cleared elsewhere comes as an empty page over a shown transcript. */
function withNewestPage(
  record: SessionState,
  page: { messages: SessionMessage[]; status: SessionState['status'] },
): SessionMessage[] {
  const isCleared = record.hydrated && page.messages.length === 0 && page.status !== 'running';
  return isCleared ? [] : mergeHydratedHistory(page.messages, record.messages);
}

function showStoredTabs(store: StoreAccess, sessionId: string, panelTabs: PanelTabsByClient): void {
  const { _clientId } = store.get();
  const tabs = (_clientId && panelTabs[_clientId]) || panelTabs.__default__ || [];
  if (tabs.length) showAgentTabs(usePanelStore.getState(), tabs, sessionId);
}
