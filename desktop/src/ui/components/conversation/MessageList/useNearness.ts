import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';

/** The browser's word that it has begun to lay an element out, well before it comes into sight. */
const NEAR = 'contentvisibilityautostatechange';
const tellsNearness = typeof document !== 'undefined' && `on${NEAR}` in document.documentElement;

/** Leaves an element out of the layout while it is out of sight; about so high is the room that it takes meanwhile. */
export const skippedWhileFar = (height: number): CSSProperties => ({
  contentVisibility: 'auto',
  containIntrinsicHeight: `auto ${height}px`,
});

/** Whether an element with that style has ever been near. What has been drawn stays, with all that the user did there. */
export function useNearness(element: RefObject<HTMLElement | null>, initially: boolean): boolean {
  const [isNear, setNear] = useState(initially || !tellsNearness);
  useLayoutEffect(() => {
    const target = element.current;
    if (isNear || !target) return;
    const notice = (event: Event) => {
      if (event.target === target && !(event as Event & { skipped: boolean }).skipped) setNear(true);
    };
    target.addEventListener(NEAR, notice);
    return () => target.removeEventListener(NEAR, notice);
  }, [element, isNear]);
  return isNear;
}
