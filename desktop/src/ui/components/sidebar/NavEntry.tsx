import type { ReactNode } from 'react';
import { Button } from '../shared/Button';
import { mergeClassNames } from '../shared/mergeClassNames';

interface NavEntryProps {
  isCurrent: boolean;
  onClick: () => void;
  children: ReactNode;
}

/** One page of a navigation list in the sidebar. */
export const NavEntry = ({ isCurrent, onClick, children }: NavEntryProps) => (
  <Button
    variant="panel-ghost"
    size="none"
    aria-current={isCurrent ? 'page' : undefined}
    onClick={onClick}
    className={mergeClassNames(
      'h-8 w-full justify-start px-2.5 text-left font-normal',
      isCurrent && 'bg-panel-card font-medium text-ink-900 shadow-[0_0_0_1px_var(--color-line)] hover:bg-panel-card',
    )}
  >
    {children}
  </Button>
);
