/**
 * One function for each server event. They read the open store at once, so events leave in the order of the calls;
 * after a sign-out there is no store, and what needs one is not sent.
 */
import type {
  ExecutionPhaseName,
  LocalAgentEvent,
  PermissionRequest,
  PromptResource,
  SessionMessage,
} from '../../../shared/types';
import { currentSessionStore, noteDelivered } from '../session-runtime';
import { broadcast, broadcastGrowing } from './broadcast';

/** Every stored session, newest update first. `error` tells why those of the service are missing. */
export function broadcastSessionList(error?: string): void {
  const store = currentSessionStore();
  if (store) broadcast({ type: 'session.list', payload: { sessions: store.listSessions(), error } });
}

/** `queueItemId` is that of the start which made the session. */
export function broadcastSessionCreated(sessionId: string, queueItemId?: string): void {
  const session = currentSessionStore()?.getStoredSession(sessionId);
  if (session) broadcast({ type: 'session.created', payload: { session, queueItemId } });
}

/** Tells the page how a session stands, and what it shows beside that. */
export function broadcastSessionStatus(sessionId: string): void {
  const store = currentSessionStore();
  const stored = store?.getStoredSession(sessionId);
  const work = store?.getSession(sessionId)?.work;
  if (!stored || !work) return;
  const { status, title, isDefaultThread, cwd, workspaceId, agentSlug, permissionMode, updatedAt } = stored;
  broadcast({
    type: 'session.status',
    payload: {
      sessionId,
      status,
      reason: status === 'idle' ? work.reason : undefined,
      error: status === 'error' ? work.error : undefined,
      title: title || undefined,
      isDefaultThread: isDefaultThread || undefined,
      cwd,
      workspaceId,
      agentSlug,
      permissionMode,
      updatedAt,
    },
  });
}

/**
 * Sends a message unless the page has it. Further versions of an assistant message always go. A prompt has left the
 * queue with that; in a transcript that is told anew only those are meant that have an id.
 */
export function broadcastStreamMessage(sessionId: string, message: SessionMessage, isReplay = false): void {
  if (!noteMessage(sessionId, message)) return;
  if (message.type === 'assistant' && !('stop_reason' in message.message)) broadcastGrowing(sessionId, message);
  else broadcast({ type: 'stream.message', payload: { sessionId, message } });
  if (message.type !== 'user_prompt') return;
  const { prompt, queue_item_id: queueItemId } = message;
  if (queueItemId || !isReplay) broadcastUserPrompt(sessionId, prompt, queueItemId);
}

const localPromptId = (queueItemId: string) => `local-user-prompt:${queueItemId}`;

/** Notes that the page has, or is about to get, a message; false when it is there already. */
export function noteMessage(sessionId: string, message: SessionMessage): boolean {
  if (message.type === 'assistant' || !message.uuid) return true;
  // The page knows a question by its id, and one that is asked again may say more.
  if (message.type === 'system' && message.subtype === 'interrupt') return true;
  if (message.type === 'user_prompt' && message.queue_item_id) {
    noteDelivered(sessionId, localPromptId(message.queue_item_id));
  }
  return noteDelivered(sessionId, message.uuid);
}

export function broadcastSessionExecutionPhase(
  sessionId: string,
  phase: ExecutionPhaseName | null,
  workspaceCount = 0,
): void {
  broadcast({
    type: 'session.execution-phase',
    payload: { sessionId, phase, workspaceCount: workspaceCount || undefined },
  });
}

export function broadcastSessionUnavailable(sessionId: string, message: string): void {
  broadcast({ type: 'session.unavailable', payload: { sessionId, message } });
}

export function broadcastPermissionRequest(
  sessionId: string,
  toolUseId: string,
  toolName: string,
  input: Record<string, unknown>,
  questions?: unknown[],
  kind = 'interrupt',
  toolCallId?: string,
): void {
  const payload: PermissionRequest = { sessionId, toolUseId, toolName, input, questions, kind, toolCallId };
  broadcast({ type: 'permission.request', payload });
}

export function broadcastPermissionRequestDismissed(sessionId: string, toolUseId: string): void {
  broadcast({ type: 'permission.dismissed', payload: { sessionId, toolUseId } });
}

const nonEmpty = (resources?: PromptResource[]) => (resources?.length ? resources : undefined);

/** A prompt of files alone may come without content. */
export function broadcastUserMessagePending(
  sessionId: string,
  content: string | null | undefined,
  queueItemId?: string,
  resources?: PromptResource[],
): void {
  broadcast({
    type: 'stream.user_message_pending',
    payload: { sessionId, content: content ?? '', queueItemId, resources: nonEmpty(resources) },
  });
}

export function broadcastUserMessagePendingCleared(sessionId: string): void {
  broadcast({ type: 'stream.user_message_pending_cleared', payload: { sessionId } });
}

export function broadcastUserPrompt(sessionId: string, prompt: string, queueItemId?: string): void {
  broadcast({ type: 'stream.user_prompt', payload: { sessionId, prompt, queueItemId } });
}

export function broadcastToolProgress(sessionId: string, toolCallId: string, content: string, eventId: string): void {
  broadcast({ type: 'stream.tool_progress', payload: { sessionId, toolCallId, content, eventId } });
}

export function broadcastA2AConversationUpdated(
  sessionId: string,
  conversationId: string,
  messageId?: string,
  status?: string,
): void {
  broadcast({ type: 'a2a.conversation_updated', payload: { sessionId, conversationId, messageId, status } });
}

const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** `record` is the stream's own; without a local session id there is nothing to show it under. */
export function broadcastLocalAgentEvent(sessionId: string, record: Record<string, unknown>): void {
  const localSessionId = String(record.session_id ?? '').trim();
  if (!localSessionId) return;
  const eventId = text(record.event_id);
  // A stream that is taken up again repeats them. The page would bring back a session that has ended since.
  if (eventId && !noteDelivered(`${sessionId}:${localSessionId}`, eventId)) return;
  const event = (record.event ?? {}) as LocalAgentEvent['event'];
  broadcast({
    type: 'local_agent.event',
    payload: {
      eventId,
      sessionId,
      workspace: text(record.workspace),
      localSessionId,
      acpSessionId: text(record.acp_session_id),
      agent: text(record.agent),
      cwd: text(record.cwd) ?? text(event.cwd),
      event,
    },
  });
}

/** Shows an accepted prompt before the service's own copy arrives, which replaces it by its queue item id. */
export function broadcastConfirmedUserPromptFallback(
  sessionId: string,
  prompt: string,
  queueItemId?: string,
  resources?: PromptResource[],
): void {
  if (!queueItemId || !noteDelivered(sessionId, localPromptId(queueItemId))) return;
  const message: SessionMessage = {
    type: 'user_prompt',
    uuid: localPromptId(queueItemId),
    prompt,
    queue_item_id: queueItemId,
    resources: nonEmpty(resources),
  };
  broadcast({ type: 'stream.message', payload: { sessionId, message } });
  broadcastUserPrompt(sessionId, prompt, queueItemId);
}
