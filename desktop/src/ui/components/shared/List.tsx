import type { ReactNode } from 'react';
import { currentMark } from './current-mark';
import { handFocusToNeighbour } from './focus-handover';
import { mergeClassNames } from './mergeClassNames';

/** Entries below each other on one sheet: devices, keys, files, payments. */
export const List = ({ label, children }: { label: string; children: ReactNode }) => (
  <ul aria-label={label} className="divide-y divide-line overflow-clip rounded-lg border border-line">
    {children}
  </ul>
);

interface ListItemProps {
  /** A picture or an icon. */
  icon?: ReactNode;
  title: ReactNode;
  detail?: ReactNode;
  /** A state, an amount, or the entry's own controls. */
  end?: ReactNode;
  /** Opens the entry; the controls at its end stay their own. */
  onOpen?: () => void;
  isCurrent?: boolean;
}

export function ListItem({ icon, title, detail, end, onOpen, isCurrent }: ListItemProps) {
  const text = (
    <>
      {icon && <span className="flex shrink-0 text-ink-500">{icon}</span>}
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium text-ink-800">{title}</span>
        {detail && <span className="block truncate text-sm text-ink-500">{detail}</span>}
      </span>
    </>
  );
  const look = 'flex min-h-12 min-w-0 flex-1 items-center gap-3 px-3 py-2 text-left';
  return (
    <li
      ref={handFocusToNeighbour}
      className={mergeClassNames('relative flex items-center', isCurrent && `bg-accent/6 ${currentMark.atSide}`)}
    >
      {onOpen ? (
        <button
          type="button"
          aria-current={isCurrent ? 'true' : undefined}
          onClick={onOpen}
          className={`${look} -outline-offset-2 hover:bg-surface-secondary`}
        >
          {text}
        </button>
      ) : (
        <div className={look}>{text}</div>
      )}
      {end && <div className="flex shrink-0 items-center gap-2 pr-3 text-ink-600">{end}</div>}
    </li>
  );
}
