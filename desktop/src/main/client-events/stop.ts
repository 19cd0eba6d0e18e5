import { besides } from '../../shared/async';
import { reportHandled } from '../../shared/report-handled';
import { backendCall, fetchConversationSummary, stopChatStream, threadSegment } from '../libs/backend-client';
import { inBackground } from '../libs/background';
import { broadcastSessionStatus, dismissQuestions, report } from '../libs/session-hub';
import { isSending, UserChangedError, whileCurrent } from '../libs/session-runtime';
import type { LiveSession, SessionStore } from '../libs/session-store';
import { expectEnd, recheckSession } from '../libs/subscriptions';
import { removeSession } from '../libs/thread-sync';
import { type ClientEventHandler, emit, messageOf } from './handler';
import { betweenPrompts, giveUpPrompts, returnPrompts } from './prompts';

const threadOf = (session: LiveSession | undefined, sessionId: string): string => session?.claudeSessionId || sessionId;

const lookUp = (sessionId: string): void =>
  inBackground(recheckSession(sessionId), `[ipc-handlers] Failed to look up ${sessionId}:`);

/** The session is idle once the service has stopped the turn; what the turn still has to say arrives after that. */
export const sessionStop: ClientEventHandler<'session.stop'> = async (store, { sessionId }) => {
  const session = store.getSession(sessionId);
  if (!session) return;
  const asOf = store.nextMoment();
  try {
    const givenUp = await whileCurrent(store, giveUpPrompts(sessionId));
    returnPrompts(store, sessionId, givenUp);
    await whileCurrent(store, stopChatStream(threadOf(session, sessionId)));
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) return;
    // A thread that the service never took has nothing to stop.
    if (session.claudeSessionId) {
      return emit(store, { type: 'runner.error', payload: { sessionId, message: messageOf(error) } });
    }
  }
  expectEnd(sessionId);
  // The next turn may have begun before the answer came: only the service knows which of them was stopped.
  report(store, sessionId, { type: 'ended', turn: 'over', asOf });
  // The agent may have asked something just then, and nobody waits for the answer any more.
  lookUp(sessionId);
};

/** An agent's main thread is emptied and stays; any other one goes. Nothing changes here before it has there. */
export const sessionDelete: ClientEventHandler<'session.delete'> = async (store, { sessionId }) => {
  // What is written from now on belongs to the emptied thread: it goes once this is done.
  const removal = besides(betweenPrompts(sessionId, () => removeConversation(store, sessionId)));
  const givenUp = await whileCurrent(store, giveUpPrompts(sessionId));
  try {
    await whileCurrent(store, removal);
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) return;
    console.error('[ipc-handlers] Failed to delete session:', error);
    returnPrompts(store, sessionId, givenUp);
    if (store.getSession(sessionId)?.claudeSessionId) lookUp(sessionId);
    // Told beside the conversation that is open, which may be another one.
    const message = `Failed to delete project: ${messageOf(error)}`;
    emit(store, { type: 'runner.error', payload: { message } });
  }
};

async function removeConversation(store: SessionStore, sessionId: string): Promise<void> {
  const session = store.getSession(sessionId);
  const threadId = threadOf(session, sessionId);
  const summary = await whileCurrent(store, fetchConversationSummary(threadId));
  const isRunning = summary ? summary.is_executing : session?.status === 'running';
  if (isRunning) await stopBeforehand(threadId);
  if (session && summary?.is_default) {
    await whileCurrent(store, clearThread(threadId));
    return clearSession(store, session, await whileCurrent(store, titleAfterClearing(threadId)));
  }
  await whileCurrent(store, deleteThread(threadId));
  removeSession(store, sessionId);
}

async function stopBeforehand(threadId: string): Promise<void> {
  try {
    await stopChatStream(threadId);
  } catch (error) {
    // What is deleted or cleared next ends the turn as well.
    reportHandled(error);
  }
}

/** The title before was what had been asked last. */
async function titleAfterClearing(threadId: string): Promise<string> {
  try {
    return (await fetchConversationSummary(threadId))?.title || 'Main';
  } catch (error) {
    reportHandled(error);
    return 'Main';
  }
}

function clearSession(store: SessionStore, session: LiveSession, title: string): void {
  const { id } = session;
  dismissQuestions(store, id);
  expectEnd(id);
  store.clearConversationState(id);
  store.updateSession(id, { lastEventId: undefined, lastSseEventId: undefined });
  emit(store, { type: 'session.clear_messages', payload: { sessionId: id } });
  // The next prompt waits already: the session is at work on it, and named after it.
  if (isSending(store, id)) return;
  store.updateSession(id, { title, lastPrompt: undefined });
  report(store, id, { type: 'ended', turn: 'over' });
  broadcastSessionStatus(id);
}

const withStatus =
  (text: string) =>
  ({ status, statusText }: Response): string =>
    `${text}: ${status} ${statusText}`;

const clearThread = (threadId: string): Promise<void> =>
  backendCall(`/api/conversations/${threadSegment(threadId)}/clear`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    fallback: withStatus('Failed to clear backend history'),
  });

const deleteThread = (threadId: string): Promise<void> =>
  backendCall(`/api/conversations/${threadSegment(threadId)}`, {
    method: 'DELETE',
    accept: [404],
    fallback: withStatus('Failed to delete backend thread'),
  });
