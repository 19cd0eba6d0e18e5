import { useCallback, useState } from 'react';

const PORTION = 50;
/** The next portion is there before its place comes into sight. */
const AHEAD = '800px 0px';

/**
 * Draws a long list as far as it has been scrolled to, so that thousands of entries open as quickly as a few.
 * The end is a ref for what stands below the last entry drawn.
 */
export function useShownSoFar<Entry>(entries: readonly Entry[]): {
  shown: readonly Entry[];
  end: (element: Element | null) => void;
} {
  const [count, setCount] = useState(PORTION);
  const end = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setCount((drawn) => drawn + PORTION),
      { scrollMargin: AHEAD },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { shown: entries.length > count ? entries.slice(0, count) : entries, end };
}
