/**
 * Follows a thread while the service works on it.
 *
 *   subscribed → stream open → (closed, lost, doubted) → ask the service → stream open again … → ended
 *
 * A stream's end says nothing by itself: connections break, and the next queued prompt may have begun. So the service
 * is asked each time, and a subscription ends only when the thread is at rest and its transcript complete. Whoever
 * stops one knows why; it then ends without a word. Only a persistent one stays over the end of an execution.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { reportHandled } from '../../../shared/report-handled';
import { ThreadUnavailableError } from '../backend-client';
import {
  addSubscription,
  getSubscription,
  markSessionActivity,
  removeSubscription,
  type Subscription,
} from '../followed-sessions';
import {
  broadcastHydratedPendingInterrupt,
  broadcastSessionExecutionPhase,
  broadcastUserMessagePending,
  report,
} from '../session-hub';
import { isCurrentStore, isFirstPromptUnderWay, UserChangedError } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { syncThreadFromServer } from '../thread-sync';
import { emitSubscriptionError } from './errors';
import { recoverTranscript } from './recovery';
import { askService } from './service-state';
import { isSignInNeeded, noteThread, readStream, type StreamEnd } from './stream';
import { refreshPermissionMode } from './thread-permission-mode';

/** Grows with each stream in a row that brings nothing. */
const REOPEN_DELAY_MS = 2000;
const MAX_REOPEN_DELAY_MS = 10_000;
/** So many refused streams in a row, while the agent works, are no passing trouble: the user is told, once. */
const FAILURES_BEFORE_REPORT = 3;
/** Queued prompts are taken up soon, or, after an error, only when the user says so. */
const SILENT_STREAMS_FOR_QUEUE = 4;

export interface SubscriptionOptions {
  /** The stream stays open across executions. */
  persistent?: boolean;
  /** Starts at the beginning of the running execution instead of behind the stored markers. */
  forceFresh?: boolean;
}

/** Follows a session until its execution has ended; completes then. A session that is followed stays so. */
export async function subscribeToExecutingSession(
  store: SessionStore,
  sessionId: string,
  { persistent = false, forceFresh = false }: SubscriptionOptions = {},
): Promise<void> {
  const followed = getSubscription(sessionId);
  if (followed) {
    followed.requests += 1;
    followed.silentStreams = 0;
    followed.pause.abort();
    console.log(`[startup-sync] Already subscribed to ${sessionId}`);
    return;
  }
  if (!isCurrentStore(store)) return;
  const subscription: Subscription = {
    store,
    sessionId,
    persistent,
    end: new AbortController(),
    stream: new AbortController(),
    pause: new AbortController(),
    isDoubted: false,
    fromStart: forceFresh,
    // Behind the markers may lie the end of the execution before; from its start on, an execution is the running one.
    isAtRest: persistent ? store.getSession(sessionId)?.status !== 'running' : !forceFresh,
    silentStreams: 0,
    isCutOff: false,
    knowsPermissionMode: false,
    requests: 0,
  };
  addSubscription(subscription);
  markSessionActivity(sessionId);
  void refreshPermissionMode(subscription);
  try {
    await follow(subscription);
    if (subscription.end.signal.aborted) console.log(`[startup-sync] Subscription to ${sessionId} was aborted`);
  } finally {
    removeSubscription(subscription);
  }
}

