/** Following threads: one live subscription a session, and the repair of stale sessions. */
export {
  expectEnd,
  hasActiveSubscription,
  restartAllSubscriptions,
  stopAllSubscriptions,
  stopSubscription,
} from '../followed-sessions';
export { subscribeToExecutingSession } from './execution';
export {
  doubtSession,
  handleExecutionEnd,
  recheckSession,
  reconcileStaleRunningSessions,
  runStaleRunningReconciliationNow,
  startStaleRunningReconciliationLoop,
  stopStaleRunningReconciliationLoop,
} from './stale';
export { clearActiveA2AThread, ensureExecutionSubscriptionFallback, ensureThreadSubscription } from './thread';
export { ensureWorkspaceWake, handleSpawnWorkspaceEvent, type SpawnWorkspaceEvent } from './workspace-wake';
