import { reportHandled } from '../../shared/report-handled';
import type { PermissionResult } from '../../shared/types';
import { type InterruptFeedback, sendInterruptFeedback } from '../libs/backend-client';
import { inBackground } from '../libs/background';
import { type PendingPermission, recordResolvedPermission } from '../libs/execution-stream';
import { clearPendingInterrupt } from '../libs/pending-interrupts';
import { report } from '../libs/session-hub';
import { UserChangedError, whileCurrent } from '../libs/session-runtime';
import type { LiveSession, SessionStore } from '../libs/session-store';
import { ensureExecutionSubscriptionFallback, recheckSession } from '../libs/subscriptions';
import { type ClientEventHandler, emit, messageOf } from './handler';

const answering = new Set<string>();

export const permissionResponse: ClientEventHandler<'permission.response'> = async (
  store,
  { sessionId, toolUseId, result },
) => {
  const session = store.getSession(sessionId);
  const request = session?.pendingPermissions.get(toolUseId);
  const key = `${sessionId}:${toolUseId}`;
  if (!session || answering.has(key)) return;
  // Settled in the meantime: the page has missed the word of it.
  if (!request) return emit(store, { type: 'permission.dismissed', payload: { sessionId, toolUseId } });
  answering.add(key);
  const sentAt = store.nextMoment();
  report(store, sessionId, { type: 'sent' });
  try {
    await handleInterruptFeedback(store, session, request, convertPermissionToFeedback(result));
    report(store, sessionId, { type: 'taken', sentAt });
    ensureExecutionSubscriptionFallback(store, session.claudeSessionId || sessionId);
    emit(store, { type: 'permission.dismissed', payload: { sessionId, toolUseId } });
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) {
      report(store, sessionId, { type: 'given up' });
      return;
    }
    console.error('Failed to send interrupt feedback:', error);
    report(store, sessionId, { type: 'refused', error: messageOf(error), answeredAt: sentAt });
    inBackground(recheckSession(sessionId), `[ipc-handlers] Failed to look up ${sessionId}:`);
  } finally {
    answering.delete(key);
  }
};

async function handleInterruptFeedback(
  store: SessionStore,
  session: LiveSession,
  { toolUseId }: PendingPermission,
  feedback: InterruptFeedback,
): Promise<void> {
  const { id } = session;
  const answer = await whileCurrent(store, sendInterruptFeedback(session.claudeSessionId || id, feedback, toolUseId));
  // Answered for good: neither a replay nor a sync raises it again.
  recordResolvedPermission(session.resolvedPermissionIds, toolUseId);
  session.pendingPermissions.delete(toolUseId);
  clearPendingInterrupt(id, toolUseId);
  const threadId = answer.thread_id || session.claudeSessionId || id;
  if (threadId !== session.claudeSessionId) store.updateSession(id, { claudeSessionId: threadId });
}

export function convertPermissionToFeedback({ behavior, updatedInput, message }: PermissionResult): InterruptFeedback {
  if (updatedInput?.cancel) return { cancel: true };
  if (updatedInput?.answers) return { answers: updatedInput.answers };
  if (behavior === 'allow') return { answers: [{ header: 'Action', label: 'Allow' }] };
  return { answers: [{ header: 'Action', label: 'Deny', message: message || 'User denied' }] };
}
