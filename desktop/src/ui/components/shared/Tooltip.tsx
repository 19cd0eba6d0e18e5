import { Tooltip as Parts } from 'radix-ui';
import { type ComponentProps, type FocusEvent, type ReactElement, type ReactNode, useRef, useState } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface TooltipProps extends Pick<ComponentProps<typeof Parts.Content>, 'side' | 'align' | 'sideOffset'> {
  text: ReactNode;
  /** In milliseconds; without it that of all hints. */
  delay?: number;
  className?: string;
  /** The control that it explains; it keeps its own name. */
  children: ReactElement;
}

/** Stands once at the top of the page: after a first hint its neighbours come without a wait. */
export const TooltipProvider = ({ children }: { children: ReactNode }) => (
  <Parts.Provider delayDuration={500} skipDelayDuration={200}>
    {children}
  </Parts.Provider>
);

/**
 * A hint beside a control, for the pointer and for the keyboard. It stays while the pointer moves onto it, yet takes no
 * click from what it covers; Escape closes it.
 */
export function Tooltip(props: TooltipProps) {
  const { text, side = 'top', align = 'center', sideOffset = 6, delay, className, children } = props;
  const [isOpen, setOpen] = useState(false);
  /** The control, once the keyboard has come to it. */
  const asking = useRef<Element | null>(null);
  if (!text) return children;

  const onFocus = (event: FocusEvent) => {
    // The focus that comes back from a press isn't a question about the control.
    if (event.currentTarget.matches(':focus-visible')) asking.current = event.currentTarget;
    else event.preventDefault();
  };
  const onOpenChange = (isWanted: boolean) => {
    // The focus scrolls its control into sight, and the page may settle after it: the hint moves along.
    const isScroll = window.event?.type === 'scroll';
    if (isWanted || !isScroll || document.activeElement !== asking.current) setOpen(isWanted);
  };
  return (
    <Parts.Root delayDuration={delay} open={isOpen} onOpenChange={onOpenChange}>
      <Parts.Trigger asChild onFocus={onFocus}>
        {children}
      </Parts.Trigger>
      <Parts.Portal>
        <Parts.Content
          side={side}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={8}
          className={mergeClassNames(
            'pointer-events-none z-60 max-w-64 animate-appear rounded-sm bg-ink-900 px-2 py-1 text-sm whitespace-pre-line text-ground select-none forced-colors:border',
            className,
          )}
        >
          {text}
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  );
}
