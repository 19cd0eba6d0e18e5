/*
 * Turns a checkbox into a switch, with the knob drawn by its `before` element. The state belongs
 * to the caller: a click only reports the wanted state, and the knob stays where it is until
 * `checked` comes back changed.
 */
import type { ComponentProps } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface SwitchProps extends Omit<ComponentProps<'input'>, 'onChange' | 'type'> {
  checked: boolean;
  /**
   * Gets the new state itself, not the event.
   */
  onChange: (checked: boolean) => void;
}

/** Something that is on or off and takes effect at once. */
export const Switch = ({ checked, onChange, className, ...rest }: SwitchProps) => (
  <input
    type="checkbox"
    role="switch"
    aria-checked={checked}
    checked={checked}
    onChange={({ target }) => onChange(target.checked)}
    className={mergeClassNames(
      'relative h-6 w-10 shrink-0 appearance-none rounded-full border border-ink-500 transition-colors before:absolute before:top-1/2 before:left-1 before:size-3.5 before:-translate-y-1/2 before:rounded-full before:bg-ink-500 before:transition-[left] checked:border-accent checked:bg-accent checked:before:left-5 checked:before:bg-on-accent disabled:opacity-50 forced-colors:before:bg-[ButtonText] forced-colors:checked:bg-[Highlight]',
      className,
    )}
    {...rest}
  />
);
