import { useRef, useState } from 'react';
import type { A2AMessage } from '../../../shared/a2a-records';
import { draftTo, useMessageDraft } from '../../store/message-drafts';
import { useWritingFocus } from '../PromptInput/useWritingFocus';
import { AgentSwitch } from './AgentSwitch';
import { getComposerPlaceholder } from './composer-placeholder';
import { MessageComposer } from './MessageComposer';
import { sendReply } from './outgoing-replies';
import { ReplyTargetBar } from './ReplyTargetBar';
import { useA2AAttachments } from './useA2AAttachments';
import type { ConversationView } from './useConversationView';

interface A2AReplyComposerProps {
  view: ConversationView;
  /** The message that is answered, where the user has chosen one. */
  replyTarget: A2AMessage | undefined;
  onReplyTarget: (message: A2AMessage | undefined) => void;
}

/** Where replies are written. Each conversation has its own, with its own draft. */
export function A2AReplyComposer({ view, replyTarget, onReplyTarget }: A2AReplyComposerProps) {
  const { id } = view.conversation;
  const [text, setText] = useMessageDraft(draftTo.conversation(id));
  const files = useA2AAttachments();
  const [isSendingFiles, setSendingFiles] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  useWritingFocus(field, replyTarget?.id ?? id);
  const content = text.trim();

  const send = async () => {
    const sent = files.attachments.map((file) => file.id);
    setSendingFiles(sent.length > 0);
    onReplyTarget(undefined);
    const options = { attachments: files.uploadIds, replyToMessageId: replyTarget?.id };
    const isSent = await sendReply(id, content, options);
    if (isSent) sent.forEach(files.removeAttachment);
    else onReplyTarget(replyTarget);
    setSendingFiles(false);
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
        canSend={content !== '' && files.isReady && !isSendingFiles}
        onSend={() => void send()}
        heading={
          replyTarget && (
            <ReplyTargetBar
              target={replyTarget}
              view={view}
              onClear={() => {
                onReplyTarget(undefined);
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
