/*
 * Shows a button that opens a searchable list and reports the one option chosen from it.
 * `SearchSelect` holds only whether the popover is open; `OptionList` holds the query and the
 * active position, and derives from them which rows are found and which one is current. The focus
 * stays in the search field, so the keys are handled there and the rows learn through props how to
 * look. Enter and a click end in the same callback, which closes the popover and then tells the
 * caller.
 */
import { Check, ChevronDown, Search } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { isImeComposing } from '../../lib/keys';
import { useFieldLinks } from './Field';
import { fieldLook } from './Input';
import { mergeClassNames } from './mergeClassNames';
import { Popover } from './Popover';

export interface SelectOption {
  /**
   * Must be unique within the list: it is the row's React key, and the closed control shows the
   * first option that has the chosen value.
   */
  value: string;
  label: string;
  /** Options of the same group that stand together have its name above them. */
  group?: string;
  /** Quiet text at the end of the row. */
  hint?: string;
  picture?: ReactNode;
  /** A line of its own, which is searched too. */
  description?: string;
  /** Shown, with the reason in its description, and not to be chosen. */
  disabled?: boolean;
}

interface SearchSelectProps {
  value: string;
  options: readonly SelectOption[];
  onChange: (value: string) => void;
  /** Stands for a value that no option has. */
  placeholder?: string;
  /**
   * Also names the search field and the popover, and the list too where no `aria-label` is given.
   */
  searchPlaceholder?: string;
  /** Says that no option matches. */
  emptyText?: string;
  /** Above the options: what is chosen here. */
  heading?: ReactNode;
  /** In the closed control, in place of the chosen label. */
  face?: ReactNode;
  disabled?: boolean;
  className?: string;
  'aria-label'?: string;
}

/** One of many: typing narrows the list, the arrow keys go through it, Enter chooses. */
export function SearchSelect(props: SearchSelectProps) {
  const { value, options, onChange, placeholder = 'Select option', disabled, className } = props;
  const [isOpen, setOpen] = useState(false);
  const chosen = options.find((option) => option.value === value);
  return (
    <Popover
      label={props.searchPlaceholder ?? 'Options'}
      open={isOpen}
      onOpenChange={setOpen}
      className="flex max-h-[min(21rem,var(--radix-popover-content-available-height))] w-(--radix-popover-trigger-width) min-w-56 flex-col overflow-hidden p-0"
      trigger={
        <button
          type="button"
          role="combobox"
          aria-expanded={isOpen}
          aria-label={props['aria-label']}
          disabled={disabled}
          onKeyDown={(event) => {
            // The arrows open the list, and `preventDefault` keeps them from scrolling the page;
            // other keys do what they do on a button.
            if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
            event.preventDefault();
            setOpen(true);
          }}
          className={mergeClassNames(fieldLook, 'flex items-center justify-between gap-2 text-left', className)}
          {...useFieldLinks()}
        >
          {props.face ?? (
            <span className={mergeClassNames('min-w-0 truncate', !chosen && 'text-ink-500')}>
              {chosen?.label ?? placeholder}
            </span>
          )}
          <ChevronDown size={14} className="shrink-0 text-ink-500" aria-hidden="true" />
        </button>
      }
    >
      <OptionList
        {...props}
        onChange={(chosenValue) => {
          // This callback takes the place of the caller's `onChange` from the spread `props`, so
          // that a choice closes the list as well.
          setOpen(false);
          onChange(chosenValue);
        }}
      />
    </Popover>
  );
}

