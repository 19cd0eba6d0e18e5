import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { mergeClassNames } from './mergeClassNames';

const tones = {
  error: { look: 'bg-error/8 text-error', Icon: CircleAlert },
  warning: { look: 'bg-warning/10 text-warning', Icon: TriangleAlert },
  success: { look: 'bg-success/10 text-success', Icon: CircleCheck },
  info: { look: 'bg-ink-900/5 text-ink-700', Icon: Info },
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
  const { look, Icon } = tones[tone];
  return (
    <div
      role={tone === 'error' ? 'alert' : 'status'}
      className={mergeClassNames(
        'flex animate-appear items-start gap-2 rounded-md px-3 py-2 text-base break-words',
        look,
        className,
      )}
    >
      <Icon size={14} className="mt-[3px] shrink-0" aria-hidden="true" />
      <div className="min-w-0 flex-1">{children}</div>
      {action}
    </div>
  );
}
