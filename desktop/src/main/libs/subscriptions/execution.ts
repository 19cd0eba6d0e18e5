import type { SessionStore } from '../session-store';
import type { ExecutingSessionCallbacks } from './types';

export interface SubscriptionOptions {
  /** The stream stays open across executions. */
  persistent?: boolean;
  /** Starts without resume markers. */
  forceFresh?: boolean;
}

/** Follows a thread until its execution has ended; completes then. Does nothing for a session that is followed. */
export async function subscribeToExecutingSession(
  _store: SessionStore,
  _sessionId: string,
  _callbacks: ExecutingSessionCallbacks,
  _options: SubscriptionOptions = {},
): Promise<void> {}

/** Ends a subscription without a word to the page: who stops it knows what the session's status is now. */
export function stopSubscription(_sessionId: string): void {}
export function stopAllSubscriptions(): void {}

/** Opens every followed stream again, for instance under a new token. Nothing is lost and no status changes. */
export function restartAllSubscriptions(): void {}

export const hasActiveSubscription = (_sessionId: string): boolean => false;
