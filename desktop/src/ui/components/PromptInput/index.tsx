/*
 * Puts together the composer: queued prompts, attachment chips, the text field and the row of
 * controls below it. Text and running state come from `usePromptActions`, files from
 * `usePromptAttachments` and the mode from `usePermissionMode`; the component wires them to keys,
 * paste, drop and buttons. Enter and the send button both go through `send`, which takes the
 * uploaded files first and removes their chips only once the prompt has been accepted. Enter can
 * also stop a running session when there is nothing to send. Handlers that may cost the field its
 * focus give it back.
 */
import { ArrowUp, Paperclip, Square } from 'lucide-react';
import { type KeyboardEvent, useCallback, useRef } from 'react';
import type { ClientEvent } from '../../../shared/types';
import { isSubmitEnterKey } from '../../lib/keys';
import { useAppStore } from '../../store/useAppStore';
import { AttachmentChips } from '../shared/AttachmentChips';
import { Button } from '../shared/Button';
import { HoverTooltip } from '../shared/HoverTooltip';
import { MessageBox } from '../shared/MessageBox';
import { mergeClassNames } from '../shared/mergeClassNames';
import { usePromptActions } from '../usePromptActions';
import { WorkspacePickerPopover } from '../WorkspacePickerPopover';
import { composerFrame, sendButton } from './composer-look';
import { PermissionModeMenu } from './PermissionModeMenu';
import { PromptField } from './PromptField';
import { pastedFiles } from './pasted-files';
import { getPermissionModeOption } from './permission-modes';
import { QueuedPrompts } from './QueuedPrompts';
import { useFileDrop } from './useFileDrop';
import { usePermissionMode } from './usePermissionMode';
import { NO_THREAD_TEXT, usePromptAttachments } from './usePromptAttachments';
import { useWritingFocus } from './useWritingFocus';

export interface PromptInputProps {
  sendEvent: (event: ClientEvent) => void;
}

/**
 * With nothing left to send, an Enter 300 ms after the one that sent does nothing, while one after
 * 600 ms stops the running session. At exactly 500 ms it still does nothing.
 */
const DOUBLE_PRESS_MS = 500;

