import type { InterruptRecord } from '../backend-client';
import { hydratePendingInterrupt } from '../pending-interrupts';
import type { SessionStore } from '../session-store';
import { broadcastPermissionRequest } from './events';

/** Asks the user what the service reports as waiting; nothing when it was answered already. Tells whether it asked. */
export function broadcastHydratedPendingInterrupt(
  store: SessionStore,
  sessionId: string,
  interrupt: InterruptRecord | null | undefined,
): boolean {
  const record = hydratePendingInterrupt(store, sessionId, interrupt);
  if (!record) return false;
  const { id, tool_name: toolName, questions, kind, tool_call_id: toolCallId } = record;
  broadcastPermissionRequest(sessionId, id, toolName || 'Unknown', record, questions, kind || 'interrupt', toolCallId);
  return true;
}
