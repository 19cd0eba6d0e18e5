import { ArrowUp, Paperclip } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import type { A2AMessage } from '../../../shared/a2a-records';
import { isSubmitEnterKey } from '../../lib/keys';
import { draftTo, useMessageDraft } from '../../store/message-drafts';
import { composerFrame, sendButton } from '../PromptInput/composer-look';
import { PromptField } from '../PromptInput/PromptField';
import { pastedFiles } from '../PromptInput/pasted-files';
import { useFileDrop } from '../PromptInput/useFileDrop';
import { useWritingFocus } from '../PromptInput/useWritingFocus';
import { AttachmentChips } from '../shared/AttachmentChips';
import { Button } from '../shared/Button';
import { HoverTooltip } from '../shared/HoverTooltip';
import { mergeClassNames } from '../shared/mergeClassNames';
import { AgentSwitch } from './AgentSwitch';
import { getComposerPlaceholder } from './composer-placeholder';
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
  const { attachments, addFiles, removeAttachment, uploadIds, isReady } = useA2AAttachments();
  const [isSendingFiles, setSendingFiles] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const picker = useRef<HTMLInputElement>(null);
  const { isDraggedOver, dropHandlers } = useFileDrop(true, addFiles);
  const focusField = () => field.current?.focus();
  useWritingFocus(field, replyTarget?.id ?? id);
  const content = text.trim();
  const canSend = content !== '' && isReady && !isSendingFiles;

  const send = async () => {
    if (!canSend) return;
    const files = attachments.map((file) => file.id);
    setSendingFiles(files.length > 0);
    onReplyTarget(undefined);
    const isSent = await sendReply(id, content, { attachments: uploadIds, replyToMessageId: replyTarget?.id });
    if (isSent) files.forEach(removeAttachment);
    else onReplyTarget(replyTarget);
    setSendingFiles(false);
  };

  const onEnter = (event: KeyboardEvent) => {
    if (!isSubmitEnterKey(event)) return;
    event.preventDefault();
    if (!event.repeat) void send();
  };

  return (
    <div className="mx-auto w-full max-w-[50rem] shrink-0 px-4 pb-4">
      <fieldset
        aria-label="Reply"
        {...dropHandlers}
        className={mergeClassNames(composerFrame, isDraggedOver && 'border-accent bg-accent/5')}
      >
        {replyTarget && (
          <ReplyTargetBar
            target={replyTarget}
            view={view}
            onClear={() => {
              onReplyTarget(undefined);
              focusField();
            }}
          />
        )}
        <AttachmentChips attachments={attachments} onRemove={removeAttachment} />
        <PromptField
          ref={field}
          text={text}
          onText={setText}
          aria-label="Reply message"
          placeholder={getComposerPlaceholder(view)}
          rows={1}
          onKeyDown={onEnter}
          onPaste={(event) => {
            const files = pastedFiles(event.clipboardData);
            if (files.length === 0) return;
            event.preventDefault();
            void addFiles(files);
          }}
          className="mt-2.5 mb-1 max-h-[78px] min-h-[26px] px-3.5 leading-[26px] placeholder:text-ink-500"
        />
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          onChange={({ target }) => {
            void addFiles(target.files);
            target.value = '';
            focusField();
          }}
        />
        <div className="flex items-center gap-1.5 p-2 pt-0.5">
          <HoverTooltip label="Add attachment" align="left">
            <Button
              variant="ghost-tint"
              size="icon"
              aria-label="Add attachment"
              onClick={() => picker.current?.click()}
            >
              <Paperclip size={15} aria-hidden="true" />
            </Button>
          </HoverTooltip>
          {view.hasAgentSwitch && <AgentSwitch conversationId={id} />}
          <span className="flex-1" />
          <HoverTooltip label={'Send (Enter)\nNew line (Shift+Enter)'}>
            <Button
              variant="brand"
              size="icon"
              aria-label="Send reply"
              className={sendButton}
              disabled={!canSend}
              onClick={() => {
                void send();
                focusField();
              }}
            >
              <ArrowUp size={16} aria-hidden="true" />
            </Button>
          </HoverTooltip>
        </div>
      </fieldset>
    </div>
  );
}
