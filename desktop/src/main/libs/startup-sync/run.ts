/** When the sessions are brought in line with the service, and what follows from the result. */
import { setTimeout as pause } from 'node:timers/promises';
import { singleFlight } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import { startAgentFileSync } from '../agent-store';
import { inBackground } from '../background';
import { setPendingInterrupts } from '../pending-interrupts';
import { broadcastSessionCreated, broadcastSessionList } from '../session-hub/events';
import { getSessionStore } from '../session-hub/store';
import { isCurrentStore, isSyncDone, markSyncDone, UserChangedError, whileCurrent } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { buildExecutingSessionCallbacks } from '../subscriptions/callbacks';
import { subscribeToExecutingSession } from '../subscriptions/execution';
import { maybeBroadcastPendingInterrupts } from '../subscriptions/pending';
import {
  doubtSession,
  runStaleRunningReconciliationNow,
  startStaleRunningReconciliationLoop,
} from '../subscriptions/stale';
import { performStartupSync, type StartupSyncResult } from './full-sync';
import { syncThreadFromServer } from './thread-sync';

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
      reportHandled(error, 'desktop/src/main/libs/startup-sync/run:1');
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
  const callbacks = buildExecutingSessionCallbacks('startup');
  if (result.executing.length > 0)
    console.log(`[startup] Subscribing to ${result.executing.length} executing sessions`);
  for (const id of result.executing) {
    inBackground(subscribeToExecutingSession(store, id, callbacks), `[startup] Failed to subscribe to ${id}`);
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
    reportHandled(error, 'desktop/src/main/libs/startup-sync/run:2');
    console.error(`[sessions] Failed to reconcile after ${label}:`, error);
  }
}
