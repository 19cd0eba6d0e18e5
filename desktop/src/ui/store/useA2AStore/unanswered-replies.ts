/**
 * Replies that were sent and not answered: the service may have taken them all the same. One that is sent again keeps
 * its id, so that it can be looked for, and stands in the conversation once.
 */
import type { A2AMessage } from '../../../shared/a2a-records';
import { newTemporaryId } from './message-list';

interface UnansweredReply {
  id: string;
  /** All that makes it the same reply. */
  message: string;
}

const replies = new Map<string, UnansweredReply>();

export function beginReply(conversationId: string, content: object): { id: string; isAgain: boolean } {
  const message = JSON.stringify(content);
  const earlier = replies.get(conversationId);
  return earlier?.message === message ? { id: earlier.id, isAgain: true } : { id: newTemporaryId(), isAgain: false };
}

export function keepUnanswered(conversationId: string, id: string, content: object): void {
  replies.set(conversationId, { id, message: JSON.stringify(content) });
}

export const findReply = (messages: A2AMessage[], id: string): A2AMessage | undefined =>
  messages.find(({ metadata }) => metadata?.client_message_id === id);

export const forgetUnanswered = (conversationId: string): boolean => replies.delete(conversationId);

/** One that has arrived after all is no longer to be sent. */
export function forgetArrived(conversationId: string, messages: A2AMessage[]): void {
  const reply = replies.get(conversationId);
  if (reply && findReply(messages, reply.id)) replies.delete(conversationId);
}

export const forgetAllUnanswered = (): void => replies.clear();
