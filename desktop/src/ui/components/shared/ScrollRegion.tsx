import type { ComponentProps } from 'react';
import { mergeClassNames } from './mergeClassNames';

/** A part of the page that scrolls by itself, also for those who reach it with the keyboard. */
export const ScrollRegion = ({ label, className, ...rest }: ComponentProps<'section'> & { label: string }) => (
  <section
    aria-label={label}
    // biome-ignore lint/a11y/noNoninteractiveTabindex: without it the keyboard could not scroll the region
    tabIndex={0}
    className={mergeClassNames('overflow-auto overscroll-contain -outline-offset-2', className)}
    {...rest}
  />
);
