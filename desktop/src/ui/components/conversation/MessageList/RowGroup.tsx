import { type ReactNode, type RefObject, startTransition, useEffect, useRef, useState } from 'react';

/** Rows have their real heights before they can be seen, so that none changes in sight. */
const AHEAD_PX = 3000;
const canWait = typeof IntersectionObserver !== 'undefined';

interface RowGroupProps {
  /** Some of its rows are seen at once, and only those are drawn at first. */
  isSeenFirst: boolean;
  /** About how high its rows are together. */
  height: number;
  rows: (areAllDrawn: boolean) => ReactNode;
  scrollContainerRef: RefObject<HTMLElement | null>;
}

/** Neighbouring rows of a long transcript. They are drawn as the reader comes near, and stay. */
export function RowGroup({ isSeenFirst, height, rows, scrollContainerRef }: RowGroupProps) {
  const group = useRef<HTMLDivElement>(null);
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
  return (
    <div
      ref={group}
      style={drawn === 'none' ? { height } : undefined}
      // By itself the browser lays a row out only once it has come into the scroll area.
      className={isNear ? '*:[content-visibility:visible]!' : undefined}
    >
      {drawn !== 'none' && rows(drawn === 'all')}
    </div>
  );
}
