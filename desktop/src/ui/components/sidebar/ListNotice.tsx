import type { ReactNode } from 'react';

interface ListNoticeProps {
  title: string;
  text?: string;
  /** The next step, where there is one. */
  action?: ReactNode;
}

/** What a sidebar list says when it has no rows. */
export const ListNotice = ({ title, text, action }: ListNoticeProps) => (
  <div className="flex flex-col items-center gap-1 px-4 py-8 text-center text-balance">
    <p className="font-medium text-ink-700">{title}</p>
    {text && <p className="text-sm text-ink-500">{text}</p>}
    {action && <div className="pt-2">{action}</div>}
  </div>
);
