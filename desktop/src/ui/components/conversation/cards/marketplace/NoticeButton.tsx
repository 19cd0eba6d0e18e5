import { ArrowRight } from 'lucide-react';
import type { ReactNode } from 'react';

interface NoticeButtonProps {
  name: string;
  /** What it is about, with its icon. */
  kind: ReactNode;
  version: string;
  title: string;
  children?: ReactNode;
  action: string;
  onClick: () => void;
}

/** A notice of the marketplace in a message. A press anywhere on it leads to its subject. */
export const NoticeButton = (props: NoticeButtonProps) => (
  <div className="relative flex w-72 max-w-full flex-col gap-1.5 rounded-lg border border-line bg-panel-card p-3 text-sm text-ink-600 transition-colors hover:bg-panel-card-hover">
    <p className="flex items-center gap-1.5 text-xs font-medium text-ink-500">
      {props.kind}
      <span className="ml-auto">{props.version}</span>
    </p>
    <p className="line-clamp-2 text-base font-semibold wrap-anywhere text-ink-900">{props.title}</p>
    {props.children}
    <button
      type="button"
      aria-label={props.name}
      onClick={props.onClick}
      className="flex items-center gap-1 self-start rounded-xs font-medium text-accent after:absolute after:inset-0"
    >
      {props.action}
      <ArrowRight size={12} aria-hidden="true" />
    </button>
  </div>
);
