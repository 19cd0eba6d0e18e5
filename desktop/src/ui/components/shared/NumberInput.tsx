import type { ComponentProps, ReactNode } from 'react';
import { useFieldLinks } from './Field';
import { bareFieldLook, fieldBoxLook } from './Input';
import { mergeClassNames } from './mergeClassNames';

interface NumberInputProps
  extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'prefix' | 'min' | 'max'> {
  /** Null while the field is empty. */
  value: number | null;
  onChange: (value: number | null) => void;
  min?: number;
  max?: number;
  /** The unit, before or behind the number. */
  prefix?: ReactNode;
  suffix?: ReactNode;
}

/** A number, typed as the user's language writes it. One outside the limits moves to the nearest when the field is left. */
export function NumberInput({ value, onChange, min, max, prefix, suffix, className, ...rest }: NumberInputProps) {
  return (
    <span className={mergeClassNames(fieldBoxLook, className)}>
      {prefix && <span className="text-ink-500">{prefix}</span>}
      <input
        {...useFieldLinks()}
        {...rest}
        type="number"
        min={min}
        max={max}
        value={value ?? ''}
        onChange={({ target }) => {
          // Half a number is no wish to empty the field.
          if (!target.validity.badInput) onChange(Number.isNaN(target.valueAsNumber) ? null : target.valueAsNumber);
        }}
        onBlur={(event) => {
          rest.onBlur?.(event);
          if (event.target.validity.badInput) event.target.value = value === null ? '' : String(value);
          if (value === null) return;
          const nearest = Math.min(max ?? value, Math.max(min ?? value, value));
          if (nearest !== value) onChange(nearest);
        }}
        // Who scrolls the page would change the number.
        onWheel={({ currentTarget }) => currentTarget.blur()}
        className={`${bareFieldLook} [appearance:textfield] tabular-nums [&::-webkit-inner-spin-button]:appearance-none`}
      />
      {suffix && <span className="text-ink-500">{suffix}</span>}
    </span>
  );
}
