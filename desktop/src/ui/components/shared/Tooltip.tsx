import { Tooltip as Parts } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';

interface TooltipProps {
  text: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  /** In milliseconds; without it that of all hints. */
  delay?: number;
  /** The control that it explains; it keeps its own name. */
  children: ReactElement;
}

/** Stands once at the top of the page: after a first hint its neighbours come without a wait. */
export const TooltipProvider = ({ children }: { children: ReactNode }) => (
  <Parts.Provider delayDuration={500} skipDelayDuration={200} disableHoverableContent>
    {children}
  </Parts.Provider>
);

export function Tooltip({ text, side = 'top', align = 'center', delay, children }: TooltipProps) {
  if (!text) return children;
  return (
    <Parts.Root delayDuration={delay}>
      <Parts.Trigger asChild>{children}</Parts.Trigger>
      <Parts.Portal>
        <Parts.Content
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className="pointer-events-none z-60 max-w-64 animate-appear rounded-sm bg-ink-900 px-2 py-1 text-sm whitespace-pre-line text-ground select-none"
        >
          {text}
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  );
}
