/*
 * Draws a labelled group of native radio inputs, so arrow keys, grouping and form semantics come
 * from the browser. The selection belongs to the parent: `value` decides which input is checked,
 * and a change only reports the new value through `onChange`. One flag switches between bordered
 * rows and a compact strip, and both read their checked, disabled and focused looks from the input
 * inside the label.
 */
import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { mergeClassNames } from './mergeClassNames';

/**
 * `value` doubles as the React key and as the test for being checked, so it must be unique within
 * a group.
 */
export interface Choice<Value extends string> {
  value: Value;
  label: string;
  /**
   * Drawn in the list layout only; the inline one shows just the icon and the label.
   */
  description?: ReactNode;
  Icon?: LucideIcon;
  /**
   * The input is disabled natively, so arrow keys skip it, and the label around it fades.
   */
  disabled?: boolean;
}

interface ChoiceGroupProps<Value extends string> {
  /** What is being chosen. */
  label: string;
  /**
   * The legend stays in the page for screen readers, so the group keeps its name.
   */
  hideLabel?: boolean;
  choices: readonly Choice<Value>[];
  /**
   * Null matches no choice, so nothing is checked. With choices "a" and "b", a value of "b" checks
   * the second alone.
   */
  value: Value | null;
  /**
   * Nothing is stored here: unless the parent passes the new value back, the old choice stays
   * checked.
   */
  onChange: (value: Value) => void;
  /** Side by side, for a few short words. */
  inline?: boolean;
  className?: string;
}

/**
 * The inline look hides the radio itself, so `has-checked` on the label is what shows the
 * selection, with a system-coloured border under forced colours.
 */
const looks = {
  list: 'flex items-start gap-3 rounded-lg border border-line px-3 py-2.5 hover:bg-surface-secondary has-checked:border-accent has-checked:bg-accent/6',
  inline:
    'flex h-7 items-center gap-1.5 rounded-sm border border-transparent px-2.5 text-ink-600 hover:text-ink-900 has-checked:border-ink-400 has-checked:bg-raised has-checked:font-medium has-checked:text-ink-900 has-checked:forced-colors:border-[Highlight]',
};

/** One of a few ways, all in sight. The arrow keys move the choice. */
export function ChoiceGroup<Value extends string>(props: ChoiceGroupProps<Value>) {
  const { label, hideLabel, choices, value, onChange, inline, className } = props;
  // Radios with the same name exclude one another, so each group needs its own or two groups on a
  // page would clear each other's choice.
  const name = useId();
  return (
    <fieldset className={mergeClassNames('min-w-0', className)}>
      <legend className={hideLabel ? 'sr-only' : 'mb-1.5 font-medium text-ink-800'}>{label}</legend>
      <div className={inline ? 'inline-flex flex-wrap gap-0.5 rounded-md bg-surface-tertiary p-0.5' : 'grid gap-2'}>
        {choices.map(({ Icon, ...choice }) => (
          <label
            key={choice.value}
            className={mergeClassNames(
              'relative transition-colors has-disabled:pointer-events-none has-disabled:opacity-50 has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-accent',
              looks[inline ? 'inline' : 'list'],
            )}
          >
            <input
              type="radio"
              name={name}
              value={choice.value}
              checked={choice.value === value}
              disabled={choice.disabled}
              onChange={() => onChange(choice.value)}
              className={inline ? 'sr-only' : 'mt-[3px] size-3.5 shrink-0 accent-accent outline-none'}
            />
            {Icon && (
              <Icon
                size={14}
                className={mergeClassNames('shrink-0 text-ink-500', !inline && 'mt-[3px]')}
                aria-hidden="true"
              />
            )}
            {inline ? (
              choice.label
            ) : (
              <span className="min-w-0">
                <span className="block font-medium text-ink-800">{choice.label}</span>
                {choice.description && (
                  <span className="block text-sm text-pretty text-ink-500">{choice.description}</span>
                )}
              </span>
            )}
          </label>
        ))}
      </div>
    </fieldset>
  );
}
