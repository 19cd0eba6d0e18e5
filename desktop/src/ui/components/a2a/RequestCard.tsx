import { type ReactNode, useEffect, useRef } from 'react';
import { announce } from '../../lib/announce';
import { showHiddenCharacters } from '../../lib/hidden-characters';
import { isSubmitEnterKey } from '../../lib/keys';
import { useA2AStore } from '../../store/useA2AStore';
import { Button } from '../shared/Button';
import { CollapsibleText } from '../shared/CollapsibleText';
import { handFocusTo } from '../shared/focus-handover';
import { MessageBox } from '../shared/MessageBox';
import { Textarea } from '../shared/Textarea';
import { truncateText } from './truncate-text';

interface RequestCardProps {
  /** Who asks. */
  sender: string;
  /** Anybody can take the name of somebody else. */
  address: string | undefined;
  text: string;
  /** They are handed on together with the text. */
  files: ReactNode;
  /** What the user may add to their answer; nothing while it is folded away. */
  field: { label: string; text: string; onText: (text: string) => void; onSubmit: () => void } | null;
  /** The ways to answer, the main one first. */
  children: ReactNode;
}

/** Who has answered goes on writing. */
const handFocusToReply = handFocusTo(() => [document.querySelector('textarea[aria-label="Reply message"]')]);

/** A message that waits for the user's word, in place of its bubble. */
export function RequestCard({ sender, address, text, files, field, children }: RequestCardProps) {
  const error = useA2AStore((state) => state.error);
  // Whoever opens the conversation stands in the field below it.
  useEffect(() => {
    announce(`${sender} waits for your answer: ${truncateText(showHiddenCharacters(text), 300)}`);
  }, [sender, text]);
  return (
    <section
      ref={handFocusToReply}
      aria-label={`Request from ${sender}`}
      className="ml-8 flex w-fit max-w-[min(75%,32rem)] min-w-0 flex-col gap-2.5 rounded-2xl rounded-bl-xs border border-warning/50 bg-panel-card p-3"
    >
      <h3 className="text-sm font-medium wrap-anywhere text-ink-600">
        {sender}
        {address && !sender.includes(address) && <span className="font-normal text-ink-500"> · {address}</span>}
      </h3>
      {text && (
        <CollapsibleText
          text={showHiddenCharacters(text)}
          maxLines={15}
          className="text-reading wrap-anywhere whitespace-pre-wrap text-ink-800"
          buttonClassName="self-start"
        />
      )}
      {files}
      {field && <RequestField {...field} />}
      {error && <MessageBox tone="error">{error}</MessageBox>}
      <div className="flex flex-wrap gap-1.5">{children}</div>
    </section>
  );
}

function RequestField({ label, text, onText, onSubmit }: NonNullable<RequestCardProps['field']>) {
  const isFirst = useRef(true);
  return (
    <Textarea
      ref={(element) => {
        // It takes the keys from whoever has just opened it, and from nobody who finds it open with what they had typed.
        if (isFirst.current && element?.closest('section')?.contains(document.activeElement)) element.focus();
        isFirst.current = false;
      }}
      rows={2}
      aria-label={label}
      placeholder={label}
      value={text}
      onChange={({ target }) => onText(target.value)}
      onKeyDown={(event) => {
        if (!isSubmitEnterKey(event)) return;
        event.preventDefault();
        if (!event.repeat) onSubmit();
      }}
      className="max-h-40 w-full"
    />
  );
}

interface AnswerProps {
  children: string;
  onClick: () => void;
  isMain?: boolean;
  isOpen?: boolean;
}

/** One way to answer; none of them while an answer is on its way. */
export function RequestAnswer({ children, onClick, isMain, isOpen }: AnswerProps) {
  const isBusy = useA2AStore((state) => state.actionLoading);
  return (
    <Button
      variant={isMain ? 'default' : 'secondary'}
      // What is answered stays in sight above it.
      className="flex-1 scroll-mt-20 px-3"
      disabled={isBusy}
      aria-expanded={isOpen}
      onClick={onClick}
    >
      {children}
    </Button>
  );
}
