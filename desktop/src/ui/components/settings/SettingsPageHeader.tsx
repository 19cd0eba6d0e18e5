import type { ReactNode } from 'react';

interface SettingsPageHeaderProps {
  title: string;
  description?: ReactNode;
  /** Level with the title: a button or a menu. */
  action?: ReactNode;
}

/** What each page of the settings begins with. */
export const SettingsPageHeader = ({ title, description, action }: SettingsPageHeaderProps) => (
  <header className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
    <div className="min-w-0 flex-1 basis-64">
      <h1 className="text-xl font-semibold text-ink-900">{title}</h1>
      {description && <div className="mt-1 flex flex-col gap-2 text-pretty text-ink-500">{description}</div>}
    </div>
    {action && <div className="shrink-0">{action}</div>}
  </header>
);
