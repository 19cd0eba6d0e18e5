/*
 * Draws a small rounded label that keeps its width in a crowded row; the caller's classes are
 * passed last, to recolour or hide it.
 */
import type { ReactNode } from 'react';
import { mergeClassNames } from '../shared/mergeClassNames';

interface ChipProps {
  children: ReactNode;
  title?: string;
  className?: string;
}

/** A word or a count beside a name. */
export const Chip = ({ children, title, className }: ChipProps) => (
  <span
    title={title}
    className={mergeClassNames(
      'shrink-0 rounded-xs bg-ink-900/6 px-1 text-[10px] leading-4 font-medium text-ink-600',
      className,
    )}
  >
    {children}
  </span>
);
