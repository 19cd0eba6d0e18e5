/**
 * Prompts that wait behind a running turn stand above the composer, where they can be taken back. They join the
 * transcript when the agent takes them up, so each is shown in one place.
 */
import type { SessionMessage } from '../../../shared/types';
import { isLocalPromptPlaceholder, type QueuedPrompt, type SessionState } from '../../store/useAppStore';

const NONE: QueuedPrompt[] = [];

export function waitingPrompts(session: Pick<SessionState, 'queuedPrompts' | 'messages'> | undefined): QueuedPrompt[] {
  if (!session?.queuedPrompts.length) return NONE;
  const queued = session.queuedPrompts.filter(({ confirmed, sentBehindTurn }) => confirmed || sentBehindTurn);
  if (queued.length === 0) return NONE;
  const takenUp = new Set(
    session.messages.flatMap((message) =>
      message.type === 'user_prompt' && !isLocalPromptPlaceholder(message.uuid) ? (message.queue_item_id ?? []) : [],
    ),
  );
  return queued.filter(({ id }) => !takenUp.has(id));
}

/** The messages without those that stand above the composer; the very same list where none does. */
export function withoutWaitingPrompts(messages: SessionMessage[], waiting: QueuedPrompt[]): SessionMessage[] {
  if (waiting.length === 0) return messages;
  const ids = new Set(waiting.map(({ id }) => id));
  return messages.filter((message) => message.type !== 'user_prompt' || !ids.has(message.queue_item_id ?? ''));
}
