/**
 * Replies that were sent and not answered: the service may have taken them all the same. One that is sent again keeps
 * its id, over a restart too, so that it can be looked for and stands in the conversation once.
 */
import type { A2AMessage } from '../../../shared/a2a-records';
import { keepDraft, keepDraftAtOnce, keptDraft } from '../../services/drafts';
import { changeMessageFiles, draftTo, messageDraft, setMessageDraft, setReplyTarget } from '../message-drafts';
import { registerUserReset } from '../user-reset';
import { fetchNewestMessages, newTemporaryId } from './message-list';
import type { UnsentReply } from './types';

interface ReplyBody {
  content: string;
  attachments: { upload_id: string }[];
}

interface UnansweredReply {
  id: string;
  content: string;
  /** Earlier versions have kept none. */
  attachments?: ReplyBody['attachments'];
  /** All that makes it the same reply. */
  whole: string;
}

const uploadsOf = ({ attachments = [] }: UnansweredReply): string[] => attachments.map(({ upload_id }) => upload_id);

const nameOf = (conversationId: string): string => `unanswered-reply:${conversationId}`;
const underWay = new Set<string>();
registerUserReset(() => underWay.clear());

export function beginReply(
  conversationId: string,
  reply: ReplyBody,
  newId = newTemporaryId(),
): { id: string; isAgain: boolean } {
  const whole = JSON.stringify(reply);
  const earlier = keptDraft<UnansweredReply>(nameOf(conversationId));
  const isAgain = earlier?.whole === whole && !underWay.has(earlier.id);
  const id = isAgain ? earlier.id : newId;
  underWay.add(id);
  const { content, attachments } = reply;
  if (!isAgain) keepDraftAtOnce(nameOf(conversationId), { id, content, attachments, whole });
  return { id, isAgain };
}

/** What was written behind a reply that came back. Nothing where its last word was written on: that is another text. */
function writtenBehind(text: string, { content }: UnansweredReply): string | undefined {
  const rest = text.startsWith(content) ? text.slice(content.length) : '';
  return /^\s/.test(rest) ? rest.trimStart() : undefined;
}

/** Of a reply behind which more was written since it came back into the composer: what is still to be sent. */
export async function withoutArrived(conversationId: string, reply: UnsentReply): Promise<UnsentReply> {
  const earlier = keptDraft<UnansweredReply>(nameOf(conversationId));
  const behind = earlier && !underWay.has(earlier.id) ? writtenBehind(reply.content, earlier) : undefined;
  if (!earlier || behind === undefined) return reply;
  const hasArrived = findReply(await fetchNewestMessages(conversationId), earlier.id);
  endReply(conversationId, earlier.id, true);
  if (!hasArrived) return reply;
  const sent = uploadsOf(earlier);
  return {
    content: behind,
    attachments: reply.attachments.filter((id) => !sent.includes(id)),
  };
}

/** Forgets the reply once it is known what has become of it. */
export function endReply(conversationId: string, id: string, isSettled: boolean): void {
  underWay.delete(id);
  const isNewest = keptDraft<UnansweredReply>(nameOf(conversationId))?.id === id;
  if (isSettled && isNewest) keepDraft(nameOf(conversationId), undefined);
}

export const findReply = (messages: A2AMessage[], id: string): A2AMessage | undefined =>
  messages.find(({ metadata }) => metadata?.client_message_id === id);

/**
 * One that has arrived after all is no longer to be sent: it leaves the composer, and what was written since stays. Then
 * `onForgotten` is called.
 */
export function forgetArrived(
  conversationId: string,
  messages: A2AMessage[],
  onForgotten: () => void,
  isLastLook = false,
): void {
  const reply = keptDraft<UnansweredReply>(nameOf(conversationId));
  if (!reply || underWay.has(reply.id) || !findReply(messages, reply.id)) return;
  const place = draftTo.conversation(conversationId);
  const draft = messageDraft(place);
  const isAlone = draft.trim() === reply.content;
  const behind = isAlone ? '' : writtenBehind(draft, reply);
  if (behind !== undefined) {
    setMessageDraft(place, behind);
    // What was written behind a word to one's own agent would else go to the other side.
    if (isAlone) setReplyTarget(place, undefined);
    const sent = uploadsOf(reply);
    changeMessageFiles(place, (files) => files.filter(({ uploadId = '' }) => !sent.includes(uploadId)));
  } else if (!isLastLook) {
    // It may be just about to come back into the composer.
    setTimeout(() => forgetArrived(conversationId, messages, onForgotten, true));
    return;
  }
  endReply(conversationId, reply.id, true);
  onForgotten();
}
