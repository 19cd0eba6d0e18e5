import type { SessionStore } from '../session-store';
import type { ExecutingSessionCallbacks } from './types';

export async function reconcileStaleRunningSessions(
  _store: SessionStore,
  _callbacks: Pick<ExecutingSessionCallbacks, 'onStatusChange' | 'onUserMessagePendingCleared' | 'onPermissionRequest'>,
  _options: { staleAfterMs?: number; reason?: string } = {},
): Promise<void> {}

/** One pass over the signed-in user's sessions; nothing without one. */
export async function runStaleRunningReconciliationNow(_reason: string): Promise<void> {}
export function startStaleRunningReconciliationLoop(): void {}
export function stopStaleRunningReconciliationLoop(): void {}
