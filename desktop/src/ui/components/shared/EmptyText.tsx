import type { ReactNode } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface EmptyTextProps {
  children: ReactNode;
  /** The next step, where there is one. */
  action?: ReactNode;
  className?: string;
}

/** What a list says when it has nothing to show. */
export function EmptyText({ children, action, className }: EmptyTextProps) {
  return (
    <div
      className={mergeClassNames(
        'flex flex-col items-center gap-3 px-4 py-8 text-center text-base text-balance text-ink-500',
        className,
      )}
    >
      <p>{children}</p>
      {action}
    </div>
  );
}
