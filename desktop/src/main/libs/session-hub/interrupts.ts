import type { InterruptRecord } from '../backend-client';
import type { SessionStore } from '../session-store';

export function broadcastHydratedPendingInterrupt(
  _store: SessionStore,
  _sessionId: string,
  _record?: InterruptRecord | null,
): void {}
