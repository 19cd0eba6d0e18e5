import type { ComponentProps } from 'react';
import { useFieldLinks } from './Field';
import { mergeClassNames } from './mergeClassNames';

interface SliderProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  value: number;
  onChange: (value: number) => void;
}

/** For a value that is felt rather than known; beside a `NumberInput` where it is both. */
export const Slider = ({ value, onChange, className, ...rest }: SliderProps) => (
  <input
    {...useFieldLinks()}
    {...rest}
    type="range"
    value={value}
    onChange={({ target }) => onChange(target.valueAsNumber)}
    className={mergeClassNames('h-6 w-full min-w-0 accent-accent disabled:opacity-50', className)}
  />
);
