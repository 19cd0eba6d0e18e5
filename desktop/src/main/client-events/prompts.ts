/**
 * Prompts on their way to the service. Those of one session go one after the other, so that none overtakes another,
 * and one that is under way is never given up for the next: it may be the only copy of what the user wrote.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { keyedQueue } from '../../shared/async';
import { reportHandled } from '../../shared/report-handled';
import { sessionTitle } from '../../shared/session-title';
import type { ClientEventPayloads, PermissionMode, ServerEventPayloads } from '../../shared/types';
import { ensureLocalAgentFilesReady } from '../libs/agent-store';
import { inBackground } from '../libs/background';
import { generateSessionTitle } from '../libs/new-session-title';
import { type RunnerHandle, runClaude } from '../libs/runner';
import {
  broadcastConfirmedUserPromptFallback,
  broadcastSessionCreated,
  broadcastSessionStatus,
  report,
} from '../libs/session-hub';
import { isCurrentStore, isSending, whileCurrent } from '../libs/session-runtime';
import type { LiveSession, SessionStore, WorkFact } from '../libs/session-store';
import { doubtSession, ensureExecutionSubscriptionFallback, recheckSession } from '../libs/subscriptions';
import { removeSession } from '../libs/thread-sync';
import { type ClientEventHandler, emit, messageOf } from './handler';

const FILES_FAILED = 'Failed to prepare local agent files.';

export const sessionStart: ClientEventHandler<'session.start'> = async (store, payload) => {
  const { prompt, cwd, workspaceId, allowedTools, permissionMode, queueItemId } = payload;
  const agentSlug = payload.agentSlug?.trim();
  // The page waits for its own start alone, which it knows by the prompt's id.
  const refuse = (message: string) => emit(store, { type: 'runner.error', payload: { message, queueItemId } });
  if (!agentSlug) return refuse('Select an agent before starting a session.');
  try {
    await whileCurrent(store, ensureLocalAgentFilesReady(agentSlug));
    const title = await whileCurrent(store, generateSessionTitle(prompt));
    const session = store.createSession({ title, agentSlug, cwd, workspaceId, allowedTools, prompt, permissionMode });
    const send = preparePrompt(store, session, payload, permissionMode);
    broadcastSessionCreated(session.id, queueItemId);
    send();
  } catch (error) {
    reportHandled(error);
    refuse(messageOf(error, FILES_FAILED));
  }
};

export const sessionContinue: ClientEventHandler<'session.continue'> = async (store, payload) => {
  const { sessionId, prompt } = payload;
  const refuse = (error: ServerEventPayloads['runner.error']) => {
    returnPrompt(store, sessionId, payload);
    emit(store, { type: 'runner.error', payload: error });
  };
  const session = store.getSession(sessionId);
  if (!session) {
    refuse({ message: 'Unknown session' });
    // Deleted on another device: the page lets go of it, and keeps the prompt.
    return emit(store, { type: 'session.deleted', payload: { sessionId } });
  }
  try {
    if (session.agentSlug) await whileCurrent(store, ensureLocalAgentFilesReady(session.agentSlug));
    // Files alone say nothing of what the session is about.
    const title = sessionTitle(prompt) || session.title;
    // What cannot be written down must fail before the session counts as at work.
    store.updateSession(sessionId, { lastPrompt: prompt, title }, { mustBeKept: true });
    const wasAtWork = session.status === 'running';
    const send = preparePrompt(store, session, payload);
    // The session is named after it also where it waits.
    if (wasAtWork) broadcastSessionStatus(sessionId);
    send();
  } catch (error) {
    reportHandled(error);
    refuse({ sessionId, message: messageOf(error, FILES_FAILED) });
  }
};

/** What the service has not taken may be the only copy of what the user wrote. */
function returnPrompt(store: SessionStore, sessionId: string, { prompt, queueItemId, resources }: Prompt): void {
  if (queueItemId) emit(store, { type: 'prompt.returned', payload: { sessionId, prompt, queueItemId, resources } });
}

/** Each goes before what the composer holds: the last one first keeps their order. */
export function returnPrompts(store: SessionStore, sessionId: string, prompts: Prompt[]): void {
  for (const prompt of prompts.toReversed()) returnPrompt(store, sessionId, prompt);
  // The service may still get one that has left.
  if (prompts.length > 0) doubtSession(sessionId);
}

interface PromptUnderWay {
  payload: Prompt;
  handle?: RunnerHandle;
  isGivenUp: boolean;
  /** The service has taken or refused it. */
  isAnswered: boolean;
  /** The service has answered, or nobody waits for it any more; only the first word counts. */
  finish: (fact: WorkFact) => void;
  finished: Promise<void>;
}

const ANSWER_MS = 3000;

const underWay = new Map<string, Set<PromptUnderWay>>();
const inOrder = keyedQueue<string>();

/** Does something once the service has answered the prompts that a session has sent so far, and before later ones go. */
export const betweenPrompts = (sessionId: string, work: () => Promise<void>): Promise<void> => inOrder(sessionId, work);

