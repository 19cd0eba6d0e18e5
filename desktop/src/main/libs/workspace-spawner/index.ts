/** The remote clients of this computer: each makes one folder reachable for the user's agents. */
export {
  getLocalSpawnedWorkspaces,
  getSpawnedWorkspaceCount,
  isWorkspaceSpawned,
  withUserRootRuntimeHandover,
} from './clients';
export {
  reconcileSpawnedWorkspaces,
  runWorkspaceReconciliationNow,
  startWorkspaceReconciliationLoop,
  stopWorkspaceReconciliationLoop,
} from './reconciliation';
export { getWorkspaceRecoveryState } from './recovery';
export { signalWorkspaceReconnects, updateRemoteClientUserTokens } from './remote-client';
export { setUserRootRuntimeOwner, spawnWorkspace } from './spawn';
export { killAllWorkspaces, killWorkspace, setWorkspaceSpawnerShuttingDown } from './stop';
export { cleanupOrphanedProcesses } from './tracking';
export {
  ensureUserRootWorkspaceReady,
  ensureUserRootWorkspaceSpawned,
  type UserRootEnsureResult,
  waitForWorkspaceOnline,
} from './user-root';
export { getSpawnedWorkspaces, getWorkspaceListSnapshot, workspaceEvents } from './workspace-list';
