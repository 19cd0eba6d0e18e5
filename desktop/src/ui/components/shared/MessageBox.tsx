import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { mergeClassNames } from './mergeClassNames';

const tones = {
  error: { sheet: 'bg-error/9', mark: 'text-error', Icon: CircleAlert },
  warning: { sheet: 'bg-warning/12', mark: 'text-warning', Icon: TriangleAlert },
  success: { sheet: 'bg-success/10', mark: 'text-success', Icon: CircleCheck },
  info: { sheet: 'bg-ink-900/5', mark: 'text-ink-500', Icon: Info },
};

interface MessageBoxProps {
  tone: keyof typeof tones;
  children: ReactNode;
  /** The next step, at the end of the box. */
  action?: ReactNode;
  className?: string;
}

/** A sentence about what has happened, told by shape as well as by colour. Errors are announced at once. */
export function MessageBox({ tone, children, action, className }: MessageBoxProps) {
  const { sheet, mark, Icon } = tones[tone];
  return (
    <div
      role={tone === 'error' ? 'alert' : 'status'}
      className={mergeClassNames(
        'flex animate-appear items-start gap-2 rounded-lg px-3 py-2 text-base break-words text-ink-800',
        sheet,
        className,
      )}
    >
      <Icon size={14} className={mergeClassNames('mt-[3px] shrink-0', mark)} aria-hidden="true" />
      <div className="min-w-0 flex-1">{children}</div>
      {action}
    </div>
  );
}
