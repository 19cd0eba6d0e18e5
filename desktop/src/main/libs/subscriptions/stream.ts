/** One stream of a subscription, from its request to its end. */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { SessionStatusReason } from '../../../shared/types';
import { fetchQueueStatus, ThreadUnavailableError } from '../backend-client';
import {
  createSSEHandlers,
  type ExecutionStreamHandlers,
  processSSEStream,
  subscribeToExecution,
} from '../execution-stream';
import { hydratePendingInterrupt } from '../pending-interrupts';
import { VALID_PERMISSION_MODES } from '../permission-mode';
import { isSending } from '../session-runtime';
import type { SessionStore, SessionUpdates } from '../session-store';
import { syncThreadFromServer } from '../startup-sync/thread-sync';
import { applyPermissionMode } from './permission-mode';
import { clearSessionActivity, markSessionActivity, type Subscription } from './registry';
import type { SubscriptionError } from './types';

export type StreamEnd =
  /** Closed here, to be opened again at once. */
  | { kind: 'reopen' }
  /** The service closed it in order; `error` is what the execution reported. */
  | { kind: 'closed'; error?: SubscriptionError }
  /** The request or the connection failed, or the stream is no longer trusted. */
  | { kind: 'failed'; message: string; error?: undefined }
  /** The service no longer knows the markers. */
  | { kind: 'out of step' }
  | { kind: 'gone'; message: string }
  | { kind: 'signed out' };

export const isSignInNeeded = (error: unknown): boolean =>
  error instanceof Error && /Authentication required|No valid auth token/.test(error.message);

/** The service has the thread, also while its first prompt has no answer yet, or has lost it. */
export function noteThread(store: SessionStore, sessionId: string): void {
  if (store.getSession(sessionId)?.claudeSessionId) return;
  store.updateSession(sessionId, { claudeSessionId: sessionId }, { touchUpdatedAt: false });
}

/** Opens the stream behind the stored markers and reads it to its end. Never fails. */
export async function readStream(subscription: Subscription): Promise<StreamEnd> {
  const { store, sessionId, persistent } = subscription;
  const stream = new AbortController();
  subscription.stream = stream;
  subscription.isDoubted = false;
  subscription.silentStreams += 1;
  const closedHere = (): StreamEnd =>
    subscription.isDoubted ? { kind: 'failed', message: 'The stream did not end' } : { kind: 'reopen' };
  try {
    if (!persistent) await announceQueue(subscription, stream.signal);
    if (stream.signal.aborted) return closedHere();
    const session = subscription.fromStart ? undefined : store.getSession(sessionId);
    const markers = createMarkers(subscription, Boolean(session?.lastEventId));
    console.log(
      `[startup-sync] Subscribing to ${persistent ? 'persistent' : 'executing'} ${sessionId} behind ${session?.lastSseEventId ?? session?.lastEventId ?? 'nothing'}`,
    );
    const response = await subscribeToExecution(
      sessionId,
      session?.lastEventId,
      session?.lastSseEventId,
      stream.signal,
      { persistent },
    );
    noteThread(store, sessionId);
    if (subscription.isCutOff) {
      subscription.isCutOff = false;
      subscription.callbacks.onExecutionPhase?.(sessionId, null, 0);
    }
    const caughtUp = markers.catchUp();
    const result = await processSSEStream(response, createHandlers(subscription, stream.signal), stream, {
      onTrackedEventId: (lastEventId, lastSseEventId) => markers.save({ lastEventId, lastSseEventId }),
    });
    if (result.status === 'sync_required') return { kind: 'out of step' };
    if (stream.signal.aborted) return closedHere();
    if (result.status === 'error') return { kind: 'failed', message: result.error.message };
    await caughtUp;
    if (stream.signal.aborted) return closedHere();
    if (result.lastSseEventId) markers.save({ lastSseEventId: result.lastSseEventId });
    if (result.status === 'completed') {
      console.log(`[startup-sync] Session ${sessionId} ${persistent ? 'stream' : 'execution'} completed`);
      return { kind: 'closed' };
    }
    return { kind: 'closed', error: { message: result.error.message, kind: 'backend', eventId: result.eventId } };
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/subscriptions/stream:1');
    if (stream.signal.aborted) return closedHere();
    if (error instanceof ThreadUnavailableError) return { kind: 'gone', message: error.message };
    if (isSignInNeeded(error)) return { kind: 'signed out' };
    return { kind: 'failed', message: errorText(error) };
  }
}

/**
 * Keeps the place up to which the page has everything. A stream that begins without one tells of the newest execution
 * alone: what came before it is fetched beside it, and until that is here no place is kept.
 */
function createMarkers(subscription: Subscription, isWhole: boolean) {
  const { store, sessionId, stream } = subscription;
  const { signal } = stream;
  let unsaved: SessionUpdates = {};
  const save = (markers: SessionUpdates) => {
    if (signal.aborted) return;
    if (!isWhole) {
      unsaved = { ...unsaved, ...markers };
      return;
    }
    subscription.fromStart = false;
    store.updateSession(sessionId, markers, { touchUpdatedAt: false });
  };
  const catchUp = async () => {
    if (isWhole) return;
    try {
      await syncThreadFromServer(store, sessionId, { background: true });
      isWhole = true;
      if (unsaved.lastEventId) save(unsaved);
    } catch (error) {
      reportHandled(error, 'desktop/src/main/libs/subscriptions/stream:4');
      console.warn(`[startup-sync] Failed to fetch what came before the stream of ${sessionId}:`, error);
    }
  };
  return { save, catchUp };
}

