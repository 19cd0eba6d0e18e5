/*
 * Changes the permission mode of a session, with one change at a time for each. The page hears
 * that the change is pending, then gets either the new mode or a failure. Where the service has to
 * be asked, the store is updated only after it has agreed, so a refusal leaves the old mode
 * stored.
 */
import { reportHandled } from '../../shared/report-handled';
import type { PermissionMode } from '../../shared/types';
import { backendFetch } from '../libs/backend-client';
import { UserChangedError, whileCurrent } from '../libs/session-runtime';
import { type ClientEventHandler, emit, messageOf } from './handler';
import { betweenPrompts, promptsAnswered } from './prompts';

/**
 * Sessions with a change under way; a second request is refused, not queued.
 */
const changing = new Set<string>();

export const permissionMode: ClientEventHandler<'permission.mode'> = async (store, { sessionId, permissionMode }) => {
  if (changing.has(sessionId)) {
    emit(store, { type: 'runner.error', payload: { message: 'Permission mode update already in progress.' } });
    return;
  }
  changing.add(sessionId);
  emit(store, { type: 'permission.mode.pending', payload: { sessionId, permissionMode } });
  try {
    const session = store.getSession(sessionId);
    // An open prompt may still bring the `claudeSessionId`, so the condition below reads it again
    // after this wait.
    if (session && !session.claudeSessionId) await whileCurrent(store, promptsAnswered(sessionId));
    // A session that the service has not taken yet keeps the mode for its next prompt.
    if (!session || session.claudeSessionId) {
      // A session missing from the store is still sent, under the id that the page gave.
      const change = sendMode(session?.claudeSessionId || sessionId, permissionMode);
      // What is sent after the choice runs under it.
      void betweenPrompts(sessionId, () => change.catch(() => undefined));
      // A refusal surfaces here; `betweenPrompts` was given a promise that swallows it, so later
      // prompts are not failed by it.
      await whileCurrent(store, change);
    }
    store.updateSession(sessionId, { permissionMode });
    emit(store, { type: 'permission.mode', payload: { sessionId, permissionMode } });
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) return;
    emit(store, { type: 'permission.mode.failed', payload: { sessionId } });
    const message = messageOf(error, 'Failed to update permission mode.');
    emit(store, { type: 'runner.error', payload: { message } });
  } finally {
    changing.delete(sessionId);
  }
};

async function sendMode(threadId: string, mode: PermissionMode): Promise<void> {
  const body = { thread_id: threadId, permission_mode: mode };
  const answer = await backendFetch('/api/chat/permission-mode', { method: 'POST', body });
  // The content is not used, but it is read to its end, also on a refusal, so that the connection
  // is released.
  await answer.arrayBuffer();
  if (!answer.ok) throw new Error(`Failed to update permission mode (${answer.status})`);
}
