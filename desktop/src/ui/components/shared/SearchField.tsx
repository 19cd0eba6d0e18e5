/*
 * Draws a search box whose text lives with the caller: typing, Escape and the clear button all
 * report through `onChange` as a plain string. The component itself keeps only a ref to the input,
 * which the clear button needs to hand the focus back. While the text is empty that button isn't
 * rendered.
 */
import { Search, X } from 'lucide-react';
import { type ComponentProps, useRef } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface SearchFieldProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value' | 'ref'> {
  value: string;
  onChange: (value: string) => void;
  /** The field's name; also its placeholder unless another one is given. */
  label: string;
}

/** The field above a list that narrows it. Escape empties it first and only then leaves it. */
export function SearchField({ value, onChange, label, placeholder = label, className, ...rest }: SearchFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  return (
    <div
      className={mergeClassNames(
        'group relative flex h-8 items-center rounded-lg bg-panel-search text-ink-700 transition-colors forced-colors:border focus-within:bg-surface focus-within:outline-2 focus-within:outline-accent hover:bg-panel-search-hover focus-within:hover:bg-surface',
        className,
      )}
    >
      <Search size={14} className="pointer-events-none absolute left-2.5 text-ink-500" aria-hidden="true" />
      <input
        {...rest}
        ref={field}
        type="search"
        aria-label={label}
        placeholder={placeholder}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // With text in the field Escape is used up here, so handlers further up don't hear it;
          // from an empty field it goes through.
          if (event.key === 'Escape' && value) {
            event.stopPropagation();
            onChange('');
          }
          // This handler replaces the one spread in from `rest`, so the caller's is called by
          // hand, also after an Escape that has emptied the field.
          rest.onKeyDown?.(event);
        }}
        autoComplete="off"
        spellCheck={false}
        className={mergeClassNames(
          'h-full w-full min-w-0 bg-transparent pr-1 pl-7.5 text-base text-ellipsis outline-none placeholder:text-ink-500 [&::-webkit-search-cancel-button]:hidden',
          value && 'pr-8',
        )}
      />
      {value && (
        <button
          type="button"
          aria-label="Clear search"
          onClick={() => {
            onChange('');
            // The button goes away with the text, and the focus would go with it.
            field.current?.focus();
          }}
          className="absolute right-1 flex size-6 items-center justify-center rounded-full text-ink-500 transition-colors hover:bg-ink-900/8 hover:text-ink-700"
        >
          <X size={12} aria-hidden="true" />
        </button>
      )}
    </div>
  );
}