async function announceQueue(subscription: Subscription, signal: AbortSignal): Promise<void> {
  const { sessionId, callbacks, requests } = subscription;
  try {
    const { pending_messages: waiting } = await fetchQueueStatus(sessionId);
    if (signal.aborted) return;
    for (const { id, content } of waiting) callbacks.onUserMessagePending?.(sessionId, content, id);
    // A prompt that was sent meanwhile may wait there by now.
    const isOutdated = isSending(sessionId) || requests !== subscription.requests;
    if (waiting.length === 0 && !isOutdated) callbacks.onUserMessagePendingCleared?.(sessionId);
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/subscriptions/stream:2');
    console.warn(`[startup-sync] Failed to fetch queue for ${sessionId} on reconnect:`, error);
  }
}

/** What each event does to the session; nothing once the stream has been closed here, for it then comes again. */
function createHandlers(subscription: Subscription, signal: AbortSignal): ExecutionStreamHandlers {
  const { store, sessionId, callbacks } = subscription;
  const session = store.getSession(sessionId);

  /** Binds a callback to the session and counts it as a sign of life. */
  const live =
    <Args extends unknown[]>(callback: (sessionId: string, ...args: Args) => void) =>
    (...args: Args): void => {
      if (signal.aborted) return;
      markSessionActivity(sessionId);
      subscription.isAtRest = false;
      subscription.silentStreams = 0;
      callback.call(callbacks, sessionId, ...args);
    };

  const rest = (reason: SessionStatusReason) => () => {
    if (signal.aborted || subscription.isAtRest) return;
    subscription.isAtRest = true;
    subscription.silentStreams = 0;
    clearSessionActivity(sessionId);
    // The next prompt is on its way: the session is not at rest.
    if (isSending(sessionId)) return;
    store.updateSession(sessionId, { status: 'idle' });
    subscription.shownStatus = 'idle';
    callbacks.onStatusChange(sessionId, 'idle', reason);
    if (reason === 'execution_complete') callbacks.onUserMessagePendingCleared?.(sessionId);
  };

  const start = live(() => {
    store.updateSession(sessionId, { status: 'running' });
    subscription.shownStatus = 'running';
    callbacks.onStatusChange(sessionId, 'running');
  });

  const handlers = createSSEHandlers({
    pendingPermissions: session?.pendingPermissions ?? new Map(),
    resolvedPermissionIds: session?.resolvedPermissionIds,
    onThreadId: start,
    onExecutionComplete: rest('execution_complete'),
    onExecutionSuspended: rest('execution_suspended'),
    onMessage: live((_, message) => {
      try {
        store.recordMessage(sessionId, message);
      } catch (error) {
        // The cache is a copy; the page still gets what the agent says.
        reportHandled(error, 'desktop/src/main/libs/subscriptions/stream:3');
        console.error(`[startup-sync] Failed to store a message of ${sessionId}:`, error);
      }
      callbacks.onMessage(sessionId, message);
    }),
    onPermissionRequest: live((_, toolUseId, toolName, question, kind, toolCallId) => {
      // Kept for a page that is loaded anew.
      hydratePendingInterrupt(store, sessionId, question);
      callbacks.onPermissionRequest(sessionId, toolUseId, toolName, question, kind, toolCallId);
    }),
    onPermissionDismissed: live(callbacks.onPermissionDismissed),
    onPermissionModeChanged: (threadId, value) => {
      const mode = VALID_PERMISSION_MODES.find((valid) => valid === value);
      if (signal.aborted || threadId !== sessionId || !mode) return;
      subscription.knowsPermissionMode = true;
      applyPermissionMode(subscription, mode);
    },
    onExecutionPhase: (phase, workspaceCount) => {
      if (signal.aborted) return;
      callbacks.onExecutionPhase?.(sessionId, phase === 'waking_workspaces' ? phase : null, workspaceCount);
    },
    onNotificationError: callbacks.onNotificationError && live(callbacks.onNotificationError),
    onSpawnWorkspace: callbacks.onSpawnWorkspace && live(callbacks.onSpawnWorkspace),
    onA2AConversationUpdated: callbacks.onA2AConversationUpdated && live(callbacks.onA2AConversationUpdated),
    onUserMessagePending: callbacks.onUserMessagePending && live(callbacks.onUserMessagePending),
    onUserMessage: callbacks.onUserMessage && live(callbacks.onUserMessage),
    onToolCallProgress: callbacks.onToolCallProgress && live(callbacks.onToolCallProgress),
    onLocalAgentEvent: callbacks.onLocalAgentEvent && live(callbacks.onLocalAgentEvent),
    onPanelUpdate: callbacks.onPanelUpdate && live(callbacks.onPanelUpdate),
    onPanelQuery: callbacks.onPanelQuery && live(callbacks.onPanelQuery),
  });
  // Each execution on a stream that outlives them has its start.
  if (subscription.persistent) handlers.session_start = start;
  return handlers;
}
