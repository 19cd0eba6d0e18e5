import { type MouseEvent, useState } from 'react';

/** Longer than the pause within a double click. */
const DOUBLE_CLICK_MS = 600;

/**
 * For the click capture of what takes the place of something clicked, or asks for a decision: the second half of a
 * double click was meant for what stood there before, and must not answer this.
 */
export function useStrayClickGuard(): (event: MouseEvent) => void {
  const [shownAt] = useState(() => performance.now());
  return (event) => {
    if (event.detail < 2 || performance.now() - shownAt >= DOUBLE_CLICK_MS) return;
    event.stopPropagation();
    // Else a button would still send its form.
    event.preventDefault();
  };
}
