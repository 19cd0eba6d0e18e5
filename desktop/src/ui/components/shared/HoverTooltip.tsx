import type { ReactNode } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface HoverTooltipProps {
  label: string;
  children: ReactNode;
  /** The edge of the content that it keeps to. */
  align?: 'right' | 'left';
  placement?: 'top' | 'bottom';
}

/** A hint that shows at once while its content is hovered or holds the focus. */
export function HoverTooltip({ label, children, align = 'right', placement = 'top' }: HoverTooltipProps) {
  return (
    <span className="group/hint relative inline-flex">
      {children}
      <span
        role="tooltip"
        className={mergeClassNames(
          'pointer-events-none invisible absolute z-60 w-max max-w-[16rem] rounded-sm bg-ink-900 px-2 py-1 text-left text-sm whitespace-pre-line text-ground select-none group-focus-within/hint:visible group-hover/hint:visible',
          align === 'right' ? 'right-0' : 'left-0',
          placement === 'top' ? 'bottom-full mb-1.5' : 'top-full mt-1.5',
        )}
      >
        {label}
      </span>
    </span>
  );
}
