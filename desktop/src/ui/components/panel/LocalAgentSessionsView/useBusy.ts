import { useCallback, useRef, useState } from 'react';

/** One request at a time: whether it is under way, and how to begin it; what comes meanwhile is not done. */
export function useBusy(): [isBusy: boolean, run: (request: () => Promise<unknown>) => Promise<void>] {
  const [isBusy, setBusy] = useState(false);
  const underWay = useRef(false);
  const run = useCallback(async (request: () => Promise<unknown>) => {
    if (underWay.current) return;
    underWay.current = true;
    setBusy(true);
    try {
      await request();
    } finally {
      underWay.current = false;
      setBusy(false);
    }
  }, []);
  return [isBusy, run];
}