function OptionList(props: SearchSelectProps) {
  const { value, options, onChange, searchPlaceholder = 'Search...', emptyText = 'No results found' } = props;
  const id = useId();
  const [query, setQuery] = useState('');
  const wanted = query.trim().toLowerCase();
  // The line breaks keep a match within one part: "dd" doesn't find the label "Red" in the group
  // "Dark", as it would if the two were joined directly. An empty query finds everything; `hint`
  // isn't searched.
  const found = options.filter(({ label, group = '', description = '' }) =>
    `${label}\n${group}\n${description}`.toLowerCase().includes(wanted),
  );
  // Starts at the chosen option, or at the first one where `findIndex` gives -1. An index into
  // `options` serves here because the query is still empty, so `found` holds the same rows.
  const [active, setActive] = useState(() =>
    Math.max(
      0,
      options.findIndex((option) => option.value === value),
    ),
  );
  // `active` can lie beyond the end when the options become fewer, so it is held to the last row.
  // With nothing found this is undefined.
  const current = found[Math.min(active, found.length - 1)];
  // Counted in `options`, not in `found`, so that a row keeps its id while the query narrows the
  // list.
  const optionId = (option: SelectOption) => `${id}-${options.indexOf(option)}`;

  const onKeyDown = (event: KeyboardEvent) => {
    const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 };
    const step = steps[event.key];
    if (step !== undefined) {
      event.preventDefault();
      const next = active + step;
      // With 20 rows, PageDown from 18 gives 26 and ends at 19, while ArrowDown from 19 gives 20
      // and goes to 0. PageUp from 3 gives -5 and ends at 0, while ArrowUp from 0 goes to 19.
      const isOver = next < 0 || next >= found.length;
      // Single steps go round; larger ones end at the edge.
      const edge = step === 1 || step === -8 ? 0 : found.length - 1;
      setActive(isOver ? edge : next);
    } else if (event.key === 'Enter' && !isImeComposing(event)) {
      // Keeps Enter from submitting a form around the field, even when there is nothing to choose.
      // The arrow keys stop at disabled options too, hence the check below.
      event.preventDefault();
      // The key that has opened the list may still be held.
      if (current && !current.disabled && !event.repeat) onChange(current.value);
    }
  };

  return (
    <>
      {props.heading && <div className="shrink-0 px-3 pt-3 pb-1 low:hidden">{props.heading}</div>}
      <label className="flex shrink-0 items-center gap-2 border-b border-line px-3 text-ink-500">
        <Search size={14} className="shrink-0" aria-hidden="true" />
        <input
          role="combobox"
          aria-expanded
          aria-controls={id}
          aria-activedescendant={current && optionId(current)}
          aria-label={searchPlaceholder}
          placeholder={searchPlaceholder}
          value={query}
          autoComplete="off"
          spellCheck={false}
          onChange={({ target }) => {
            setQuery(target.value);
            // The old position would point at some other row of the new result.
            setActive(0);
          }}
          onKeyDown={onKeyDown}
          className="h-9 min-w-0 flex-1 bg-transparent text-base text-ink-700 outline-none placeholder:text-ink-500"
        />
      </label>
      <div
        id={id}
        role="listbox"
        aria-label={props['aria-label'] ?? searchPlaceholder}
        className="min-h-0 overflow-y-auto p-1"
      >
        {found.map((option, index) => (
          <div key={option.value} role="presentation">
            {option.group && option.group !== found[index - 1]?.group && (
              <div role="presentation" className="truncate px-2.5 pt-2 pb-1 text-xs font-medium text-ink-500">
                {option.group}
              </div>
            )}
            <OptionRow
              id={optionId(option)}
              option={option}
              isChosen={option.value === value}
              isActive={option === current}
              onPoint={() => setActive(index)}
              onChoose={() => onChange(option.value)}
            />
          </div>
        ))}
      </div>
      {found.length === 0 && (
        <p role="status" className="px-3 pt-1 pb-3 text-ink-500">
          {emptyText}
        </p>
      )}
    </>
  );
}

interface OptionRowProps {
  id: string;
  option: SelectOption;
  isChosen: boolean;
  isActive: boolean;
  /**
   * Comes when the pointer moves on a row that isn't active yet, so that mouse and arrow keys move
   * one and the same mark.
   */
  onPoint: () => void;
  onChoose: () => void;
}

function OptionRow({ id, option, isChosen, isActive, onPoint, onChoose }: OptionRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Rows never get the focus, so the browser doesn't bring them into view by itself. `nearest`
    // leaves a row that is fully in sight where it is.
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search field, which has the focus, hears the keys
    // biome-ignore lint/a11y/useFocusableInteractive: the search field names the active option
    <div
      ref={row}
      id={id}
      role="option"
      aria-selected={isChosen}
      aria-disabled={option.disabled}
      onPointerMove={isActive ? undefined : onPoint}
      onClick={option.disabled ? undefined : onChoose}
      className={mergeClassNames(
        'flex min-h-8 items-center gap-2 rounded-md px-2.5 py-1.5 text-base text-ink-700',
        isActive && 'bg-ink-900/6 text-ink-900 outline-2 -outline-offset-2 outline-accent',
      )}
    >
      {option.picture}
      <span className={mergeClassNames('min-w-0 flex-1 wrap-anywhere', option.disabled && 'text-ink-500')}>
        {option.label}
        {option.description && <span className="line-clamp-2 text-sm text-ink-500">{option.description}</span>}
      </span>
      {option.hint && <span className="shrink-0 text-sm text-ink-500">{option.hint}</span>}
      <Check
        size={14}
        className={mergeClassNames('shrink-0 text-accent', !isChosen && 'invisible')}
        aria-hidden="true"
      />
    </div>
  );
}
