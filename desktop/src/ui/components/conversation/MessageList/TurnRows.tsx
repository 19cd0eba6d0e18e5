import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** What stays free above the turn, as a share of the view. */
export const TURN_RUNWAY_GAP_RATIO = 0.2;

interface TurnRowsProps {
  /** The newest turn: it has a runway. */
  isCurrent: boolean;
  isRunning: boolean;
  scrollContainerRef: RefObject<HTMLElement | null>;
  children: ReactNode;
}

/**
 * The rows of a turn. The newest one fills most of the view, so that an answer grows downwards into free room, and it
 * never gets lower while its cards fold up. Older turns keep their place in the page, and with it what the user
 * has opened in them.
 */
export function TurnRows({ isCurrent, isRunning, scrollContainerRef, children }: TurnRowsProps) {
  const container = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const heights = useRef({ floor: 0, largest: 0 });
  const [isListDrawn, setListDrawn] = useState(false);

  // The room is there before the view glides to its end.
  useLayoutEffect(() => {
    const scroller = scrollContainerRef.current;
    const turn = container.current;
    if (!isCurrent || !turn || !content.current) return;
    // The scroll area lies around the list, so its element is there only after the list's first drawing.
    if (!scroller) return isListDrawn ? undefined : setListDrawn(true);
    const apply = (change: Partial<typeof heights.current>) => {
      const { floor, largest } = Object.assign(heights.current, change);
      turn.style.minHeight = Math.max(floor, largest) ? `${Math.max(floor, largest)}px` : '';
    };
    const measureFloor = () => {
      const padding = Number.parseFloat(getComputedStyle(scroller).paddingBottom) || 0;
      apply({ floor: Math.max(0, Math.round(scroller.clientHeight * (1 - TURN_RUNWAY_GAP_RATIO) - padding)) });
    };
    measureFloor();
    const stopFloor = onResize(scroller, measureFloor);
    const remember = (height: number) => {
      // A question goes with its answer. Were its room kept, what follows would stand above the view.
      if (turn.querySelector('[data-decision]')) return;
      apply({ largest: Math.max(heights.current.largest, Math.ceil(height)) });
    };
    const stopContent = isRunning && onResize(content.current, remember);
    return () => {
      stopFloor();
      if (stopContent) stopContent();
    };
  }, [isCurrent, isRunning, isListDrawn, scrollContainerRef]);

  useLayoutEffect(() => {
    if (!isCurrent && container.current) container.current.style.minHeight = '';
  }, [isCurrent]);

  return (
    <div ref={container} data-turn-container={isCurrent || undefined}>
      <div ref={content} className="*:[contain-intrinsic-height:auto_var(--usual-height)] *:[content-visibility:auto]">
        {children}
      </div>
    </div>
  );
}

/** Tells the element's height at once and after each change. Returns its undo. */
export function onResize(element: Element, run: (height: number) => void): () => void {
  if (typeof ResizeObserver === 'undefined') return () => {};
  const observer = new ResizeObserver(([entry]) => run(entry!.borderBoxSize[0]!.blockSize));
  observer.observe(element);
  return () => observer.disconnect();
}
