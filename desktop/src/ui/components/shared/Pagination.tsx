/*
 * Renders previous and next buttons around the page numbers that `paginationItems` picks for the
 * current position. The page is the caller's state: a click only reports the wanted number, and
 * the row changes once `current` does.
 */
import { Button } from './Button';
import { mergeClassNames } from './mergeClassNames';
import { paginationItems } from './pagination-items';

interface PaginationProps {
  label: string;
  /**
   * Counted from 1, like the numbers on the buttons.
   */
  current: number;
  count: number;
  onChange: (page: number) => void;
}

/** The way through a list that comes page by page; nothing where there is only one. */
export function Pagination({ label, current, count, onChange }: PaginationProps) {
  if (count <= 1) return null;
  // The limits are checked on the target page: on page 1 of 5 "Previous" aims at 0 and is
  // disabled, on page 5 "Next" aims at 6 and is too.
  const step = (word: string, page: number) => (
    <Button variant="ghost" size="sm" disabled={page < 1 || page > count} onClick={() => onChange(page)}>
      {word}
    </Button>
  );
  // Items that aren't numbers stand for gaps and are drawn as an ellipsis. Each item is its own
  // React key, so two gaps need different values.
  return (
    <nav aria-label={label} className="flex flex-wrap items-center gap-0.5">
      {step('Previous', current - 1)}
      {paginationItems(current, count).map((item) =>
        typeof item === 'number' ? (
          <Button
            key={item}
            variant="ghost"
            size="none"
            aria-label={`Page ${item}`}
            aria-current={item === current ? 'page' : undefined}
            onClick={() => onChange(item)}
            className={mergeClassNames(
              'h-7 min-w-7 px-1.5 text-sm tabular-nums',
              item === current && 'bg-surface-tertiary text-ink-900 forced-colors:border',
            )}
          >
            {item}
          </Button>
        ) : (
          <span key={item} className="px-1 text-ink-500">
            …
          </span>
        ),
      )}
      {step('Next', current + 1)}
    </nav>
  );
}
