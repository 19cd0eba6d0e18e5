import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { skippedWhileFar } from './useNearness';

/** Rows are in place before they can be seen, so that none changes its height in sight. */
const AHEAD_PX = 3000;
const canWait = typeof IntersectionObserver !== 'undefined';

interface RowGroupProps {
  isNear: boolean;
  /** About how high its rows are together. */
  height: number;
  rows: () => ReactNode;
  scrollContainerRef: RefObject<HTMLElement | null>;
}

/** Neighbouring rows of a long transcript. They are put in place as the user comes near, and stay. */
export function RowGroup({ isNear, height, rows, scrollContainerRef }: RowGroupProps) {
  const space = useRef<HTMLDivElement>(null);
  const [isPlaced, setPlaced] = useState(isNear || !canWait);
  // The scroll area lies around the list, so its element is there only after the first drawing.
  useEffect(() => {
    if (isPlaced || !space.current) return;
    const observer = new IntersectionObserver((entries) => entries.at(-1)!.isIntersecting && setPlaced(true), {
      root: scrollContainerRef.current,
      rootMargin: `${AHEAD_PX}px 0px`,
    });
    observer.observe(space.current);
    return () => observer.disconnect();
  }, [isPlaced, scrollContainerRef]);
  return isPlaced ? <div>{rows()}</div> : <div ref={space} style={skippedWhileFar(height)} />;
}