/** The composer under the transcript of an open session. */
export function PromptInput({ sendEvent }: PromptInputProps) {
  const activeSessionId = useAppStore((state) => state.activeSessionId);
  const { prompt, setPrompt, isRunning, handleSend, handleStop } = usePromptActions(sendEvent);
  const { attachments, add, remove, takeUploaded } = usePromptAttachments(activeSessionId);
  const { mode, isPending, choose, chooseNext } = usePermissionMode(sendEvent);
  // Without an open session `canTake` is false, so the composer doesn't light up as a place to
  // drop files.
  const { isDraggedOver, dropHandlers } = useFileDrop(activeSessionId !== null, add);
  const field = useRef<HTMLTextAreaElement>(null);
  const picker = useRef<HTMLInputElement>(null);
  // When Enter last sent something, on the clock of `event.timeStamp`. Minus infinity makes the
  // first gap infinite, so Enter can stop a session that was running before anything was sent from
  // here. The send button doesn't set it.
  const sentAt = useRef(Number.NEGATIVE_INFINITY);
  const focusField = useCallback(() => field.current?.focus(), []);
  // Blank text doesn't count, but an uploaded file without any text does. Two spaces and one
  // failed file give false, so the button is disabled, though Enter still leads to `send` and its
  // hint.
  const canSend = prompt.trim() !== '' || attachments.some(({ status }) => status === 'uploaded');

  const regainFocus = useWritingFocus(field, activeSessionId);

  const send = async () => {
    // Null means that a file is uploading or has failed and the hint is already showing, so
    // nothing is sent. Without attachments the result holds two empty lists, which is still
    // truthy, and text alone goes through.
    const files = takeUploaded();
    // Chips stay when `handleSend` doesn't report success. The ids were taken before the wait, so
    // files added meanwhile keep their chips, and `remove` still works on the thread where sending
    // began.
    if (files && (await handleSend(files.resources))) remove(files.ids);
  };

  const onEnter = (event: KeyboardEvent) => {
    if (!isSubmitEnterKey(event)) return;
    // Comes before the check for repeats, since a held Enter would otherwise put line breaks into
    // the field.
    event.preventDefault();
    // A key held down too long, or pressed twice, must not stop what it has just begun.
    if (event.repeat) return;
    // A file that is still on its way is something to send: its sentence says what to wait for.
    if (canSend || attachments.length > 0) {
      sentAt.current = event.timeStamp;
      void send();
    } else if (isRunning && event.timeStamp - sentAt.current > DOUBLE_PRESS_MS) handleStop();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // `code` stands for the physical key. With Alt held, `key` may be another character, such as µ
    // on a Mac, and preventing the default keeps that character out of the field.
    if (event.code !== 'KeyM' || !event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    chooseNext();
  };

  const removeChip = useCallback(
    (id: string) => {
      // The chip disappears along with any focus inside it, so the field takes over.
      remove([id]);
      focusField();
    },
    [remove, focusField],
  );

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a key of the whole composer, each control has its own way.
    <div className="mx-auto w-full max-w-[50rem] px-4 pb-4" onKeyDown={onKeyDown}>
      <QueuedPrompts onFocusLost={regainFocus} />
      <fieldset
        aria-label="Message"
        {...dropHandlers}
        className={mergeClassNames(
          composerFrame,
          isDraggedOver && 'border-accent bg-accent/5 focus-within:border-accent',
        )}
      >
        {isDraggedOver && (
          <p role="status" className="px-3 pt-2.5 text-sm font-medium text-accent">
            Drop files to attach them to this thread
          </p>
        )}
        <AttachmentChips attachments={attachments} onRemove={removeChip} />
        <PromptField
          ref={field}
          text={prompt}
          onText={setPrompt}
          aria-label="Message to the agent"
          rows={1}
          onKeyDown={onEnter}
          onPaste={(event) => {
            const files = pastedFiles(event.clipboardData);
            // With no files the browser pastes the text as usual. With files its own paste is
            // prevented, and only the files are taken.
            if (files.length === 0) return;
            event.preventDefault();
            void add(files);
          }}
          className="mt-2.5 mb-1 max-h-[78px] min-h-[26px] px-3.5 leading-[26px]"
        />
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          onChange={(event) => {
            void add([...(event.target.files ?? [])]);
            // A browser fires no change event when the same file is picked twice in a row, unless
            // the value is cleared. Clearing also empties `files`, which is why they are copied
            // into an array first.
            event.target.value = '';
            focusField();
          }}
        />
        <div className="flex items-center gap-0.5 p-2 pt-0.5">
          <HoverTooltip label="Add attachment" align="left">
            <Button
              variant="ghost-tint"
              size="icon"
              aria-label="Attach files"
              onClick={() =>
                activeSessionId ? picker.current?.click() : useAppStore.getState().setGlobalError(NO_THREAD_TEXT)
              }
            >
              <Paperclip size={15} aria-hidden="true" />
            </Button>
          </HoverTooltip>
          {activeSessionId && <WorkspacePickerPopover activeSessionId={activeSessionId} isRunning={isRunning} />}
          <PermissionModeMenu mode={mode} isPending={isPending} onChoose={choose} />
          <span role="status" className="sr-only">
            {getPermissionModeOption(mode).label}
          </span>
          <span className="flex-1" />
          {isRunning && (
            <Button
              variant="ghost-tint"
              size="icon"
              aria-label="Stop session"
              onClick={() => {
                handleStop();
                focusField();
              }}
            >
              <Square size={12} fill="currentColor" aria-hidden="true" />
            </Button>
          )}
          <HoverTooltip label={'Send (Enter)\nNew line (Shift+Enter)'}>
            <Button
              variant="brand"
              size="icon"
              aria-label="Send prompt"
              className={sendButton}
              disabled={!canSend}
              onClick={() => {
                void send();
                // Once there is nothing more to send the button is disabled and can't keep the
                // focus.
                focusField();
              }}
            >
              <ArrowUp size={16} aria-hidden="true" />
            </Button>
          </HoverTooltip>
        </div>
      </fieldset>
      {mode === 'dontAsk' && (
        <MessageBox tone="warning" className="mt-2 text-sm">
          Unapproved actions will be denied automatically. Use this only after your allow rules are already configured.
        </MessageBox>
      )}
    </div>
  );
}
