/*
 * Wires one conversation's draft to the shared message field: the conversation id becomes a draft
 * place, and the text, the message being replied to and the attached files are all read through
 * that place. Sending passes the trimmed text to `sendReply` and announces success only when that
 * resolves to a truthy result.
 */
import { useRef } from 'react';
import { announce } from '../../lib/announce';
import { draftTo, setReplyTarget, useMessageDraft, useReplyTarget } from '../../store/message-drafts';
import { useWritingFocus } from '../PromptInput/useWritingFocus';
import { AgentSwitch } from './AgentSwitch';
import { getComposerPlaceholder } from './composer-placeholder';
import { MessageComposer } from './MessageComposer';
import { sendReply } from './outgoing-replies';
import { ReplyTargetBar } from './ReplyTargetBar';
import { useA2AAttachments } from './useA2AAttachments';
import type { ConversationView } from './useConversationView';

/** Where replies are written. Each conversation has its own, with its own draft. */
export function A2AReplyComposer({ view }: { view: ConversationView }) {
  const { id } = view.conversation;
  const place = draftTo.conversation(id);
  const [text, setText] = useMessageDraft(place);
  const replyTarget = useReplyTarget(place);
  const files = useA2AAttachments(place);
  const field = useRef<HTMLTextAreaElement>(null);
  // The key is the reply target's id while there is one and the conversation's id otherwise, so
  // picking or clearing a target changes it as much as switching conversations does.
  useWritingFocus(field, replyTarget?.id ?? id);
  // Whitespace alone trims to '' and blocks sending, even with files attached.
  const content = text.trim();
  const send = async () => {
    if (await sendReply(id, content)) announce('Sent.');
  };

  return (
    <div className="mx-auto w-full max-w-[50rem] shrink-0 px-4 pb-4">
      <MessageComposer
        label="Reply"
        fieldLabel="Reply message"
        sendLabel="Send reply"
        placeholder={getComposerPlaceholder(view)}
        field={field}
        text={text}
        onText={setText}
        files={files}
        canSend={content !== '' && files.isReady}
        onSend={() => void send()}
        heading={
          replyTarget && (
            <ReplyTargetBar
              target={replyTarget}
              view={view}
              onClear={() => {
                // Clearing the target removes the bar along with the button just pressed, so focus
                // is put back in the field by hand.
                setReplyTarget(place, undefined);
                field.current?.focus();
              }}
            />
          )
        }
        controls={view.hasAgentSwitch && <AgentSwitch conversationId={id} />}
      />
    </div>
  );
}
