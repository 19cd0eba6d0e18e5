/**
 * Replies that were sent and not answered: the service may have taken them all the same. One that is sent again keeps
 * its id, over a restart too, so that it can be looked for and stands in the conversation once.
 */
import type { A2AMessage } from '../../../shared/a2a-records';
import { keepDraft, keptDraft } from '../../services/drafts';
import { draftTo, messageDraft, setMessageDraft, setReplyTarget } from '../message-drafts';
import { registerUserReset } from '../user-reset';
import { newTemporaryId } from './message-list';

interface UnansweredReply {
  id: string;
  content: string;
  /** All that makes it the same reply. */
  whole: string;
}

const nameOf = (conversationId: string): string => `unanswered-reply:${conversationId}`;
const underWay = new Set<string>();
registerUserReset(() => underWay.clear());

export function beginReply(conversationId: string, reply: { content: string }): { id: string; isAgain: boolean } {
  const whole = JSON.stringify(reply);
  const earlier = keptDraft<UnansweredReply>(nameOf(conversationId));
  const isAgain = earlier?.whole === whole && !underWay.has(earlier.id);
  const id = isAgain ? earlier.id : newTemporaryId();
  underWay.add(id);
  if (!isAgain) keepDraft(nameOf(conversationId), { id, content: reply.content, whole });
  return { id, isAgain };
}

/** Forgets the reply once it is known what has become of it. */
export function endReply(conversationId: string, id: string, isSettled: boolean): void {
  underWay.delete(id);
  const isNewest = keptDraft<UnansweredReply>(nameOf(conversationId))?.id === id;
  if (isSettled && isNewest) keepDraft(nameOf(conversationId), undefined);
}

export const findReply = (messages: A2AMessage[], id: string): A2AMessage | undefined =>
  messages.find(({ metadata }) => metadata?.client_message_id === id);

/** One that has arrived after all is no longer to be sent: its text leaves the composer, if it stands there unchanged. */
export function forgetArrived(conversationId: string, messages: A2AMessage[]): void {
  const reply = keptDraft<UnansweredReply>(nameOf(conversationId));
  if (!reply || underWay.has(reply.id) || !findReply(messages, reply.id)) return;
  endReply(conversationId, reply.id, true);
  const place = draftTo.conversation(conversationId);
  if (messageDraft(place).trim() !== reply.content) return;
  setMessageDraft(place, '');
  setReplyTarget(place, undefined);
}
