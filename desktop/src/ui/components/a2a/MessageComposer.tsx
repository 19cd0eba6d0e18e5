/*
 * Lays out the box in which a message is written: heading, attachment chips, text field, notices
 * and a row of buttons. It keeps neither the text nor the files; both come from the parent through
 * props, and changes go back through onText and the files object. Files arrive by drop, paste or
 * the hidden file input, and all three ways end in files.addFiles. Sending goes through onSend,
 * from the Enter key or the button, and both depend on canSend.
 */
import { ArrowUp, Paperclip } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type RefObject, useRef } from 'react';
import { isSubmitEnterKey } from '../../lib/keys';
import { composerFrame, sendButton } from '../PromptInput/composer-look';
import { PromptField } from '../PromptInput/PromptField';
import { pastedFiles } from '../PromptInput/pasted-files';
import { useFileDrop } from '../PromptInput/useFileDrop';
import { AttachmentChips } from '../shared/AttachmentChips';
import { Button } from '../shared/Button';
import { HoverTooltip } from '../shared/HoverTooltip';
import { mergeClassNames } from '../shared/mergeClassNames';
import type { A2AAttachments } from './useA2AAttachments';

interface MessageComposerProps {
  /** Accessible names of the whole, of its field and of its button. */
  label: string;
  fieldLabel: string;
  sendLabel: string;
  /**
   * Owned by the parent, which can therefore focus the field too. It may be null before the field
   * is mounted, so focusField checks for that.
   */
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  onText: (text: string) => void;
  files: A2AAttachments;
  placeholder: string;
  /**
   * Decided by the parent alone. A failed attachment brings up a hint here, but by itself it
   * doesn't disable the button.
   */
  canSend: boolean;
  onSend: () => void;
  /** Lines that it has at once. */
  rows?: number;
  /** Above the field. */
  heading?: ReactNode;
  /** Between the field and its buttons. */
  notices?: ReactNode;
  /** Beside the buttons. */
  controls?: ReactNode;
  /** Stands in the button in place of its arrow. */
  sendText?: string;
}

/** Where a message to somebody is written, with its files. */
export function MessageComposer(props: MessageComposerProps) {
  const { field, text, files, rows = 1, canSend, onSend, sendText } = props;
  // The file input is hidden; the paperclip button clicks it through this ref to bring up the
  // system's file dialog.
  const picker = useRef<HTMLInputElement>(null);
  const { isDraggedOver, dropHandlers } = useFileDrop(true, files.addFiles);
  const focusField = () => field.current?.focus();

  const onEnter = (event: KeyboardEvent) => {
    if (!isSubmitEnterKey(event)) return;
    // Runs even when nothing can be sent, so that a plain Enter doesn't put a line break into the
    // text.
    event.preventDefault();
    // A key that is held down fires again and again. Only its first event may send, or one long
    // press could send more than once.
    if (!event.repeat && canSend) onSend();
  };

  return (
    <fieldset
      aria-label={props.label}
      {...dropHandlers}
      className={mergeClassNames(composerFrame, isDraggedOver && 'border-accent bg-accent/5')}
    >
      {props.heading}
      <AttachmentChips attachments={files.attachments} onRemove={files.removeAttachment} />
      {files.attachments.some(({ status }) => status === 'error') && (
        <p role="status" className="px-3.5 pt-2 text-sm text-ink-500">
          Remove failed attachments before sending.
        </p>
      )}
      <PromptField
        ref={field}
        text={text}
        onText={props.onText}
        aria-label={props.fieldLabel}
        placeholder={files.attachments.length > 0 ? 'Add a few words to send with your files' : props.placeholder}
        rows={rows}
        onKeyDown={onEnter}
        onPaste={(event) => {
          const pasted = pastedFiles(event.clipboardData);
          // A paste without files is left to the browser, so ordinary text goes into the field as
          // usual. Only with files is the default stopped and the paste turned into attachments.
          if (pasted.length === 0) return;
          event.preventDefault();
          void files.addFiles(pasted);
        }}
        className={mergeClassNames(
          'mt-2.5 mb-1 px-3.5 leading-[26px] placeholder:text-ink-500',
          rows === 1 ? 'max-h-[78px] min-h-[26px]' : 'max-h-[40vh] min-h-[78px]',
        )}
      />
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          void files.addFiles(target.files);
          // Without this, choosing the same file again, for example after its chip was removed,
          // would fire no change event. It comes after addFiles has been given the list, since it
          // empties the input's selection.
          target.value = '';
          focusField();
        }}
      />
      {props.notices}
      <div className="flex items-center gap-1.5 p-2 pt-0.5">
        <HoverTooltip label="Add attachment" align="left">
          <Button variant="ghost-tint" size="icon" aria-label="Add attachment" onClick={() => picker.current?.click()}>
            <Paperclip size={15} aria-hidden="true" />
          </Button>
        </HoverTooltip>
        {props.controls}
        <span className="flex-1" />
        <HoverTooltip label={'Send (Enter)\nNew line (Shift+Enter)'}>
          <Button
            variant="brand"
            size={sendText ? 'sm' : 'icon'}
            aria-label={props.sendLabel}
            className={sendButton}
            disabled={!canSend}
            onClick={() => {
              onSend();
              // The click moved the focus to the button; this gives it back, so the next message
              // can be typed at once.
              focusField();
            }}
          >
            {sendText ?? <ArrowUp size={16} aria-hidden="true" />}
          </Button>
        </HoverTooltip>
      </div>
    </fieldset>
  );
}
