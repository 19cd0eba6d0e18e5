import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface PanelNoticeProps {
  Icon: LucideIcon;
  children: ReactNode;
  /** What it means. */
  text?: string;
  /** The next step, where there is one. */
  action?: ReactNode;
}

/** What a tab says when it has nothing to show. */
export const PanelNotice = ({ Icon, children, text, action }: PanelNoticeProps) => (
  <div className="flex flex-1 flex-col items-center justify-center gap-1 p-6 text-center text-balance">
    <Icon size={22} strokeWidth={1.5} className="mb-1 text-ink-400" aria-hidden="true" />
    <p className="text-ink-700">{children}</p>
    {text && <p className="text-ink-500">{text}</p>}
    {action && <div className="pt-3">{action}</div>}
  </div>
);
