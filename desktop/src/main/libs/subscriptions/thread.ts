import type { SessionStore } from '../session-store';

export async function ensureThreadSubscription(
  _store: SessionStore,
  _threadId: string,
  _agentSlug: string,
  _options: { exclusiveA2A?: boolean } = {},
): Promise<void> {}

export function ensureExecutionSubscriptionFallback(
  _store: SessionStore,
  _sessionId: string,
  _options: { forceFresh?: boolean } = {},
): void {}
