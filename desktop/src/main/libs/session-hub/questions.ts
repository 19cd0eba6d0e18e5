/** What agents ask the user: raised once, and taken back by whatever settles it. */
import type { ConversationEvent, InterruptRecord } from '../backend-client';
import { findPendingPermission, recordResolvedPermission } from '../execution-stream/pending-permissions';
import { clearPendingInterrupt, clearSessionInterrupts, hydratePendingInterrupt } from '../pending-interrupts';
import type { SessionStore } from '../session-store';
import { broadcastPermissionRequest, broadcastPermissionRequestDismissed } from './events';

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

/** Takes back the question that an event settles, if it is one that does. */
export function settleQuestion(store: SessionStore, sessionId: string, { type, data }: ConversationEvent): void {
  const session = store.getSession(sessionId);
  if (!session) return;
  const { pendingPermissions: open, resolvedPermissionIds: settled } = session;
  const settle = (id: unknown) => {
    const toolUseId = findPendingPermission(open, id)?.toolUseId;
    if (!toolUseId) return false;
    recordResolvedPermission(settled, toolUseId);
    open.delete(toolUseId);
    clearPendingInterrupt(sessionId, toolUseId);
    broadcastPermissionRequestDismissed(sessionId, toolUseId);
    return true;
  };
  if (type === 'tool_call_result') settle(data.tool_call_id);
  if (type === 'interrupt_response' && open.has(data.id as string)) settle(data.id);
  if (type === 'interrupt_resolved') {
    const id = (data.interrupt_id || data.id) as string | undefined;
    // Also one that was never asked here: a replay must not raise it.
    recordResolvedPermission(settled, id);
    if (!settle(id)) settle(data.tool_call_id);
  }
}

/**
 * Nobody waits for an answer in this session any more, except to the question that is given, and to those that were
 * asked after the moment of which this was told.
 */
export function dismissQuestions(
  store: SessionStore,
  sessionId: string,
  exceptId?: string,
  asOf = Number.POSITIVE_INFINITY,
): void {
  const session = store.getSession(sessionId);
  if (!session) return;
  const { pendingPermissions: open, resolvedPermissionIds: settled } = session;
  for (const [toolUseId, question] of [...open]) {
    if (toolUseId === exceptId || (question.asOf ?? 0) > asOf) continue;
    recordResolvedPermission(settled, toolUseId);
    open.delete(toolUseId);
    broadcastPermissionRequestDismissed(sessionId, toolUseId);
  }
  if (open.size > 0) return;
  clearSessionInterrupts(sessionId);
}
