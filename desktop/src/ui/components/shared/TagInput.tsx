/*
 * Edits a list of tags that the caller owns, with the text being typed, the open state and the
 * active suggestion kept here. Typed, pasted and suggested texts all pass through `takeIn`, which
 * splits and cleans them before it reports a new list. The focus moves between the input and the
 * tags' remove buttons, and leaving the input closes the suggestions and takes in what is left.
 */
import { X } from 'lucide-react';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { isImeComposing } from '../../lib/keys';
import { useFieldLinks } from './Field';
import { floatingSheet } from './floating';
import { bareFieldLook, fieldBoxLook } from './Input';
import { mergeClassNames } from './mergeClassNames';

interface TagInputProps {
  /**
   * Each tag is its own React key and is removed by its text, so it may occur only once.
   */
  value: readonly string[];
  onChange: (value: string[]) => void;
  placeholder?: string;
  /** Offered while the field has the focus. Anything else can be typed as well. */
  suggestions?: readonly string[];
  disabled?: boolean;
  className?: string;
  'aria-label'?: string;
}

const NO_SUGGESTIONS: readonly string[] = [];

/**
 * A list of short texts. Enter, a comma or leaving the field takes in what was typed, so that it can't be forgotten;
 * Backspace in the empty field goes back to the last one.
 */
export function TagInput(props: TagInputProps) {
  const { value, onChange, placeholder, suggestions = NO_SUGGESTIONS, disabled, className, ...rest } = props;
  const [text, setText] = useState('');
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const listId = useId();
  const [isOpen, setOpen] = useState(false);
  const [active, setActive] = useState(-1);
  // Tags already in the list aren't offered again. With an empty field all the others are.
  const offered = suggestions.filter(
    (one) => !value.includes(one) && one.toLowerCase().includes(text.trim().toLowerCase()),
  );
  const isListShown = isOpen && offered.length > 0;

  const takeIn = (typed: string) => {
    const tags = typed.split(/[,\n]/).map((tag) => tag.trim());
    // With "b" in the list, "a, b, a" adds just "a": the set drops the repeat, the filter drops
    // empty pieces and known tags. Here case counts, unlike in the search for suggestions.
    const added = [...new Set(tags)].filter((tag) => tag && !value.includes(tag));
    setText('');
    setActive(-1);
    // Without a new tag the caller hears nothing, so leaving an empty field changes nothing.
    if (added.length) onChange([...value, ...added]);
  };
  const remove = (tag: string) => {
    onChange(value.filter((other) => other !== tag));
    // The focused button disappears with its tag, so the focus goes back to the input.
    field.current?.focus();
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Falsy unless an arrow key is to move through a visible list; otherwise the arrows stay with
    // the text cursor.
    const step = isListShown && !isImeComposing(event) && { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      event.preventDefault();
      // -1 means that none is active. Of five, ArrowDown then goes to 0 and ArrowUp to 4; the sum
      // alone would give (-1 - 1 + 5) % 5 = 3 and miss the last one.
      setActive((before) =>
        before < 0 && step < 0 ? offered.length - 1 : (before + step + offered.length) % offered.length,
      );
    } else if (event.key === 'Escape' && isListShown) {
      // Only the list closes: handlers further up don't hear this Escape. Once it is closed, the
      // next one gets through.
      event.stopPropagation();
      setOpen(false);
    } else if (event.key === 'Enter' && isListShown && offered[active] && !isImeComposing(event)) {
      event.preventDefault();
      takeIn(offered[active]);
    } else if (event.key === 'Enter' && text.trim() && !isImeComposing(event)) {
      // Keeps Enter from submitting a surrounding form while there is text to take in; in an empty
      // field with no active suggestion it passes.
      event.preventDefault();
      takeIn(text);
    } else if (event.key === 'Backspace' && !text && !event.repeat) {
      // The remove buttons are the only ones in the box, so the last belongs to the last tag. This
      // only focuses it; a second Backspace removes it. A key held down to delete text stops here.
      [...(box.current?.querySelectorAll('button') ?? [])].at(-1)?.focus();
    }
  };

  return (
    <div
      ref={box}
      className={mergeClassNames(fieldBoxLook, 'relative flex-wrap gap-1 py-1', value.length && 'pl-1', className)}
    >
      {value.map((tag) => (
        <span key={tag} className="flex h-6 max-w-full items-center rounded-sm bg-ink-900/6 pl-2 text-ink-800">
          <span className="truncate">{tag}</span>
          <button
            type="button"
            aria-label={`Remove ${tag}`}
            disabled={disabled}
            onClick={() => remove(tag)}
            onKeyDown={({ key, repeat }) => {
              if ((key === 'Backspace' || key === 'Delete') && !repeat) remove(tag);
            }}
            className="flex size-6 shrink-0 items-center justify-center rounded-sm text-ink-500 -outline-offset-2 hover:text-ink-900"
          >
            <X size={12} aria-hidden="true" />
          </button>
        </span>
      ))}
      <input
        {...useFieldLinks()}
        {...rest}
        ref={field}
        value={text}
        placeholder={value.length ? undefined : placeholder}
        disabled={disabled}
        {...(suggestions.length > 0 && {
          role: 'combobox',
          'aria-expanded': isListShown,
          'aria-controls': isListShown ? listId : undefined,
          'aria-activedescendant': isListShown && active >= 0 ? `${listId}-${active}` : undefined,
        })}
        onChange={({ target }) => {
          setOpen(true);
          // Other text offers other suggestions, so the old index would point at the wrong one.
          setActive(-1);
          // A comma takes in everything at once: pasting "red, green" makes two tags.
          if (/[,\n]/.test(target.value)) takeIn(target.value);
          else setText(target.value);
        }}
        onKeyDown={onKeyDown}
        onFocus={() => setOpen(true)}
        onBlur={() => {
          setOpen(false);
          takeIn(text);
        }}
        className={mergeClassNames(bareFieldLook, 'field-sizing-content h-6 min-w-8 flex-auto')}
      />
      {isListShown && (
        <div
          id={listId}
          role="listbox"
          aria-label="Suggestions"
          className={`absolute inset-x-0 top-full mt-1 max-h-56 overflow-y-auto p-1 ${floatingSheet}`}
        >
          {offered.map((one, index) => (
            // biome-ignore lint/a11y/useFocusableInteractive: the field, which keeps the focus, names the active one
            <div
              key={one}
              id={`${listId}-${index}`}
              role="option"
              aria-selected={index === active}
              // A click would come after the field has lost the focus.
              onMouseDown={(event) => {
                // Keeps the focus in the input, whose blur would close the list, so several
                // suggestions can be taken one after another.
                event.preventDefault();
                takeIn(one);
              }}
              className={mergeClassNames(
                'truncate rounded-md px-2.5 py-1.5 hover:bg-ink-900/6',
                index === active && 'bg-ink-900/6 text-ink-900 outline-2 -outline-offset-2 outline-accent',
              )}
            >
              {one}
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
