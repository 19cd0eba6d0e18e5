import { mergeClassNames } from './mergeClassNames';

interface CountBadgeProps {
  count: number;
  /** What is counted, for people who do not see the place of the badge ("3 unread"). */
  label?: string;
  className?: string;
}

const badgeText = (count: number): string => (count > 99 ? '99+' : String(count));

/** A small count; nothing while there is nothing to count. */
export function CountBadge({ count, label, className }: CountBadgeProps) {
  if (count <= 0) return null;
  return (
    <span
      className={mergeClassNames(
        'inline-flex h-4 min-w-4 items-center justify-center rounded-full bg-accent px-1 text-[10px] leading-none font-semibold text-on-accent tabular-nums',
        className,
      )}
    >
      {badgeText(count)}
      {label && <span className="sr-only"> {label}</span>}
    </span>
  );
}
