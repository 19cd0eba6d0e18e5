/*
 * Draws a full-width navigation button that shows the current page by its look and by
 * `aria-current`.
 */
import type { ReactNode } from 'react';
import { Button } from '../shared/Button';
import { currentMark } from '../shared/current-mark';
import { mergeClassNames } from '../shared/mergeClassNames';
import { leaveSidebar } from './leave-sidebar';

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
    onClick={() => {
      // The caller's handler runs first, then the sidebar is left. Both happen for the current
      // entry too, since a click does not test `isCurrent`.
      onClick();
      leaveSidebar();
    }}
    className={mergeClassNames(
      'relative h-8 w-full justify-start px-2.5 text-left font-normal',
      isCurrent &&
        `bg-panel-card font-medium text-ink-900 shadow-[0_0_0_1px_var(--color-line)] hover:bg-panel-card ${currentMark.atSide}`,
    )}
  >
    {children}
  </Button>
);
