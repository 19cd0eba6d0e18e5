/** Following threads: one live subscription a session, what it announces, and the repair of stale sessions. */
export { buildExecutingSessionCallbacks, emitSubscriptionError } from './callbacks';
export {
  hasActiveSubscription,
  restartAllSubscriptions,
  stopAllSubscriptions,
  stopSubscription,
  subscribeToExecutingSession,
} from './execution';
export { maybeBroadcastPendingInterrupts } from './pending';
export {
  reconcileStaleRunningSessions,
  runStaleRunningReconciliationNow,
  startStaleRunningReconciliationLoop,
  stopStaleRunningReconciliationLoop,
} from './stale';
export { ensureExecutionSubscriptionFallback, ensureThreadSubscription } from './thread';
export type { ExecutingSessionCallbacks, SpawnWorkspaceEvent, SubscriptionError } from './types';
export { ensureWorkspaceWake, handleSpawnWorkspaceEvent } from './wake';
