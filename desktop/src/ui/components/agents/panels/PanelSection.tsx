import type { ReactNode } from 'react';

interface PanelSectionProps {
  title: string;
  text?: ReactNode;
  /** By which the guided tour finds it. */
  tourTarget?: string;
  children: ReactNode;
}

/** One matter on a tab of the agent editor. */
export const PanelSection = ({ title, text, tourTarget, children }: PanelSectionProps) => (
  <section aria-label={title} data-app-guidance={tourTarget} className="flex min-w-0 flex-col gap-4">
    <div>
      <h2 className="text-base font-semibold text-ink-900">{title}</h2>
      {text && <p className="text-sm text-pretty text-ink-500">{text}</p>}
    </div>
    {children}
  </section>
);
