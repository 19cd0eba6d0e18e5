/*
 * Runs the workspace spawner in step with the user's session: leftovers are cleaned up first, then
 * a reconciliation loop runs beside the user-root workspace, and the end kills the workspaces. Two
 * hooks share the spawner's shutting-down flag: `stop` sets it and the next updated session clears
 * it.
 */
import { inBackground } from '../libs/background';
import type { UserService } from '../libs/user-work';
import {
  cleanupOrphanedProcesses,
  ensureUserRootWorkspaceSpawned,
  killAllWorkspaces,
  runWorkspaceReconciliationNow,
  setWorkspaceSpawnerShuttingDown,
  signalWorkspaceReconnects,
  startWorkspaceReconciliationLoop,
  stopWorkspaceReconciliationLoop,
  updateRemoteClientUserTokens,
} from '../libs/workspace-spawner';

/** The programs through which agents work in folders of this computer. */
export const workspaces: UserService = {
  name: 'Workspaces',
  prepare: cleanupOrphanedProcesses,
  start: (logPrefix) => {
    startWorkspaceReconciliationLoop('desktop-control-start');
    inBackground(ensureUserRootWorkspaceSpawned(), `${logPrefix} User-root remote client auto-start failed:`);
  },
  onAuthChange: (event) => {
    if (event.type !== 'session-updated') return;
    // Without this the flag set by an earlier `stop` would still stand after a new sign-in.
    setWorkspaceSpawnerShuttingDown(false);
    updateRemoteClientUserTokens(event.accessToken);
  },
  reconnect: (reason) => {
    stopWorkspaceReconciliationLoop(reason);
    startWorkspaceReconciliationLoop(reason);
    // A new token needs no new connection, and the clients hear of a resume below.
    if (reason === 'network left')
      inBackground(signalWorkspaceReconnects(), '[network] Failed to nudge remote clients:');
  },
  // The reconciliation is given for both outcomes, so it runs even when the nudge fails.
  onResume: () =>
    inBackground(
      signalWorkspaceReconnects().then(runWorkspaceReconciliationNow, runWorkspaceReconciliationNow),
      '[power] Failed to run workspace reconciliation after resume:',
    ),
  stop: (reason) => {
    // Set before the loop stops, so the spawner already counts as shutting down by then.
    setWorkspaceSpawnerShuttingDown(true);
    stopWorkspaceReconciliationLoop(reason);
  },
  end: killAllWorkspaces,
};
