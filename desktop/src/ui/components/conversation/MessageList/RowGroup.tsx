import { memo, type RefObject, startTransition, useEffect, useRef, useState } from 'react';
import { estimateMessageHeight } from './estimate-height';
import { Rows, type RowsProps } from './Rows';

/** Rows have their real heights before they can be seen, so that none changes in sight. */
const AHEAD_PX = 3000;
const canWait = typeof IntersectionObserver !== 'undefined';

interface RowGroupProps extends RowsProps {
  scrollContainerRef: RefObject<HTMLElement | null>;
}

/** Neighbouring rows of a long transcript. They are drawn as the reader comes near, and stay. */
export const RowGroup = memo(function RowGroup({ scrollContainerRef, ...rows }: RowGroupProps) {
  const group = useRef<HTMLDivElement>(null);
  /** Some of its rows are seen at once, and only those are drawn at first. */
  const isSeenFirst = rows.firstDrawn < rows.keys.length;
  const [isNear, setNear] = useState(isSeenFirst || !canWait);
  const [drawn, setDrawn] = useState<'none' | 'some' | 'all'>(canWait ? (isSeenFirst ? 'some' : 'none') : 'all');
  // The scroll area lies around the list, so its element is there only after the first drawing.
  useEffect(() => {
    if (!canWait) return;
    const notice = (entries: IntersectionObserverEntry[]) => {
      const { isIntersecting } = entries.at(-1)!;
      startTransition(() => {
        setNear(isIntersecting);
        if (isIntersecting) setDrawn('all');
      });
    };
    const observer = new IntersectionObserver(notice, {
      root: scrollContainerRef.current,
      rootMargin: `${AHEAD_PX}px 0px`,
    });
    observer.observe(group.current!);
    return () => observer.disconnect();
  }, [scrollContainerRef]);

  const height = rows.messages.reduce((sum, message) => sum + estimateMessageHeight(message), 0);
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
