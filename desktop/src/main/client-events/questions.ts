import { reportHandled } from '../../shared/report-handled';
import type { PermissionResult } from '../../shared/types';
import { type InterruptFeedback, sendInterruptFeedback } from '../libs/backend-client';
import { inBackground } from '../libs/background';
import { type PendingPermission, recordResolvedPermission } from '../libs/execution-stream';
import { clearPendingInterrupt } from '../libs/pending-interrupts';
import { beginSending, UserChangedError, whileCurrent } from '../libs/session-runtime';
import type { LiveSession, SessionStore } from '../libs/session-store';
import { ensureExecutionSubscriptionFallback, recheckSession } from '../libs/subscriptions';
import { type ClientEventHandler, emit, failureText } from './handler';

const answering = new Set<string>();

export const permissionResponse: ClientEventHandler<'permission.response'> = async (
  store,
  { sessionId, toolUseId, result },
) => {
  const session = store.getSession(sessionId);
  const request = session?.pendingPermissions.get(toolUseId);
  const key = `${sessionId}:${toolUseId}`;
  if (!session || !request || answering.has(key)) return;
  answering.add(key);
  const endSending = beginSending(sessionId);
  try {
    await handleInterruptFeedback(store, session, request, convertPermissionToFeedback(result), endSending);
    emit(store, { type: 'permission.dismissed', payload: { sessionId, toolUseId } });
  } catch (error) {
    reportHandled(error, 'desktop/src/main/client-events/questions:1');
    if (error instanceof UserChangedError) return;
    console.error('Failed to send interrupt feedback:', error);
    endSending();
    const { title } = session;
    emit(store, {
      type: 'session.status',
      payload: { sessionId, status: 'error', title, error: failureText(String(error)) },
    });
    inBackground(recheckSession(sessionId), `[ipc-handlers] Failed to look up ${sessionId}:`);
  } finally {
    endSending();
    answering.delete(key);
  }
};

/** Hands the answer over and follows what the agent makes of it. */
async function handleInterruptFeedback(
  store: SessionStore,
  session: LiveSession,
  { toolUseId }: PendingPermission,
  feedback: InterruptFeedback,
  endSending: () => void,
): Promise<void> {
  const { id, title } = session;
  emit(store, { type: 'session.status', payload: { sessionId: id, status: 'running', title } });
  const answer = await whileCurrent(store, sendInterruptFeedback(session.claudeSessionId || id, feedback, toolUseId));
  // Answered for good: neither a replay nor a sync raises it again.
  recordResolvedPermission(session.resolvedPermissionIds, toolUseId);
  session.pendingPermissions.delete(toolUseId);
  clearPendingInterrupt(id, toolUseId);
  const threadId = answer.thread_id || session.claudeSessionId || id;
  if (threadId !== session.claudeSessionId) store.updateSession(id, { claudeSessionId: threadId });
  endSending();
  ensureExecutionSubscriptionFallback(store, threadId);
}

export function convertPermissionToFeedback({ behavior, updatedInput, message }: PermissionResult): InterruptFeedback {
  if (updatedInput?.cancel) return { cancel: true };
  if (updatedInput?.answers) return { answers: updatedInput.answers };
  if (behavior === 'allow') return { answers: [{ header: 'Action', label: 'Allow' }] };
  return { answers: [{ header: 'Action', label: 'Deny', message: message || 'User denied' }] };
}
