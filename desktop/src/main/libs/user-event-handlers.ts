/** What the user's events about threads, conversations between agents, deals and content do to sessions and page. */
import type { FileLog } from '../../platform/types';
import { keyedQueue } from '../../shared/async';
import { inBackground } from './background';
import { broadcastSessionHistory } from './session-history';
import {
  broadcast,
  broadcastA2AConversationUpdated,
  broadcastHydratedPendingInterrupt,
  broadcastSessionCreated,
  getSessionStore,
  report,
} from './session-hub';
import { isFirstPromptUnderWay } from './session-runtime';
import { ensureExecutionSubscriptionFallback, handleExecutionEnd, subscribeToExecutingSession } from './subscriptions';
import { syncThreadFromServer } from './thread-sync';
import type { UserEventHandlers } from './user-events/stream';

/**
 * The reader of the stream waits for each handler before it takes the next event. Handlers
 * therefore only log and broadcast, and hand longer work to the background.
 */
export const createUserEventHandlers = (log: FileLog): UserEventHandlers => ({
  onThreadStarted: async (threadId) => {
    log.info(`[user-events] thread_started: ${threadId}`);
    // Other events don't wait for what the service has to say of this thread.
    inBackground(
      inOrder(threadId, () => takeUpStartedThread(threadId, log)),
      `[user-events] Error handling thread_started for ${threadId}:`,
    );
  },

  onThreadStopped: async (threadId, reason) => {
    log.info(`[user-events] thread_stopped: ${threadId} reason=${reason}`);
    // Settled outside the queue of the thread, so a stop does not wait for a sync that the start
    // has set off. The reason is only logged and changes nothing here.
    inBackground(handleExecutionEnd(threadId), `[user-events] Failed to settle ${threadId}:`);
  },

  onA2AUpdated: async (conversationId, threadId, messageId) => {
    log.info(`[user-events] a2a_updated: conversation=${conversationId} thread=${threadId}`);
    // The thread id may be empty, as the stream turns a missing one into an empty string. Mind the
    // order: the broadcast takes the thread first.
    broadcastA2AConversationUpdated(threadId, conversationId, messageId);
  },

  onA2ASyncRequired: async () => {
    log.info('[user-events] a2a_sync_required');
    broadcast({ type: 'a2a.sync_required', payload: {} });
  },

  onCommerceDealUpdated: async (update) => {
    // A missing deal id arrives as an empty string; such an update is dropped before it is logged.
    if (!update.dealId) return;
    log.info(`[user-events] commerce.deal_updated: deal=${update.dealId}`);
    broadcast({ type: 'commerce.deal_updated', payload: update });
  },

  onContentChanged: async ({ threadId, workspaceIds, tabs, paths }) => {
    log.info(
      `[user-events] content_changed: thread=${threadId} tabs=${tabs.join(',')} workspaces=${workspaceIds.join(',')}`,
    );
    // The stream has already removed tabs it doesn't know. An event that named only 'weather'
    // arrives with an empty list: it is logged, but the page hears nothing.
    if (tabs.length === 0) return;
    broadcast({ type: 'session.panel_content_changed', payload: { sessionId: threadId, workspaceIds, tabs, paths } });
  },

  onUserMessagePendingCanceled: async (sessionId, queueItemIds) => {
    broadcast({ type: 'stream.user_message_pending_canceled', payload: { sessionId, queueItemIds } });
  },
});

/**
 * Starts of the same thread run one after the other, so a second one finds what the first has
 * stored; different threads don't wait for each other.
 */
const inOrder = keyedQueue<string>();

/** A turn has begun, here or on another device: it is followed at once, and what else is new of its thread comes beside. */
async function takeUpStartedThread(threadId: string, log: FileLog): Promise<void> {
  const store = await getSessionStore();
  // Our own first prompt: the service works on it before it has answered.
  if (isFirstPromptUnderWay(store, threadId)) {
    // Ends here for such a thread: neither the sync nor the report below is made for this start.
    return ensureExecutionSubscriptionFallback(store, threadId, { forceFresh: true });
  }
  // The subscription runs in the background, so the sync or the history that comes after is not
  // held up by it.
  const follow = () => {
    report(store, threadId, { type: 'perhaps began' });
    inBackground(
      subscribeToExecutingSession(store, threadId),
      `[user-events] Failed to subscribe to executing session ${threadId}:`,
    );
  };
  // Has to be read before the sync, which can add the thread to the store; afterwards a new thread
  // would look like a known one.
  const wasHere = store.hasSession(threadId);
  if (wasHere) follow();
  const summary = await syncThreadFromServer(store, threadId, { background: true });
  // A known thread is being followed by now and stays so; for an unknown one nothing has been
  // started or announced.
  if (!summary) return log.warn(`[user-events] thread_started: ${threadId} not found on server, skipping`);
  if (!wasHere) {
    // The session is announced before it is followed and before its history goes out, so the page
    // hears of it before anything that belongs to it.
    broadcastSessionCreated(threadId);
    log.info(`[user-events] thread_started: synced new session ${threadId}`);
    follow();
    await broadcastSessionHistory(threadId);
  } else if (broadcastHydratedPendingInterrupt(store, threadId, summary.pending_interrupt)) {
    log.info(`[user-events] thread_started: broadcast pending interrupt for ${threadId}`);
  }
}
