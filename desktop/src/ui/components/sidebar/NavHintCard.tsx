import type { ReactElement } from 'react';
import { Tooltip } from '../shared/Tooltip';

interface NavHintCardProps {
  title: string;
  description: string;
  /** The rail button that it explains. */
  children: ReactElement;
}

/** Says what a rail button leads to. */
export const NavHintCard = ({ title, description, children }: NavHintCardProps) => (
  <Tooltip
    side="right"
    sideOffset={10}
    delay={300}
    className="w-56 rounded-xl bg-raised px-3 py-2.5 text-base text-ink-600 shadow-float"
    text={
      <>
        <span className="block font-medium text-ink-900">{title}</span>
        {description}
      </>
    }
  >
    {children}
  </Tooltip>
);
