/**
 * Replies on their way. They leave the composer at once and reach the service in the order in which they were written;
 * what can't be sent comes back into the composer, after a restart too.
 */
import { keyedQueue } from '../../../shared/async';
import { keepDraft, keptDrafts, onDraftsRead } from '../../services/drafts';
import { draftTo, messageDraft, setMessageDraft } from '../../store/message-drafts';
import { type ReplyOptions, useA2AStore } from '../../store/useA2AStore';
import { userScope } from '../../store/user-scope';

interface OutgoingReply {
  text: string;
  isGivenBack: boolean;
}

const KIND = 'outgoing-replies';
const lines = new Map<string, OutgoingReply[]>();
const inOrder = keyedQueue<string>();
const user = userScope(() => lines.clear());

const keep = (conversationId: string, line: OutgoingReply[]) =>
  keepDraft(`${KIND}:${conversationId}`, line.length ? line.map(({ text }) => text) : undefined);

/** In front of what has been written since. */
function giveBack(conversationId: string, texts: string[]): void {
  const place = draftTo.conversation(conversationId);
  setMessageDraft(place, [...texts, messageDraft(place)].filter(Boolean).join('\n'));
}

/** True once the service has it. Else its text stands in the composer again. */
export function sendReply(conversationId: string, text: string, options: ReplyOptions): Promise<boolean> {
  const isSame = user.same();
  const line = lines.get(conversationId) ?? [];
  const reply: OutgoingReply = { text, isGivenBack: false };
  lines.set(conversationId, line);
  line.push(reply);
  keep(conversationId, line);
  setMessageDraft(draftTo.conversation(conversationId), '');
  return inOrder(conversationId, async () => {
    if (reply.isGivenBack || !isSame()) return false;
    const isSent = await useA2AStore.getState().replyToConversation(conversationId, text, false, options);
    if (!isSame()) return isSent;
    const settled = line.splice(0, isSent ? 1 : line.length);
    keep(conversationId, line);
    if (!isSent) {
      // Those behind it would stand in the wrong order.
      for (const one of settled) one.isGivenBack = true;
      giveBack(
        conversationId,
        settled.map((one) => one.text),
      );
    }
    return isSent;
  });
}

onDraftsRead(() => {
  for (const [conversationId, texts] of keptDrafts<string[]>(KIND)) {
    keepDraft(`${KIND}:${conversationId}`, undefined);
    giveBack(conversationId, texts);
  }
});
