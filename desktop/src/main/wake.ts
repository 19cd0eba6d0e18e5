/** What may have gone stale while the computer slept, moved or showed another window is looked at again. */
import { app } from '../platform';
import { getToken, parseTokenPayload } from './libs/auth';
import { dropOldConnections, isConnectedFrom } from './libs/backend-client';
import { inBackground } from './libs/background';
import { signalBackgroundBridgeReconnect, withBackgroundBridgeLifecycle } from './libs/background-bridge';
import { currentSessionStore } from './libs/session-runtime';
import { runStaleRunningReconciliationNow } from './libs/subscriptions';
import { reopenUserStreams } from './libs/user-work';
import { runWorkspaceReconciliationNow, signalWorkspaceReconnects } from './libs/workspace-spawner';

/**
 * Registers the listeners for resume, network loss and window focus. It hands back no undo, so it
 * is meant to be called once for the life of the process.
 */
export function followResumeAndFocus(): void {
  app.onResume(() => {
    console.log('[power] System resumed; nudging remote clients and reconciliation');
    // Passed for success and failure alike, so a failed nudge does not keep the reconciliation
    // from running.
    inBackground(
      signalWorkspaceReconnects().then(runWorkspaceReconciliationNow, runWorkspaceReconciliationNow),
      '[power] Failed to run workspace reconciliation after resume:',
    );
    inBackground(reconnectBackgroundBridge(), '[power] Failed to signal background bridge after resume:');
    // Does not wait for the two background tasks above; a bridge that is slow to answer delays no
    // stream.
    replaceConnections('resume');
    inBackground(
      runStaleRunningReconciliationNow('resume'),
      '[power] Failed to reconcile stale running sessions after resume:',
    );
  });
  app.onNetworkLeft((addresses) => {
    // Containers and virtual machines have networks of their own, which come and go with them.
    if (isConnectedFrom(addresses)) replaceConnections('network left');
  });
  app.onWindowFocus(() =>
    inBackground(runStaleRunningReconciliationNow('focus'), '[stale-running] Failed to reconcile on focus:'),
  );
}

function replaceConnections(reason: string): void {
  // Streams are reopened only where there is a session store, while old connections are dropped in
  // either case.
  if (currentSessionStore()) reopenUserStreams(reason);
  dropOldConnections();
}

async function reconnectBackgroundBridge(): Promise<void> {
  const token = await getToken();
  // A missing token, or one whose payload has no `sub`, gives a falsy value here, and then no
  // signal is sent.
  const userId = token && parseTokenPayload(token)?.sub;
  if (userId) await withBackgroundBridgeLifecycle(() => signalBackgroundBridgeReconnect(userId));
}
