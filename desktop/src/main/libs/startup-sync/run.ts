/** When the sessions are brought in line with the service, and what follows from the result. */
import { setTimeout as pause } from 'node:timers/promises';
import { singleFlight } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import { messageOf } from '../../failure-text';
import { startAgentFileSync } from '../agent-store';
import { inBackground } from '../background';
import { setPendingInterrupts } from '../pending-interrupts';
import {
  broadcastSessionCreated,
  broadcastSessionList,
  getSessionStore,
  maybeBroadcastPendingInterrupts,
} from '../session-hub';
import { isCurrentStore, isSyncDone, markSyncDone, UserChangedError, whileCurrent } from '../session-runtime';
import type { SessionStore } from '../session-store';
import {
  doubtSession,
  runStaleRunningReconciliationNow,
  startStaleRunningReconciliationLoop,
  subscribeToExecutingSession,
} from '../subscriptions';
import { syncThreadFromServer } from '../thread-sync';
import { performStartupSync, type StartupSyncResult } from './full-sync';

const runs = singleFlight<SessionStore, void>();
const searches = singleFlight<SessionStore, void>();
const FIRST_RETRY_MS = 2000;
const SLOWEST_RETRY_MS = 60_000;

/** Aborted when the next attempt should come at once. */
let wait = new AbortController();

let listError: string | undefined;

/** Why conversations that the service lists are not here, as long as one is missing. The next user begins without. */
export const sessionListError = (): string | undefined => (isSyncDone() ? listError : undefined);

/** Somebody asks for the sessions: the next attempt needs no further patience. */
export const hurryStartupSync = (): void => wait.abort();

/**
 * One run a user. It goes on until the service has handed out its list, and then, beside everything else, until each
 * conversation is here; one whose user has gone ends without a trace.
 */
export async function runStartupSyncWithRetry(): Promise<void> {
  const store = await getSessionStore();
  await runs(store, async () => {
    console.log('[startup] Auth initialized, starting sync...');
    try {
      let result = await performStartupSync(store);
      for (let attempt = 1; hasNoList(result); attempt += 1) {
        console.warn(`[startup] Sync attempt ${attempt} failed before server was ready`);
        // Whoever waits for the first list need not wait for the service.
        broadcastSessionList(messageOf(result.errors[0]?.error));
        result = await tryAgain(store, attempt);
      }
      await takeOver(store, result);
    } catch (error) {
      reportHandled(error);
      if (!(error instanceof UserChangedError)) throw error;
    }
  });
}

const hasNoList = ({ errors }: StartupSyncResult): boolean => errors.some(({ sessionId }) => sessionId === '_list');

async function tryAgain(store: SessionStore, attempt: number): Promise<StartupSyncResult> {
  wait = new AbortController();
  const delay = Math.min(FIRST_RETRY_MS * 1.5 ** (attempt - 1), SLOWEST_RETRY_MS);
  await whileCurrent(
    store,
    pause(delay, undefined, { signal: wait.signal, ref: false }).catch(() => undefined),
  );
  return performStartupSync(store);
}

async function takeOver(store: SessionStore, result: StartupSyncResult): Promise<void> {
  await applyStartupSyncResult(store, result);
  if (result.errors.length > 0) inBackground(fetchMissing(store), '[startup] Failed to fetch what was missing:');
}

const fetchMissing = (store: SessionStore): Promise<void> =>
  searches(store, async () => {
    try {
      for (let attempt = 1, isWhole = false; !isWhole; attempt += 1) {
        const result = await tryAgain(store, attempt);
        if (!hasNoList(result)) await applyStartupSyncResult(store, result);
        isWhole = result.errors.length === 0;
      }
    } catch (error) {
      if (!(error instanceof UserChangedError)) throw error;
    }
  });

/** Shows the sessions, follows those that run and asks what they wait for. */
export async function applyStartupSyncResult(store: SessionStore, result: StartupSyncResult): Promise<void> {
  if (!isCurrentStore(store)) return;
  console.log(`[startup] Sync complete: ${result.executing.length} executing, ${result.errors.length} errors`);
  markSyncDone();
  inBackground(startAgentFileSync(), '[startup] Failed to start agent file sync:');
  startStaleRunningReconciliationLoop();
  const missing = result.errors.find(({ sessionId }) => !store.hasSession(sessionId));
  listError = missing && messageOf(missing.error);
  broadcastSessionList(listError);
  if (result.executing.length > 0)
    console.log(`[startup] Subscribing to ${result.executing.length} executing sessions`);
  for (const id of result.executing) {
    inBackground(subscribeToExecutingSession(store, id), `[startup] Failed to subscribe to ${id}`);
  }
  for (const { sessionId } of result.errors) doubtSession(sessionId);
  inBackground(runStaleRunningReconciliationNow('startup'), '[startup] Stale-running pass failed:');
  if (result.pendingInterrupts.length === 0) return;
  console.log(`[startup] Storing ${result.pendingInterrupts.length} pending interrupts`);
  setPendingInterrupts(result.pendingInterrupts);
  inBackground(maybeBroadcastPendingInterrupts(), '[startup] Failed to raise pending interrupts:');
}

/** One sync for what no event tells of, like a deletion elsewhere. What is here stays as it is while the service is away. */
export async function lookForMissedChanges(): Promise<void> {
  const store = await getSessionStore();
  const result = await performStartupSync(store);
  if (!hasNoList(result)) await takeOver(store, result);
}

/** Lists a thread that the service made after the sync had read its list. */
export async function listThread(threadId: string): Promise<void> {
  if (!isSyncDone()) await runStartupSyncWithRetry();
  const store = await getSessionStore();
  if (store.hasSession(threadId)) return;
  await syncThreadFromServer(store, threadId, { background: true });
  broadcastSessionCreated(threadId);
}

/** One sync now, and more where something could not be read. Never fails. */
export async function reconcileSessionsWithServer(label: string): Promise<void> {
  try {
    const store = await getSessionStore();
    const result = await performStartupSync(store);
    if (hasNoList(result)) await runStartupSyncWithRetry();
    else await takeOver(store, result);
  } catch (error) {
    reportHandled(error);
    console.error(`[sessions] Failed to reconcile after ${label}:`, error);
  }
}
