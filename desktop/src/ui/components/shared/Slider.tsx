/*
 * Wraps the browser's range input so that it takes and reports numbers and colours its track up to
 * the thumb. The filled part is worked out anew at each render and reaches the track's classes
 * through the CSS variable `--track`, which is why callers can't pass a `style`.
 */
import type { ComponentProps, CSSProperties } from 'react';
import { useFieldLinks } from './Field';
import { mergeClassNames } from './mergeClassNames';

interface SliderProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type' | 'min' | 'max' | 'style'> {
  value: number;
  onChange: (value: number) => void;
  min: number;
  max: number;
}

const track =
  '[&::-webkit-slider-runnable-track]:h-1 [&::-webkit-slider-runnable-track]:rounded-full [&::-webkit-slider-runnable-track]:bg-(image:--track)';
const thumb =
  '[&::-webkit-slider-thumb]:-mt-1.5 [&::-webkit-slider-thumb]:size-4 [&::-webkit-slider-thumb]:appearance-none [&::-webkit-slider-thumb]:rounded-full [&::-webkit-slider-thumb]:bg-accent';

/** For a value that is felt rather than known; beside a `NumberInput` where it is both. */
export function Slider({ value, onChange, min, max, className, ...rest }: SliderProps) {
  // The share of the way from `min` to `max`: 30 between 20 and 60 gives 10 / 40, so 25%. `max`
  // must lie above `min`, as their distance is the divisor.
  const filled = `${((value - min) / (max - min)) * 100}%`;
  // Both colours stop at the same point, which makes a hard edge instead of a blend.
  const colours = `var(--color-accent) ${filled}, var(--color-line-strong) ${filled}`;
  return (
    <input
      {...useFieldLinks()}
      {...rest}
      type="range"
      min={min}
      max={max}
      value={value}
      onChange={({ target }) => onChange(target.valueAsNumber)}
      style={{ '--track': `linear-gradient(to right, ${colours})` } as CSSProperties}
      className={mergeClassNames(
        'h-6 w-full min-w-0 appearance-none rounded-full bg-transparent disabled:opacity-50 forced-colors:appearance-auto',
        track,
        thumb,
        className,
      )}
    />
  );
}
