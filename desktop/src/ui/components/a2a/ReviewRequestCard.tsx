/*
 * Puts a stranger's first message before the user and carries out what they decide. Accepting,
 * claiming and ignoring run through one function, which hands the decision to the store and clears
 * up once the store reports success. The reply lives in the draft store under the conversation and
 * the pending message, while this component holds just whether the field is unfolded. Enter in the
 * field takes the same path as the Accept button.
 */
import { type ReactNode, useState } from 'react';
import type { A2AMessage } from '../../../shared/a2a-records';
import { announce } from '../../lib/announce';
import { draftTo, useMessageDraft } from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { RequestAnswer, RequestCard } from './RequestCard';

interface ReviewRequestCardProps {
  conversationId: string;
  senderLabel: string;
  pendingMessage: A2AMessage | null;
  fallbackPreview: string;
  files: ReactNode;
  address: string | undefined;
}

/** Somebody has written over a messaging service, and the user's agent doesn't know them. */
export function ReviewRequestCard(props: ReviewRequestCardProps) {
  const { conversationId, senderLabel, pendingMessage, fallbackPreview, files, address } = props;
  const action = useA2AStore((state) => state.actionInFlight);
  const [reply, setReply] = useMessageDraft(draftTo.request(conversationId, pendingMessage?.id));
  // The draft is looked at for the first render alone: one left from earlier unfolds the field at
  // once, and later typing or clearing doesn't move it.
  const [isOpen, setOpen] = useState(reply !== '');

  const resolve = async (decision: 'accept' | 'thats_me' | 'ignore') => {
    // Read from the store at the moment of the call, not from the last render. Enter in the field
    // gets here without passing a disabled button, so this check is what stops a second decision
    // while one is under way.
    const { actionLoading, resolveConversation } = useA2AStore.getState();
    if (actionLoading) return;
    // What is folded away is not sent unseen.
    const text = decision === 'accept' && isOpen ? reply : null;
    // A failed decision leaves the draft and the open field as they were, so nothing typed is
    // lost. With the field open but empty the text is '' and not null.
    if (!(await resolveConversation(conversationId, decision, text, pendingMessage?.id))) return;
    setReply('');
    setOpen(false);
    announce({ accept: 'Accepted.', thats_me: 'Marked as you.', ignore: 'Ignored.' }[decision]);
  };
  return (
    <RequestCard
      sender={senderLabel}
      text={pendingMessage?.content || fallbackPreview}
      address={address}
      files={files}
      field={
        isOpen
          ? {
              label:
                'Type your message to reply directly to the sender. It will be sent as-is, without LLM processing...',
              text: reply,
              onText: setReply,
              // The field exists only while it is unfolded, so Enter takes the typed text along
              // with the acceptance.
              onSubmit: () => resolve('accept'),
            }
          : null
      }
    >
      <RequestAnswer isMain onClick={() => resolve('accept')}>
        {action === 'resolve_accept' ? 'Accepting...' : 'Accept'}
      </RequestAnswer>
      <RequestAnswer onClick={() => resolve('thats_me')}>
        {action === 'resolve_thats_me' ? 'Claiming...' : 'This is me'}
      </RequestAnswer>
      <RequestAnswer isOpen={isOpen} onClick={() => setOpen(!isOpen)}>
        {isOpen ? 'Hide reply' : 'Reply directly'}
      </RequestAnswer>
      <RequestAnswer onClick={() => resolve('ignore')}>
        {action === 'resolve_ignore' ? 'Ignoring...' : 'Ignore'}
      </RequestAnswer>
    </RequestCard>
  );
}
