import { X } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { isImeComposing } from '../../lib/keys';
import { useFieldLinks } from './Field';
import { bareFieldLook, fieldBoxLook } from './Input';
import { mergeClassNames } from './mergeClassNames';

interface TagInputProps {
  value: readonly string[];
  onChange: (value: string[]) => void;
  placeholder?: string;
  disabled?: boolean;
  className?: string;
  'aria-label'?: string;
}

/**
 * A list of short texts. Enter, a comma or leaving the field takes in what was typed, so that it can't be forgotten;
 * Backspace in the empty field goes back to the last one.
 */
export function TagInput({ value, onChange, placeholder, disabled, className, ...rest }: TagInputProps) {
  const [text, setText] = useState('');
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);

  const takeIn = (typed: string) => {
    const tags = typed.split(/[,\n]/).map((tag) => tag.trim());
    const added = [...new Set(tags)].filter((tag) => tag && !value.includes(tag));
    setText('');
    if (added.length) onChange([...value, ...added]);
  };
  const remove = (tag: string) => {
    onChange(value.filter((other) => other !== tag));
    field.current?.focus();
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter' && text.trim() && !isImeComposing(event)) {
      event.preventDefault();
      takeIn(text);
    } else if (event.key === 'Backspace' && !text && !event.repeat) {
      [...(box.current?.querySelectorAll('button') ?? [])].at(-1)?.focus();
    }
  };

  return (
    <div ref={box} className={mergeClassNames(fieldBoxLook, 'flex-wrap gap-1 py-1', value.length && 'pl-1', className)}>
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
        onChange={({ target }) => (/[,\n]/.test(target.value) ? takeIn(target.value) : setText(target.value))}
        onKeyDown={onKeyDown}
        onBlur={() => takeIn(text)}
        className={mergeClassNames(bareFieldLook, 'field-sizing-content h-6 min-w-8 flex-auto')}
      />
    </div>
  );
}
