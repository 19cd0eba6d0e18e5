/** When the sessions are brought in line with the service, and what follows from the result. */
import { setTimeout as pause } from 'node:timers/promises';
import { singleFlight } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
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

/** One run a user; a run whose user has gone ends without a trace. */
export async function runStartupSyncWithRetry(attempts = 10, delayMs = 2000): Promise<void> {
  const store = await getSessionStore();
  await runs(store, async () => {
    console.log('[startup] Auth initialized, starting sync...');
    try {
      for (let attempt = 1; attempt <= attempts; attempt += 1) {
        const result = await performStartupSync(store);
        if (!result.errors.some(({ sessionId }) => sessionId === '_list')) return applyStartupSyncResult(store, result);
        console.warn(`[startup] Sync attempt ${attempt}/${attempts} failed before server was ready`);
        // Whoever waits for the first list need not wait for the service.
        if (attempt === 1) broadcastSessionList();
        if (attempt < attempts) await whileCurrent(store, pause(delayMs));
      }
      console.error('[startup] Sync failed after retries');
    } catch (error) {
      reportHandled(error);
      if (!(error instanceof UserChangedError)) throw error;
    }
  });
}

/** Shows the sessions, follows those that run and asks what they wait for. */
export async function applyStartupSyncResult(store: SessionStore, result: StartupSyncResult): Promise<void> {
  if (!isCurrentStore(store)) return;
  console.log(`[startup] Sync complete: ${result.executing.length} executing, ${result.errors.length} errors`);
  markSyncDone();
  inBackground(startAgentFileSync(), '[startup] Failed to start agent file sync:');
  startStaleRunningReconciliationLoop();
  broadcastSessionList();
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

/** Lists a thread that the service made after the sync had read its list. */
export async function listThread(threadId: string): Promise<void> {
  if (!isSyncDone()) await runStartupSyncWithRetry();
  const store = await getSessionStore();
  if (store.hasSession(threadId)) return;
  await syncThreadFromServer(store, threadId, { background: true });
  broadcastSessionCreated(threadId);
}

/** One sync now, whatever comes of it. Never fails. */
export async function reconcileSessionsWithServer(label: string): Promise<void> {
  try {
    const store = await getSessionStore();
    await applyStartupSyncResult(store, await performStartupSync(store));
  } catch (error) {
    reportHandled(error);
    console.error(`[sessions] Failed to reconcile after ${label}:`, error);
  }
}
