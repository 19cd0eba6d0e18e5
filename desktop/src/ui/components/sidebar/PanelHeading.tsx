/*
 * Draws a panel's title, cut short to one line.
 */
import type { ReactNode } from 'react';

export const PanelHeading = ({ children }: { children: ReactNode }) => (
  <h2 className="shrink-0 truncate px-4 pt-3 pb-2 text-base font-semibold text-ink-800">{children}</h2>
);
