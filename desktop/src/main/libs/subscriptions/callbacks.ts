import type { ExecutingSessionCallbacks, SubscriptionError } from './types';

/** The label names the subscription's origin in the log. */
export function buildExecutingSessionCallbacks(_label: string): ExecutingSessionCallbacks {
  return {} as ExecutingSessionCallbacks;
}

export function emitSubscriptionError(_label: string, _sessionId: string, _error: SubscriptionError): void {}
