/**
 * Replies on their way. They leave the composer at once and reach the service in the order in which they were written;
 * what can't be sent comes back into the composer, after a restart too.
 */
import type { A2AMessage } from '../../../shared/a2a-records';
import { keyedQueue } from '../../../shared/async';
import { keepDraft, keptDrafts, onDraftsRead } from '../../services/drafts';
import {
  changeMessageFiles,
  draftTo,
  type MessageFile,
  messageDraft,
  messageFiles,
  replyTarget,
  setMessageDraft,
  setReplyTarget,
} from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { userScope } from '../../store/user-scope';

interface WrittenReply {
  text: string;
  /** The message that it answers. */
  target?: A2AMessage;
  files?: MessageFile[];
}

interface OutgoingReply extends WrittenReply {
  /** The id under which it stands in the conversation meanwhile. */
  shownAs: string;
  isGivenBack: boolean;
}

const KIND = 'outgoing-replies';
const lines = new Map<string, OutgoingReply[]>();
const inOrder = keyedQueue<string>();
const user = userScope(() => lines.clear());

const keep = (conversationId: string, line: OutgoingReply[]) =>
  keepDraft(
    `${KIND}:${conversationId}`,
    line.length ? line.map(({ text, target, files }): WrittenReply => ({ text, target, files })) : undefined,
  );

/** In front of what has been written since. Where one was for the user's own agent alone, the other side gets none. */
function giveBack(conversationId: string, replies: WrittenReply[]): void {
  const place = draftTo.conversation(conversationId);
  setMessageDraft(place, [...replies.map(({ text }) => text), messageDraft(place)].filter(Boolean).join('\n'));
  changeMessageFiles(place, (held) => [...replies.flatMap(({ files = [] }) => files), ...held]);
  setReplyTarget(place, replies.find(({ target }) => target)?.target ?? replyTarget(place));
}

async function send(conversationId: string, reply: OutgoingReply): Promise<boolean> {
  const isSame = user.same();
  const { withoutArrived, replyToConversation } = useA2AStore.getState();
  const { shownAs } = reply;
  const uploads = reply.files?.flatMap(({ uploadId }) => uploadId ?? []) ?? [];
  const left = await withoutArrived(conversationId, { content: reply.text, attachments: uploads });
  if (!left || !isSame()) return false;
  const { content, attachments } = left;
  reply.text = content;
  reply.files = reply.files?.filter(({ uploadId = '' }) => attachments.includes(uploadId));
  return replyToConversation(conversationId, content, false, {
    attachments,
    replyToMessageId: reply.target?.id,
    shownAs,
  });
}

/** Sends it with the files of the composer and the message that it answers. True once the service has it, else it stands there again. */
export function sendReply(conversationId: string, text: string): Promise<boolean> {
  const isSame = user.same();
  const place = draftTo.conversation(conversationId);
  const line = lines.get(conversationId) ?? [];
  const files = messageFiles(place);
  const target = replyTarget(place);
  const shownAs = useA2AStore.getState().showReply(conversationId, text, target?.id);
  const reply: OutgoingReply = { text, target, files, shownAs, isGivenBack: false };
  lines.set(conversationId, line);
  line.push(reply);
  keep(conversationId, line);
  setMessageDraft(place, '');
  setReplyTarget(place, undefined);
  changeMessageFiles(place, () => []);
  return inOrder(conversationId, async () => {
    if (reply.isGivenBack || !isSame()) return false;
    const isSent = await send(conversationId, reply);
    if (!isSame()) return isSent;
    const settled = line.splice(0, isSent ? 1 : line.length);
    keep(conversationId, line);
    if (!isSent) {
      // Those behind it would stand in the wrong order.
      for (const one of settled) one.isGivenBack = true;
      const shown = settled.map((one) => one.shownAs);
      useA2AStore.getState().hideReplies(conversationId, shown);
      giveBack(conversationId, settled);
    }
    return isSent;
  });
}

onDraftsRead(() => {
  for (const [conversationId, replies] of keptDrafts<(WrittenReply | string)[]>(KIND)) {
    keepDraft(`${KIND}:${conversationId}`, undefined);
    // Earlier versions have kept their texts alone.
    const written = replies.map((reply) => (typeof reply === 'string' ? { text: reply } : reply));
    giveBack(conversationId, written);
  }
});
