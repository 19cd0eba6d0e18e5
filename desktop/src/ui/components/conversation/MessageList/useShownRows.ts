import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { SessionMessage } from '../../../../shared/types';
import { estimateMessageHeight } from './estimate-height';

const FIRST_ROWS = 60;
const MORE_ROWS = 60;
/** How far above the view rows are put in place. */
const AHEAD_PX = 3000;

export interface ShownRows {
  /** Rows before this position are one empty space of about their height. */
  first: number;
  spaceBefore: number;
  /** The element of that space. */
  spaceRef: RefObject<HTMLDivElement | null>;
}

/**
 * A long transcript opens with its last rows. The ones before them are put in place as the user comes near, or all
 * that it takes at once where the user jumps.
 */
export function useShownRows(
  messages: readonly SessionMessage[],
  keys: readonly string[],
  scrollContainerRef: RefObject<HTMLElement | null>,
): ShownRows {
  const spaceRef = useRef<HTMLDivElement>(null);
  // Known by its key, since older pages are put in front.
  const [firstKey, setFirstKey] = useState(() => keys.at(-FIRST_ROWS) ?? keys[0]);
  const held = firstKey === undefined ? -1 : keys.indexOf(firstKey);
  const first = held < 0 ? Math.max(0, keys.length - FIRST_ROWS) : held;
  const spaceBefore = useMemo(
    () => messages.slice(0, first).reduce((sum, message) => sum + estimateMessageHeight(message), 0),
    [messages, first],
  );

  const latest = useRef({ messages, keys });
  latest.current = { messages, keys };
  useLayoutEffect(() => {
    const space = spaceRef.current;
    const scroller = scrollContainerRef.current;
    if (first === 0 || !space || !scroller) return;
    const showMore = () => {
      const wanted = scroller.getBoundingClientRect().top - space.getBoundingClientRect().top - AHEAD_PX;
      let position = 0;
      for (let height = 0; position < first; position += 1) {
        height += estimateMessageHeight(latest.current.messages[position]!);
        if (height > wanted) break;
      }
      setFirstKey(latest.current.keys[Math.max(0, Math.min(position, first - MORE_ROWS))]);
    };
    const observer = new IntersectionObserver(([entry]) => entry!.isIntersecting && showMore(), {
      root: scroller,
      rootMargin: `${AHEAD_PX}px 0px`,
    });
    observer.observe(space);
    return () => observer.disconnect();
  }, [first, scrollContainerRef]);

  return { first, spaceBefore, spaceRef };
}
