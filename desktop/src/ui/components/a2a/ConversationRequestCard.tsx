/*
 * Lets the user accept or ignore a conversation request, optionally with instructions for the
 * agent. The instructions live in a draft tied to the conversation and the pending message, and
 * the store carries out the answer. Only after the store reports success is the draft cleared, the
 * field closed and the result announced.
 */
import { type ReactNode, useState } from 'react';
import type { A2AMessage } from '../../../shared/a2a-records';
import { announce } from '../../lib/announce';
import { draftTo, useMessageDraft } from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { RequestAnswer, RequestCard } from './RequestCard';

interface ConversationRequestCardProps {
  conversationId: string;
  requesterLabel: string;
  pendingMessage: A2AMessage | null;
  fallbackPreview: string;
  files: ReactNode;
  address: string | undefined;
}

/** Somebody wants to talk with one of the user's agents. */
export function ConversationRequestCard(props: ConversationRequestCardProps) {
  const { conversationId, requesterLabel, pendingMessage, fallbackPreview, files, address } = props;
  // Serves the button texts only; the guard in `accept` reads the store itself.
  const action = useA2AStore((state) => state.actionInFlight);
  const messageId = pendingMessage?.id ?? null;
  const [instructions, setInstructions] = useMessageDraft(draftTo.request(conversationId, pendingMessage?.id));
  // Read once on mount: a draft left from before opens the field at once, so its text is not
  // hidden from the user.
  const [isOpen, setOpen] = useState(instructions !== '');
  // Clears the instructions in both directions, so hiding the field also discards them and a later
  // accept cannot send text that is out of sight.
  const toggle = (next: boolean) => {
    setOpen(next);
    setInstructions('');
  };

  const accept = async () => {
    // Asks the store at the moment of the call, because the value from the last render may be out
    // of date when the button and the field's submit come close together.
    if (useA2AStore.getState().actionLoading) return;
    // A failed accept returns before `toggle`, which leaves the field open and the instructions
    // intact for another try.
    if (!(await useA2AStore.getState().acceptConversation(conversationId, instructions, messageId))) return;
    toggle(false);
    announce('Accepted.');
  };
  const reject = async () => {
    if (!(await useA2AStore.getState().rejectConversation(conversationId, messageId))) return;
    toggle(false);
    announce('Ignored.');
  };
  const isAccepting = action === 'accept_conversation';
  const isRejecting = action === 'reject_conversation';
  return (
    <RequestCard
      sender={requesterLabel}
      text={pendingMessage?.content || fallbackPreview || 'Wants to start a conversation with this agent.'}
      address={address}
      files={files}
      field={
        isOpen
          ? {
              label: 'Type instructions for how the agent should respond after acceptance...',
              text: instructions,
              onText: setInstructions,
              onSubmit: accept,
            }
          : null
      }
    >
      <RequestAnswer isMain onClick={accept}>
        {isAccepting ? 'Accepting...' : isOpen ? 'Accept with instructions' : 'Accept'}
      </RequestAnswer>
      <RequestAnswer isOpen={isOpen} onClick={() => toggle(!isOpen)}>
        {isOpen ? 'Hide instructions' : 'Add instructions'}
      </RequestAnswer>
      <RequestAnswer onClick={reject}>{isRejecting ? 'Rejecting...' : 'Ignore'}</RequestAnswer>
    </RequestCard>
  );
}
