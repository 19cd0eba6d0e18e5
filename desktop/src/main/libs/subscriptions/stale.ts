/** Repairs sessions that are shown as running although the service has finished, and streams that died unnoticed. */
import { reportHandled } from '../../../shared/report-handled';
import type { StoredSession } from '../../../shared/types';
import { inBackground } from '../background';
import { currentSessionStore, isSending, releaseSessionStore, UserChangedError } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { syncThreadFromServer } from '../startup-sync/thread-sync';
import { buildExecutingSessionCallbacks } from './callbacks';
import { subscribeToExecutingSession } from './execution';
import { expectEnd, getSubscription, lastSessionActivity, reopenStream, stopSubscription } from './registry';
import { askService, type SettleCallbacks, settleSession } from './service-state';

const STALE_RUNNING_RECONCILE_MS = 10_000;
const INTERVAL_MS = 30_000;

const staleReconcileInFlight = new Set<string>();
/** Sessions that could not be brought up to date, or whose last request got no good answer. */
const doubtful = new Set<string>();
let staleRunningReconcileInterval: NodeJS.Timeout | undefined;

/** The next passes look a session up, however it is shown, until the service has told how it stands. */
export const doubtSession = (sessionId: string): void => void doubtful.add(sessionId);

/** Looks up each session that has been running without a sign of life. */
export async function reconcileStaleRunningSessions(
  store: SessionStore,
  callbacks: SettleCallbacks,
  { staleAfterMs = STALE_RUNNING_RECONCILE_MS, reason }: { staleAfterMs?: number; reason?: string } = {},
): Promise<void> {
  const now = Date.now();
  for (const session of store.listSessions()) {
    const { id } = session;
    if (session.status !== 'running' && !doubtful.has(id)) continue;
    if (isSending(id) || staleReconcileInFlight.has(id)) continue;
    if (now - (lastSessionActivity(id) ?? session.updatedAt) < staleAfterMs) continue;
    staleReconcileInFlight.add(id);
    try {
      if (await reconcile(store, session, callbacks)) {
        console.log(`[startup-sync] Reconciled stale running session ${id} to idle${reason ? ` (${reason})` : ''}`);
      }
    } catch (error) {
      reportHandled(error, 'desktop/src/main/libs/subscriptions/stale:1');
      if (error instanceof UserChangedError) return;
      console.warn(`[startup-sync] Failed stale-running reconciliation for ${id}:`, error);
    } finally {
      staleReconcileInFlight.delete(id);
    }
  }
}

async function reconcile(
  store: SessionStore,
  { id, status }: StoredSession,
  callbacks: SettleCallbacks,
): Promise<boolean> {
  const followed = getSubscription(id);
  const requests = followed?.requests;
  /** A prompt has been sent, or taken, since the service was asked. */
  const isOutdated = () => isSending(id) || getSubscription(id) !== followed || followed?.requests !== requests;

  const { summary, isWorking, waiting, asOf } = await askService(store, id);
  if (!summary || isWorking !== null) doubtful.delete(id);
  if (!summary || isWorking === null || isOutdated()) return false;
  if (status !== 'running') {
    if (summary.is_executing) {
      store.updateSession(id, { status: 'running' }, { touchUpdatedAt: false });
      callbacks.onStatusChange(id, 'running');
    } else if (store.getSession(id)?.lastEventId === summary.last_event_id) {
      return false;
    }
  }
  if (isWorking) {
    followAgain(store, id, summary.last_event_id);
    return false;
  }
  if (store.getSession(id)?.lastEventId !== summary.last_event_id) {
    // Also when this fails: the turn may be one that is shown as refused.
    doubtSession(id);
    await syncThreadFromServer(store, id, { knownSummary: summary, asOf, background: true });
    doubtful.delete(id);
    if (isOutdated()) return false;
  }
  // Its stream has missed the end. One that stays over executions gets a new connection.
  if (followed?.persistent) reopenStream(id);
  else stopSubscription(id);
  settleSession(store, summary, waiting.length > 0, callbacks);
  return true;
}

/** The service reports the end of an execution; its last events may still be on their way. */
export async function handleExecutionEnd(sessionId: string): Promise<void> {
  const store = currentSessionStore();
  const session = store?.getStoredSession(sessionId);
  if (!store || !session) return;
  if (getSubscription(sessionId)) expectEnd(sessionId);
  else if (session.status === 'running' && !isSending(sessionId)) {
    await reconcile(store, session, buildExecutingSessionCallbacks('user-events'));
  }
}

/** Asks the service how a session stands after a request that got no good answer: it may have been heard. */
export async function recheckSession(sessionId: string): Promise<void> {
  const store = currentSessionStore();
  const session = store?.getStoredSession(sessionId);
  if (store && session && session.status !== 'idle') {
    doubtSession(sessionId);
    await reconcile(store, session, buildExecutingSessionCallbacks('recheck'));
  }
}

/** The service works on, and has said more than arrived here. */
function followAgain(store: SessionStore, id: string, lastEventId: string | undefined): void {
  if (!getSubscription(id)) {
    const callbacks = buildExecutingSessionCallbacks('stale-running');
    inBackground(subscribeToExecutingSession(store, id, callbacks), `[stale-running] Failed to subscribe to ${id}:`);
  } else if (store.getSession(id)?.lastEventId !== lastEventId) {
    reopenStream(id);
  }
}

/** One pass over the signed-in user's sessions; nothing without one. */
export async function runStaleRunningReconciliationNow(reason: string): Promise<void> {
  const store = currentSessionStore();
  if (store) await reconcileStaleRunningSessions(store, buildExecutingSessionCallbacks('stale-running'), { reason });
}

export function startStaleRunningReconciliationLoop(): void {
  staleRunningReconcileInterval ??= setInterval(
    () => inBackground(runStaleRunningReconciliationNow('interval'), '[stale-running] Reconciliation failed:'),
    INTERVAL_MS,
  ).unref();
}

/** Stops with the user's other work: what is still under way for the user ends without a trace. */
export function stopStaleRunningReconciliationLoop(): void {
  clearInterval(staleRunningReconcileInterval);
  staleRunningReconcileInterval = undefined;
  releaseSessionStore();
}
