import { reportHandled } from '../../shared/report-handled';
import { letPromptsArrive } from '../client-events/prompts';
import { inBackground } from '../libs/background';
import { createReconnectReconciler } from '../libs/reconnect-reconciler';
import { getSessionStore } from '../libs/session-hub';
import { isSyncDone } from '../libs/session-runtime';
import { lookForMissedChanges, runStartupSyncWithRetry } from '../libs/startup-sync';
import {
  restartAllSubscriptions,
  runStaleRunningReconciliationNow,
  stopAllSubscriptions,
  stopStaleRunningReconciliationLoop,
  subscribeToExecutingSession,
} from '../libs/subscriptions';
import type { UserService } from '../libs/user-work';

/** Whoever comes back to the window has been away from it like a connection that broke. */
const returns = createReconnectReconciler({
  reconcile: lookForMissedChanges,
  onError: (error) => console.error('[sessions] Failed to look for changes on focus:', error),
});
// The start has read everything; from then on each return counts.
returns.onConnected();

/** The sessions are brought in line with the service, and followed while agents work in them. */
export const sessionFollowing: UserService = {
  name: 'Sessions',
  // The sync begins to follow running sessions once it knows them.
  start: (logPrefix) => inBackground(runStartupSyncWithRetry(), `${logPrefix} Startup sync failed:`),
  // Not stopped and subscribed anew: a stopped subscription counts its session as ended.
  reconnect: restartAllSubscriptions,
  onAuthChange: (event) => {
    if (event.type === 'session-updated' && event.reason === 'refresh') void followRunningSessions();
  },
  onResume: () =>
    inBackground(
      runStaleRunningReconciliationNow('resume'),
      '[power] Failed to reconcile stale running sessions after resume:',
    ),
  onWindowFocus: () => {
    if (isSyncDone()) returns.onConnected();
    inBackground(runStaleRunningReconciliationNow('focus'), '[stale-running] Failed to reconcile on focus:');
  },
  stop: () => {
    returns.cancelPending();
    stopAllSubscriptions();
    stopStaleRunningReconciliationLoop();
  },
  end: (isQuitting) => (isQuitting ? letPromptsArrive() : undefined),
};

/** A stream that ended for want of a valid token is taken up again. */
async function followRunningSessions(): Promise<void> {
  try {
    const store = await getSessionStore();
    for (const { id, status } of store.listSessions()) {
      if (status !== 'running') continue;
      inBackground(subscribeToExecutingSession(store, id), `[auth-refresh] Failed to resubscribe to ${id}:`);
    }
  } catch (error) {
    reportHandled(error);
    console.error('[auth] Failed to restart executing session subscriptions:', error);
  }
}
