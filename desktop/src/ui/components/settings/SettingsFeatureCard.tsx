import type { ReactNode } from 'react';

interface SettingsFeatureCardProps {
  icon: ReactNode;
  title: string;
  description?: ReactNode;
  /** A word on how it stands. */
  badge?: ReactNode;
  children?: ReactNode;
}

/** Something that can be set up, with its own controls below what it is. */
export const SettingsFeatureCard = ({ icon, title, description, badge, children }: SettingsFeatureCardProps) => (
  <section aria-label={title} className="flex gap-3 rounded-lg border border-line p-4">
    <span className="flex h-5 shrink-0 items-center text-ink-500">{icon}</span>
    <div className="min-w-0 flex-1">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <h2 className="text-base font-semibold text-ink-800">{title}</h2>
        {badge}
      </div>
      {description && <div className="text-sm text-pretty text-ink-500">{description}</div>}
      {children && <div className="mt-3">{children}</div>}
    </div>
  </section>
);
