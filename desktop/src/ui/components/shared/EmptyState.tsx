import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { mergeClassNames } from './mergeClassNames';

interface EmptyStateProps {
  title: string;
  /** What it means, or why it is so. */
  text?: string;
  Icon?: LucideIcon;
  /** The next step, where there is one. */
  action?: ReactNode;
  /** Takes all the room that there is, and stands in its middle. */
  fill?: boolean;
  /** Stands for a whole page; its title is the page's heading. */
  isPage?: boolean;
}

/** What a list or a view says when it has nothing to show. A sentence alone is a quiet one. */
export function EmptyState({ title, text, Icon, action, fill, isPage }: EmptyStateProps) {
  const Title = isPage ? 'h1' : 'p';
  return (
    <div
      role="status"
      className={mergeClassNames(
        'flex flex-col items-center gap-1 px-4 py-8 text-center text-balance text-ink-500',
        (fill || isPage) && 'size-full flex-1 justify-center overflow-auto',
      )}
    >
      {Icon && <Icon size={22} strokeWidth={1.5} className="mb-1 shrink-0 text-ink-400" aria-hidden="true" />}
      <Title
        className={mergeClassNames(
          (text || action) && 'font-medium text-ink-700',
          isPage && 'text-lg font-semibold text-ink-800',
        )}
      >
        {title}
      </Title>
      {text && <p className="max-w-full text-sm [overflow-wrap:anywhere]">{text}</p>}
      {action && <div className="pt-2">{action}</div>}
    </div>
  );
}
