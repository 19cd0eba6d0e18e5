/** The requests that begin, end and answer a turn. */
import { reportHandled } from '../../../shared/report-handled';
import { RequestFailedError } from './repeated-reads';
import { authorize, type BackendRequestOptions, backendCall, backendJson, backendRequest } from './request';
import type { ChatAnswer, ChatRequestBody, InterruptFeedback } from './types';

/** Body of a message, its members without a value left out. */
const messageBody = ({ messages, resources, queue_item_id, ...body }: ChatRequestBody): object => ({
  thread_id: body.thread_id,
  content: messages[0]?.content ?? '',
  resources: resources ?? [],
  queue_item_id,
  client_session_id: body.client_session_id,
  workspace_id: body.workspace_id,
  workspace_path: body.workspace_path,
  machine_id: body.machine_id,
  machine_name: body.machine_name,
  home_path: body.home_path,
  agent_slug: body.agent_slug,
  permission_mode: body.permission_mode,
});

/** On a connection that has died without a sign no answer ever comes, and the prompts behind this one wait for it. */
const ACCEPT_MS = 60_000;

/**
 * Hands a prompt to the service; done when the service has taken it. A prompt with a queue item id is sent once
 * more, at once, when no answer came or the service failed: it knows the id again.
 */
export async function sendChatMessage(
  body: ChatRequestBody,
  signal: AbortSignal,
  actionId?: string,
): Promise<ChatAnswer> {
  const request: BackendRequestOptions = {
    method: 'POST',
    body: messageBody(body),
    ui: true,
    headers: actionId ? { 'X-Action-Id': actionId } : undefined,
    authorization: await authorize(),
    signal,
    timeoutMs: ACCEPT_MS,
  };
  let attempts = body.queue_item_id ? 2 : 1;
  for (;;) {
    attempts -= 1;
    try {
      return (await (await backendRequest('/api/chat/message', request)).json()) as ChatAnswer;
    } catch (error) {
      const isRefused = error instanceof RequestFailedError && error.isOwn && error.status < 500;
      if (isRefused || signal.aborted || attempts === 0) throw error;
      reportHandled(error);
    }
  }
}

export const stopChatStream = (threadId: string): Promise<void> =>
  backendCall('/api/chat/stop', {
    method: 'POST',
    body: { thread_id: threadId },
    fallback: 'Failed to stop session',
  });

/** Answers a question or permission request of a thread; its execution then goes on. */
export const sendInterruptFeedback = (
  threadId: string,
  feedback: InterruptFeedback,
  interruptId: string,
): Promise<ChatAnswer> =>
  backendJson('/api/chat/respond', {
    method: 'POST',
    body: { thread_id: threadId, feedback, interrupt_id: interruptId },
    ui: true,
    threadId,
  });
