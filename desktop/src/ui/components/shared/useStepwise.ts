import { useEffect, useState } from 'react';

const A_STEP = 40;

/** How many parts of something long are drawn: all at once, or more whenever the page has nothing else to do. */
export function useStepwise(total: number, isGradual = true): number {
  const [drawn, setDrawn] = useState(A_STEP);
  useEffect(() => {
    if (!isGradual || drawn >= total) return;
    const step = requestIdleCallback(() => setDrawn(drawn + A_STEP));
    return () => cancelIdleCallback(step);
  }, [isGradual, drawn, total]);
  return isGradual ? drawn : total;
}
