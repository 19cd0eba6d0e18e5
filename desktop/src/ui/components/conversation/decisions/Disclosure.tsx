/*
 * Folds content behind a summary line with a native details element, so the browser opens and
 * closes it without any React state; isOpen gives the starting position, which is closed by
 * default.
 */
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';

interface DisclosureProps {
  summary: ReactNode;
  isOpen?: boolean;
  children: ReactNode;
}

/** Details that are one step away. */
export const Disclosure = ({ summary, isOpen = false, children }: DisclosureProps) => (
  <details open={isOpen} className="group/details min-w-0">
    <summary className="flex w-fit cursor-default list-none items-center gap-1 rounded-xs text-base text-ink-500 hover:text-ink-700">
      <ChevronRight size={13} aria-hidden="true" className="transition-transform group-open/details:rotate-90" />
      {summary}
    </summary>
    {children}
  </details>
);
