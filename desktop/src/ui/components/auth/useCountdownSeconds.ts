import { useEffect, useReducer } from 'react';

export const secondsUntil = (time: number): number => Math.max(0, Math.ceil((time - Date.now()) / 1000));

/** The whole seconds that are left until a time, counting down by themselves. */
export function useCountdownSeconds(time: number): number {
  const [, readClock] = useReducer((count: number) => count + 1, 0);

  useEffect(() => {
    if (!secondsUntil(time)) return;
    const timer = setInterval(() => {
      readClock();
      if (!secondsUntil(time)) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [time]);

  return secondsUntil(time);
}
