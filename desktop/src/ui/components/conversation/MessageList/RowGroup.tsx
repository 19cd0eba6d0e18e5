import { memo, type RefObject, startTransition, useCallback, useEffect, useRef, useState } from 'react';
import { estimateMessageHeight } from './estimate-height';
import { Rows, type RowsProps } from './Rows';

/** Rows have their real heights before they can be seen, so that none changes in sight. */
const AHEAD_PX = 3000;
/** What is farther away than this gives its memory back. */
const FAR_PX = 15_000;
const canWait = typeof IntersectionObserver !== 'undefined';

interface RowGroupProps extends RowsProps {
  scrollContainerRef: RefObject<HTMLElement | null>;
}

/**
 * Neighbouring rows of a long transcript. They are drawn as the reader comes near. Far away from them only their
 * height stays, unless the reader has left something open, selected or focused there.
 */
export const RowGroup = memo(function RowGroup({ scrollContainerRef, ...rows }: RowGroupProps) {
  const group = useRef<HTMLDivElement>(null);
  /** Some of its rows are seen at once, and only those are drawn at first. */
  const isSeenFirst = rows.firstDrawn < rows.keys.length;
  const [isNear, setNear] = useState(isSeenFirst || !canWait);
  const [drawn, setDrawn] = useState<'none' | 'some' | 'all'>(canWait ? (isSeenFirst ? 'some' : 'none') : 'all');
  const [keptHeight, setKeptHeight] = useState<number | null>(null);
  const isFar = useRef(false);
  const release = useCallback(() => {
    const element = group.current!;
    const isDrawn = element.querySelector('[data-message-key]') !== null;
    if (!isFar.current || !isDrawn || isInUse(element)) return;
    const height = element.offsetHeight;
    startTransition(() => {
      setKeptHeight(height);
      setDrawn('none');
    });
  }, []);
  // A reader who hurries is far away again before the rows have been drawn.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each drawing counts
  useEffect(release, [drawn, release]);

  // The scroll area lies around the list, so its element is there only after the first drawing.
  useEffect(() => {
    if (!canWait) return;
    const element = group.current!;
    const notice = (entries: IntersectionObserverEntry[]) => {
      const { isIntersecting } = entries.at(-1)!;
      startTransition(() => {
        setNear(isIntersecting);
        if (isIntersecting) setDrawn('all');
      });
    };
    const noticeFar = (entries: IntersectionObserverEntry[]) => {
      isFar.current = !entries.at(-1)!.isIntersecting;
      release();
    };
    const root = scrollContainerRef.current;
    const observers = [
      new IntersectionObserver(notice, { root, rootMargin: `${AHEAD_PX}px 0px` }),
      new IntersectionObserver(noticeFar, { root, rootMargin: `${FAR_PX}px 0px` }),
    ];
    for (const observer of observers) observer.observe(element);
    return () => {
      for (const observer of observers) observer.disconnect();
    };
  }, [scrollContainerRef, release]);

  const height = keptHeight ?? rows.messages.reduce((sum, message) => sum + estimateMessageHeight(message), 0);
  return (
    <div
      ref={group}
      // By itself the browser lays a group out only once it has come into the scroll area.
      style={{ contentVisibility: isNear ? undefined : 'auto', containIntrinsicHeight: `auto ${height}px` }}
    >
      {drawn === 'none' ? (
        <div style={{ height }} />
      ) : (
        <Rows {...rows} firstDrawn={drawn === 'all' ? 0 : rows.firstDrawn} />
      )}
    </div>
  );
}, haveSameContent);

const OPEN = '[aria-expanded=true], details[open], audio, video, [data-decision]';

/** Drawing it anew would lose what the reader has done there. */
function isInUse(element: Element): boolean {
  const selection = getSelection();
  return (
    element.contains(document.activeElement) ||
    element.querySelector(OPEN) !== null ||
    (selection !== null && !selection.isCollapsed && selection.containsNode(element, true))
  );
}

/** The lists are cut anew at each drawing, mostly with the same messages in them. */
function haveSameContent(before: RowGroupProps, after: RowGroupProps): boolean {
  const names = Object.keys(after) as (keyof RowGroupProps)[];
  return names.every((name) => isSame(before[name], after[name]));
}

const isSame = (one: unknown, other: unknown): boolean =>
  one === other ||
  (Array.isArray(one) &&
    Array.isArray(other) &&
    one.length === other.length &&
    one.every((entry, index) => entry === other[index]));