async function follow(subscription: Subscription): Promise<void> {
  const { sessionId, end, persistent } = subscription;
  let failures = 0;
  while (!end.signal.aborted) {
    const { requests } = subscription;
    const outcome = await readStream(subscription);
    subscription.pause = new AbortController();
    if (end.signal.aborted) return;
    failures = outcome.kind === 'failed' ? failures + 1 : 0;
    // The service has taken the thread's first prompt since it was asked for the stream.
    if (outcome.kind === 'gone' && requests !== subscription.requests) continue;
    try {
      const next = await decide(subscription, outcome);
      if (next === 'end') return;
      if (failures === FAILURES_BEFORE_REPORT && outcome.kind === 'failed' && !persistent) {
        emitSubscriptionError(sessionId, { message: outcome.message, kind: 'transport' });
      }
      if (next === 'open') continue;
    } catch (error) {
      reportHandled(error);
      if (end.signal.aborted || error instanceof UserChangedError || isSignInNeeded(error)) return;
      if (error instanceof ThreadUnavailableError) return announceGone(subscription, error.message);
      console.warn(`[startup-sync] Cannot tell how ${sessionId} stands, asking again:`, error);
      subscription.isCutOff = true;
      broadcastSessionExecutionPhase(sessionId, 'reconnecting');
    }
    const delay = Math.min(REOPEN_DELAY_MS * Math.max(1, subscription.silentStreams), MAX_REOPEN_DELAY_MS);
    await pause(delay, undefined, { signal: subscription.pause.signal }).catch(() => undefined);
  }
}

type Next = 'open' | 'open later' | 'end';

async function decide(subscription: Subscription, outcome: StreamEnd): Promise<Next> {
  const { store, sessionId, persistent } = subscription;
  const tellFailure = () => {
    if (outcome.kind === 'closed' && outcome.error) {
      emitSubscriptionError(sessionId, { message: outcome.error, kind: 'backend' });
    }
  };
  switch (outcome.kind) {
    case 'reopen':
      return 'open';
    case 'signed out':
      return 'end';
    case 'gone':
      announceGone(subscription, outcome.message);
      return 'end';
    case 'out of step':
      await recoverTranscript(subscription);
      break;
    case 'closed':
    case 'failed':
      if (persistent) {
        tellFailure();
        return 'open later';
      }
  }

  for (;;) {
    const { requests, silentStreams } = subscription;
    const { summary, isWorking, waiting, asOf } = await askService(store, sessionId);
    if (subscription.end.signal.aborted) return 'end';
    if (!summary) {
      announceGone(subscription, 'Conversation not found');
      return 'end';
    }
    noteThread(store, sessionId);
    if (summary.is_executing) report(store, sessionId, { type: 'summary', turn: 'running', asOf });
    if (summary.is_executing || (isWorking && silentStreams < SILENT_STREAMS_FOR_QUEUE)) {
      if (outcome.kind === 'out of step') {
        // Without a marker there is none to be refused again; what comes twice is not sent twice.
        subscription.fromStart = true;
        return silentStreams < 2 ? 'open' : 'open later';
      }
      // The end that was expected of a stream may have been that of the execution before.
      const hasEnded = subscription.isDoubted || (outcome.kind === 'closed' && subscription.isAtRest);
      return hasEnded && summary.is_executing && silentStreams === 0 ? 'open' : 'open later';
    }
    await syncThreadFromServer(store, sessionId, { knownSummary: summary, asOf, background: true });
    if (subscription.end.signal.aborted) return 'end';
    // Another execution may have begun while the service answered.
    if (requests !== subscription.requests) continue;
    // Those that another device sent may have come while no stream was open to tell of them.
    for (const { id, content } of waiting) broadcastUserMessagePending(sessionId, content, id);
    // The service's summary is behind: it doesn't know yet of a turn that has begun.
    if (persistent || store.getSession(sessionId)?.work.turn === 'running') return 'open later';
    removeSubscription(subscription);
    broadcastHydratedPendingInterrupt(store, sessionId, summary.pending_interrupt);
    tellFailure();
    return 'end';
  }
}

function announceGone({ store, sessionId }: Subscription, message: string): void {
  // It is not there yet: what becomes of it, the answer to its first prompt tells.
  if (isFirstPromptUnderWay(store, sessionId)) return;
  console.warn(`[startup-sync] ${sessionId} is no longer available: ${message}`);
  report(store, sessionId, { type: 'gone' });
  emitSubscriptionError(sessionId, { message, kind: 'unavailable' });
}
