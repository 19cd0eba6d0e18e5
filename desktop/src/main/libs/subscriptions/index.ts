/** Following threads: one live subscription a session, what it announces, and the repair of stale sessions. */
export { buildExecutingSessionCallbacks, emitSubscriptionError } from './callbacks';
export { subscribeToExecutingSession } from './execution';
export { maybeBroadcastPendingInterrupts } from './pending';
export {
  expectEnd,
  hasActiveSubscription,
  restartAllSubscriptions,
  stopAllSubscriptions,
  stopSubscription,
} from './registry';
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
export type { ExecutingSessionCallbacks, SpawnWorkspaceEvent, SubscriptionError } from './types';
export { ensureWorkspaceWake, handleSpawnWorkspaceEvent } from './wake';
