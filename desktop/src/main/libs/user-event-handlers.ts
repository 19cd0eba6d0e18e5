/** What the user's events about threads, conversations between agents, deals and content do to sessions and page. */
import type { FileLog } from '../../platform/types';
import { reportHandled } from '../../shared/report-handled';
import { inBackground } from './background';
import {
  broadcast,
  broadcastA2AConversationUpdated,
  broadcastHydratedPendingInterrupt,
  broadcastSessionCreated,
  broadcastSessionHistory,
  broadcastSessionStatus,
  getSessionStore,
} from './session-hub';
import { isFirstPromptUnderWay } from './session-runtime';
import type { SessionStore } from './session-store';
import { syncThreadFromServer } from './startup-sync';
import {
  buildExecutingSessionCallbacks,
  ensureExecutionSubscriptionFallback,
  handleExecutionEnd,
  subscribeToExecutingSession,
} from './subscriptions';
import type { UserEventHandlers } from './user-events/stream';

export const createUserEventHandlers = (log: FileLog): UserEventHandlers => ({
  onThreadStarted: async (threadId) => {
    log.info(`[user-events] thread_started: ${threadId}`);
    try {
      const store = await getSessionStore();
      if (isFirstPromptUnderWay(store, threadId)) {
        // Our own first prompt: the service works on it before it has answered.
        ensureExecutionSubscriptionFallback(store, threadId, { forceFresh: true });
        return;
      }
      let isThere = true;
      try {
        isThere = await announceStartedThread(store, threadId, log);
      } finally {
        // Also where the service failed to say more: what the turn brings comes on its stream.
        if (isThere && store.hasSession(threadId)) follow(store, threadId);
      }
    } catch (error) {
      reportHandled(error, 'desktop/src/main/libs/user-event-handlers:1');
      log.error(`[user-events] Error handling thread_started for ${threadId}:`, error);
    }
  },

  onThreadStopped: async (threadId, reason) => {
    log.info(`[user-events] thread_stopped: ${threadId} reason=${reason}`);
    inBackground(handleExecutionEnd(threadId), `[user-events] Failed to settle ${threadId}:`);
  },

  onA2AUpdated: async (conversationId, threadId, messageId) => {
    log.info(`[user-events] a2a_updated: conversation=${conversationId} thread=${threadId}`);
    broadcastA2AConversationUpdated(threadId, conversationId, messageId);
  },

  onA2ASyncRequired: async () => {
    log.info('[user-events] a2a_sync_required');
    broadcast({ type: 'a2a.sync_required', payload: {} });
  },

  onCommerceDealUpdated: async (update) => {
    if (!update.dealId) return;
    log.info(`[user-events] commerce.deal_updated: deal=${update.dealId}`);
    broadcast({ type: 'commerce.deal_updated', payload: update });
  },

  onContentChanged: async ({ threadId, workspaceIds, tabs, paths }) => {
    log.info(
      `[user-events] content_changed: thread=${threadId} tabs=${tabs.join(',')} workspaces=${workspaceIds.join(',')}`,
    );
    if (tabs.length === 0) return;
    broadcast({ type: 'session.panel_content_changed', payload: { sessionId: threadId, workspaceIds, tabs, paths } });
  },

  onUserMessagePendingCanceled: async (sessionId, queueItemIds) => {
    broadcast({ type: 'stream.user_message_pending_canceled', payload: { sessionId, queueItemIds } });
  },
});

/** A turn has begun, here or on another device. Tells whether the service knows its thread. */
async function announceStartedThread(store: SessionStore, threadId: string, log: FileLog): Promise<boolean> {
  const wasHere = store.hasSession(threadId);
  const summary = await syncThreadFromServer(store, threadId, { background: true });
  if (!summary) {
    if (wasHere && !store.hasSession(threadId)) {
      broadcast({ type: 'session.deleted', payload: { sessionId: threadId } });
    }
    log.warn(`[user-events] thread_started: ${threadId} not found on server, skipping`);
    return false;
  }
  if (wasHere) {
    broadcastSessionStatus(threadId, store.getSession(threadId)?.status ?? 'idle');
    if (broadcastHydratedPendingInterrupt(store, threadId, summary.pending_interrupt)) {
      log.info(`[user-events] thread_started: broadcast pending interrupt for ${threadId}`);
    }
  } else {
    broadcastSessionCreated(threadId);
    log.info(`[user-events] thread_started: synced new session ${threadId}`);
    await broadcastSessionHistory(threadId);
  }
  return true;
}

const follow = (store: SessionStore, threadId: string): void =>
  inBackground(
    subscribeToExecutingSession(store, threadId, buildExecutingSessionCallbacks('user-events')),
    `[user-events] Failed to subscribe to executing session ${threadId}:`,
  );