export const promptsAnswered = (sessionId: string): Promise<void> => betweenPrompts(sessionId, async () => undefined);

/**
 * Takes back the prompts that have not left yet. One that has may begin its turn at any moment, and only a turn that
 * the service knows can be stopped: its answer is waited for, but not for long. Gives those without one.
 */
export async function giveUpPrompts(sessionId: string): Promise<Prompt[]> {
  const prompts = [...(underWay.get(sessionId) ?? [])];
  if (prompts.length === 0) return [];
  // Whoever gave one up before gives it back.
  const mine = prompts.filter(({ isGivenUp }) => !isGivenUp);
  for (const prompt of mine) prompt.isGivenUp = true;
  await Promise.race([
    Promise.all(prompts.map(({ finished }) => finished)),
    pause(ANSWER_MS, undefined, { ref: false }),
  ]);
  for (const prompt of prompts) {
    prompt.handle?.cancel();
    prompt.finish({ type: 'given up' });
  }
  return mine.filter(({ isAnswered }) => !isAnswered).map(({ payload }) => payload);
}

/** The application is about to end: what has left should arrive. What gets no answer comes back at the next start. */
export async function letPromptsArrive(): Promise<void> {
  const leaving = [...underWay.values()].flatMap((prompts) => [...prompts]).filter(({ handle }) => handle);
  await Promise.race([
    Promise.all(leaving.map(({ finished }) => finished)),
    pause(ANSWER_MS, undefined, { ref: false }),
  ]);
}

type Prompt = Pick<ClientEventPayloads['session.continue'], 'prompt' | 'queueItemId' | 'resources' | 'actionId'>;

/** The service has given a new session's thread an id of its own: the session goes on under that one. */
function goOnAs(store: SessionStore, session: LiveSession, threadId: string, queueItemId?: string): void {
  const { id, title, cwd, workspaceId, agentSlug, permissionMode, lastPrompt } = session;
  store.createSessionFromServer({ id: threadId, title, cwd, workspaceId, agentSlug, permissionMode });
  store.updateSession(threadId, { lastPrompt });
  report(store, threadId, { type: 'began' });
  broadcastSessionCreated(threadId, queueItemId);
  removeSession(store, id);
  ensureExecutionSubscriptionFallback(store, threadId, { forceFresh: true });
}

/** From here on the session counts as at work; gives the call that sends the prompt when its turn has come. */
function preparePrompt(
  store: SessionStore,
  session: LiveSession,
  payload: Prompt,
  permissionMode?: PermissionMode,
): () => void {
  const { id } = session;
  const { prompt, queueItemId, resources, actionId } = payload;
  const isFirst = !session.claudeSessionId && !isSending(store, id);
  // Behind a running turn the service keeps the prompt waiting and tells when it takes it into the conversation.
  const waits = !isFirst && session.status === 'running';
  const sentAt = store.nextMoment();
  report(store, id, { type: 'sent' });
  let settle: () => void = () => undefined;
  const finished = new Promise<void>((resolve) => {
    settle = resolve;
  });
  const mine: PromptUnderWay = {
    payload,
    isGivenUp: false,
    isAnswered: false,
    finished,
    finish: (fact) => {
      if (!underWay.get(id)?.delete(mine)) return;
      if (underWay.get(id)?.size === 0) underWay.delete(id);
      report(store, id, fact);
      settle();
    },
  };
  const prompts = underWay.get(id) ?? new Set();
  underWay.set(id, prompts.add(mine));

  const refuse = (error: unknown) => {
    mine.isAnswered = true;
    returnPrompt(store, id, payload);
    const message = messageOf(error);
    mine.finish({ type: 'refused', error: message });
    // This prompt failed, not what the session is at work on.
    if (session.status !== 'error') emit(store, { type: 'runner.error', payload: { sessionId: id, message } });
    inBackground(recheckSession(id), `[ipc-handlers] Failed to look up ${id}:`);
  };

  const send = async () => {
    if (mine.isGivenUp || !isCurrentStore(store)) return mine.finish({ type: 'given up' });
    mine.handle = runClaude({
      prompt,
      queueItemId,
      resources,
      session,
      resumeSessionId: session.claudeSessionId,
      permissionMode,
      actionId,
      onRefused: refuse,
      onSessionUpdate: (updates) => void store.updateSession(id, updates),
      onAccepted: (threadId) => {
        mine.isAnswered = true;
        mine.finish({ type: 'taken', sentAt });
        if (!isCurrentStore(store)) return;
        if (threadId !== id && isFirst) return goOnAs(store, session, threadId, queueItemId);
        ensureExecutionSubscriptionFallback(store, threadId, { forceFresh: true });
        if (!waits) broadcastConfirmedUserPromptFallback(id, prompt, queueItemId, resources);
      },
    });
    await finished;
  };
  return () => void inOrder(id, send);
}
