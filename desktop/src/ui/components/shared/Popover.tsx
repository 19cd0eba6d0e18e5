/*
 * Puts any content on a floating sheet tied to a trigger, with Radix handling position, focus and
 * dismissal. The sheet is rendered in a portal, so a clipping or scrolling parent of the trigger
 * doesn't cut it off.
 */
import { Popover as Parts } from 'radix-ui';
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { floatingSheet } from './floating';
import { mergeClassNames } from './mergeClassNames';

interface PopoverProps extends Pick<ComponentProps<typeof Parts.Content>, 'side' | 'align'> {
  /** The control that opens it. */
  trigger: ReactElement;
  /** Accessible name of the sheet. */
  label: string;
  /**
   * Optional: without it Radix keeps the state. When given, the sheet follows it, and
   * `onOpenChange` merely asks for a change.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  className?: string;
  children: ReactNode;
}

/** A sheet with any content beside a control. Escape and a press outside close it. */
export function Popover(props: PopoverProps) {
  const { trigger, label, open, onOpenChange, className, children, side = 'bottom', align = 'start' } = props;
  // The height is capped at the room Radix measures, and longer content scrolls inside the sheet.
  return (
    <Parts.Root open={open} onOpenChange={onOpenChange}>
      <Parts.Trigger asChild>{trigger}</Parts.Trigger>
      <Parts.Portal>
        <Parts.Content
          aria-label={label}
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className={mergeClassNames(
            floatingSheet,
            'origin-(--radix-popover-content-transform-origin) max-h-(--radix-popover-content-available-height) min-w-48 overflow-y-auto p-3',
            className,
          )}
        >
          {children}
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  );
}
