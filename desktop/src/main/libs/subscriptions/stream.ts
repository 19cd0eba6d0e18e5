/** One stream of a subscription, from its request to its end. */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { fetchQueueStatus, ThreadUnavailableError } from '../backend-client';
import { processSSEStream, subscribeToExecution } from '../execution-stream';
import type { Subscription } from '../followed-sessions';
import * as hub from '../session-hub/events';
import { isSending } from '../session-runtime';
import type { SessionStore, SessionUpdates } from '../session-store';
import { syncThreadFromServer } from '../thread-sync';
import { dispatchSSEEvent } from './stream-events';

export type StreamEnd =
  /** Closed here, to be opened again at once. */
  | { kind: 'reopen' }
  /** The service closed it in order; `error` is what the execution reported. */
  | { kind: 'closed'; error?: string }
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
      hub.broadcastSessionExecutionPhase(sessionId, null);
    }
    // Only an open stream tells of prompts that come to wait from now on: read any sooner, the queue could miss one.
    if (!persistent) await announceQueue(subscription, stream.signal);
    if (stream.signal.aborted) return closedHere();
    const caughtUp = markers.catchUp();
    const onEvent = (name: string, data: Record<string, unknown>) => {
      // Once the stream has been closed here it comes again.
      if (!stream.signal.aborted) dispatchSSEEvent(subscription, name, data);
    };
    const result = await processSSEStream(response, onEvent, stream, {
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
    return { kind: 'closed', error: result.error.message };
  } catch (error) {
    reportHandled(error);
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
      reportHandled(error);
      console.warn(`[startup-sync] Failed to fetch what came before the stream of ${sessionId}:`, error);
    }
  };
  return { save, catchUp };
}

async function announceQueue(subscription: Subscription, signal: AbortSignal): Promise<void> {
  const { store, sessionId, requests } = subscription;
  try {
    const { pending_messages: waiting } = await fetchQueueStatus(sessionId);
    if (signal.aborted) return;
    for (const { id, content } of waiting) hub.broadcastUserMessagePending(sessionId, content, id);
    // A prompt that was sent meanwhile may wait there by now.
    const isOutdated = isSending(store, sessionId) || requests !== subscription.requests;
    if (waiting.length === 0 && !isOutdated) hub.broadcastUserMessagePendingCleared(sessionId);
  } catch (error) {
    reportHandled(error);
    console.warn(`[startup-sync] Failed to fetch queue for ${sessionId} on reconnect:`, error);
  }
}
