/** Repairs sessions that are shown as running although the service has finished, and streams that died unnoticed. */
import { reportHandled } from '../../../shared/report-handled';
import type { StoredSession } from '../../../shared/types';
import { inBackground } from '../background';
import { expectEnd, getSubscription, lastSessionActivity, reopenStream, stopSubscription } from '../followed-sessions';
import { broadcastHydratedPendingInterrupt, broadcastUserMessagePendingCleared, report } from '../session-hub';
import { currentSessionStore, isSending, releaseSessionStore, UserChangedError } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { removeSession, syncThreadFromServer } from '../thread-sync';
import { subscribeToExecutingSession } from './execution';
import { askService } from './service-state';

const STALE_RUNNING_RECONCILE_MS = 10_000;
const INTERVAL_MS = 30_000;

const staleReconcileInFlight = new Set<string>();
/** Sessions that could not be brought up to date, or whose last request got no good answer, and since when. */
const doubtful = new Map<string, number>();
/** A prompt that was given up may still arrive for so long. */
const MAY_ARRIVE_MS = 60_000;
let staleRunningReconcileInterval: NodeJS.Timeout | undefined;

/** The next passes look a session up, however it is shown, until the service has told how it stands. */
export const doubtSession = (sessionId: string): void => void doubtful.set(sessionId, Date.now());

/** Looks up each session that has been running without a sign of life. None of them waits for another. */
export async function reconcileStaleRunningSessions(
  store: SessionStore,
  { staleAfterMs = STALE_RUNNING_RECONCILE_MS, reason }: { staleAfterMs?: number; reason?: string } = {},
): Promise<void> {
  const now = Date.now();
  const stale = store.listSessions().filter(({ id, status, updatedAt }) => {
    if (status !== 'running' && !doubtful.has(id)) return false;
    if (isSending(store, id) || staleReconcileInFlight.has(id)) return false;
    return now - (lastSessionActivity(id) ?? updatedAt) >= staleAfterMs;
  });
  await Promise.all(
    stale.map(async (session) => {
      const { id } = session;
      staleReconcileInFlight.add(id);
      try {
        if (await reconcile(store, session)) {
          console.log(`[startup-sync] Reconciled stale running session ${id} to idle${reason ? ` (${reason})` : ''}`);
        }
      } catch (error) {
        reportHandled(error);
        if (error instanceof UserChangedError) return;
        console.warn(`[startup-sync] Failed stale-running reconciliation for ${id}:`, error);
      } finally {
        staleReconcileInFlight.delete(id);
      }
    }),
  );
}

/** Brings a session in line with the service; tells whether it has come to rest. */
async function reconcile(store: SessionStore, { id, status, claudeSessionId }: StoredSession): Promise<boolean> {
  const followed = getSubscription(id);
  const requests = followed?.requests;
  /** A prompt has been sent, or taken, since the service was asked. */
  const isOutdated = () => isSending(store, id) || getSubscription(id) !== followed || followed?.requests !== requests;

  const { summary, isWorking, waiting, asOf } = await askService(store, id);
  if (!summary) {
    // Deleted on another device, if it was there before the question.
    if (claudeSessionId && !isOutdated()) removeSession(store, id);
    if (Date.now() - (doubtful.get(id) ?? 0) > MAY_ARRIVE_MS) doubtful.delete(id);
    return false;
  }
  if (isWorking !== null) doubtful.delete(id);
  if (isWorking === null || isOutdated()) return false;
  if (isWorking) {
    if (summary.is_executing) report(store, id, { type: 'summary', turn: 'running', asOf });
    followAgain(store, id, summary.last_event_id);
    return false;
  }
  const hasNews = store.getSession(id)?.lastEventId !== summary.last_event_id;
  // Also when this fails: the turn may be one that is shown as refused.
  if (hasNews) doubtSession(id);
  await syncThreadFromServer(store, id, { knownSummary: summary, asOf, background: true });
  doubtful.delete(id);
  if (isOutdated()) return false;
  // The prompt that is shown as refused has had its turn.
  if (hasNews && status === 'error') report(store, id, { type: 'ended', turn: 'over' });
  if (store.getSession(id)?.work.turn === 'running') {
    // The summary may be older than the turn that it denies.
    doubtSession(id);
    return false;
  }
  // Its stream has missed the end. One that stays over executions gets a new connection.
  if (followed?.persistent) reopenStream(id);
  else stopSubscription(id);
  if (waiting.length === 0) broadcastUserMessagePendingCleared(id);
  broadcastHydratedPendingInterrupt(store, id, summary.pending_interrupt);
  return true;
}

/** The service reports the end of an execution; its last events may still be on their way. */
export async function handleExecutionEnd(sessionId: string): Promise<void> {
  if (getSubscription(sessionId)) expectEnd(sessionId);
  else await recheckSession(sessionId);
}

/** Asks the service how a session stands, however it is shown: something may have been heard, or settled, there. */
export async function recheckSession(sessionId: string): Promise<void> {
  const store = currentSessionStore();
  const session = store?.getStoredSession(sessionId);
  if (!store || !session || isSending(store, sessionId)) return;
  doubtSession(sessionId);
  await reconcile(store, session);
}

/** The service works on, and has said more than arrived here. */
function followAgain(store: SessionStore, id: string, lastEventId: string | undefined): void {
  if (!getSubscription(id)) {
    inBackground(subscribeToExecutingSession(store, id), `[stale-running] Failed to subscribe to ${id}:`);
  } else if (store.getSession(id)?.lastEventId !== lastEventId) {
    reopenStream(id);
  }
}

/** One pass over the signed-in user's sessions; nothing without one. */
export async function runStaleRunningReconciliationNow(reason: string): Promise<void> {
  const store = currentSessionStore();
  if (store) await reconcileStaleRunningSessions(store, { reason });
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
