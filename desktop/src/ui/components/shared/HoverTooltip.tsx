import type { ReactElement } from 'react';
import { Tooltip } from './Tooltip';

interface HoverTooltipProps {
  /** Its line breaks are kept. */
  label: string;
  /** The control that it explains; it keeps its own name. */
  children: ReactElement;
  /** The edge of the control that it keeps to. */
  align?: 'right' | 'left';
  placement?: 'top' | 'bottom';
}

/** The hint of a control in a composer: shows at once, and lines up with the control's edge. */
export const HoverTooltip = ({ label, children, align = 'right', placement = 'top' }: HoverTooltipProps) => (
  <Tooltip text={label} side={placement} align={align === 'right' ? 'end' : 'start'} delay={0}>
    {children}
  </Tooltip>
);
