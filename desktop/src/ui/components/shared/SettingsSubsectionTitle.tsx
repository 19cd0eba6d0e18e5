import type { ReactNode } from 'react';

/** The heading row of a part of a settings section, with room for one action. */
export const SettingsSubsectionTitle = ({ children, action }: { children: ReactNode; action?: ReactNode }) => (
  <div className="mb-2 flex items-center justify-between gap-3">
    <h2 className="min-w-0 text-base font-semibold text-ink-800">{children}</h2>
    {action && <div className="shrink-0">{action}</div>}
  </div>
);
