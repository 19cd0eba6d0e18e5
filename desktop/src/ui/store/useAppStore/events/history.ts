/** Pages of a session's transcript. */
import type { PanelTabsByClient, SessionMessage } from '../../../../shared/types';
import { readAgentTabs, restoreAgentTabs, showAgentTabs } from '../agent-tabs';
import { addInterruptPlaceholders, collapseDuplicateInterrupts } from '../interrupts';
import { mergeHydratedHistory, sortByEventSeq } from '../message-order';
import { reconcileQueuedPrompts } from '../queue-check';
import { hasPromptForQueueItem, isLocalPromptPlaceholder } from '../queued-prompts';
import { emptyTranscript } from '../session-record';
import { type EventHandlers, type StoreAccess, updateSession } from '../store-access';
import { interruptPendingTools, rebuildToolData, toolsAskedAbout } from '../tool-data';
import type { SessionState } from '../types';
import { settleLeftBehind, takeHeardPrompt } from '../unheard-prompts';
import { applySessionPatch } from '../waiting-events';
import { isPermissionEvent } from './permissions';

export const historyEvents: EventHandlers = {
  'session.history': (store, page) => {
    const { sessionId, source, panelTabs } = page;
    const held = store.get().sessions[sessionId];
    if (!held) return;
    const isOlder = source === 'pagination';
    // Asked for before the newest page was read anew: between the two something would be missing for good.
    if (isOlder && page.beforeSeq !== held.nextBeforeSeq) return;
    updateSession(store, sessionId, (record) => {
      const joined = isOlder
        ? withOlderPage(record, page.messages)
        : withNewestPage(withoutCancelled(store, record, page.status), page);
      const messages = sortByEventSeq(
        collapseDuplicateInterrupts(addInterruptPlaceholders(joined, record.permissionRequests)),
      );
      const { toolData, toolEventIds } = rebuildToolData(messages, record);
      return applySessionPatch({
        ...record,
        messages,
        lastPrompt: record.lastPrompt ?? messages.findLast((message) => message.type === 'user_prompt')?.prompt,
        queuedPrompts: record.queuedPrompts.filter(({ id }) => !hasPromptForQueueItem(page.messages, id)),
        toolData: page.status === 'running' ? toolData : interruptPendingTools(toolData, toolsAskedAbout(record)),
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
    for (const message of page.messages) {
      if (message.type !== 'user_prompt') continue;
      takeHeardPrompt(store, { sessionId, prompt: message.prompt, queueItemId: message.queue_item_id });
    }
    if (!isOlder) store.replayBufferedEvents(sessionId, isPermissionEvent);
    if (!isOlder) void settleLeftBehind(store, sessionId);
    if (!isOlder && page.status === 'idle') void reconcileQueuedPrompts(sessionId, store);
    if (panelTabs) takeStoredTabs(store, sessionId, panelTabs, !held.hydrated);
  },

  'session.history_error': (store, { sessionId, message }) =>
    updateSession(store, sessionId, (record) => ({
      ...record,
      historyLoading: false,
      historyError: message,
      error: record.error ?? message,
    })),

  /** Also an older page that is on its way goes with the transcript. */
  'session.clear_messages': (store, { sessionId }) =>
    updateSession(store, sessionId, (record) => ({
      ...record,
      ...emptyTranscript,
      permissionRequests: record.permissionRequests,
      hydrated: record.hydrated,
      lastPrompt: undefined,
    })),
};

/** After a long absence all that is new is told behind the newest page, and may reach back further than that. */
function withOlderPage({ messages }: SessionState, page: SessionMessage[]): SessionMessage[] {
  const held = new Set(messages.map(({ uuid }) => uuid));
  return [...page.filter(({ uuid }) => !uuid || !held.has(uuid)), ...messages];
}

/** In a session at rest a prompt that is on no way, in no queue and in no transcript was taken back on another device. */
function withoutCancelled(store: StoreAccess, record: SessionState, status: SessionState['status']): SessionState {
  if (status !== 'idle') return record;
  const { unheardPrompts } = store.get();
  const isThere = (id = '') => id in unheardPrompts || record.queuedPrompts.some((prompt) => prompt.id === id);
  const messages = record.messages.filter(
    (message) =>
      !isLocalPromptPlaceholder(message.uuid) || (message.type === 'user_prompt' && isThere(message.queue_item_id)),
  );
  return messages.length < record.messages.length ? { ...record, messages } : record;
}

/** Only a thread that was cleared elsewhere comes as an empty page over a shown transcript. */
function withNewestPage(
  record: SessionState,
  page: { messages: SessionMessage[]; status: SessionState['status'] },
): SessionMessage[] {
  const isCleared = record.hydrated && page.messages.length === 0 && page.status !== 'running';
  return isCleared ? [] : mergeHydratedHistory(page.messages, record.messages);
}

function takeStoredTabs(store: StoreAccess, sessionId: string, stored: PanelTabsByClient, isFirst: boolean): void {
  const { _clientId, activeSessionId } = store.get();
  const panelTabs = readAgentTabs((_clientId && stored[_clientId]) || stored.__default__);
  updateSession(store, sessionId, (record) => ({ ...record, panelTabs }));
  if (activeSessionId !== sessionId) return;
  // A transcript may be read more than once; by then the user has opened or closed the panel as they like it.
  if (!isFirst) restoreAgentTabs(store.get().sessions[sessionId]);
  else if (panelTabs.length) showAgentTabs(panelTabs, sessionId);
}
