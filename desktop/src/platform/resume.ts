import type { Undo } from './types';

const INTERVAL_MS = 2000;
const ASLEEP_MS = 10_000;

/**
 * Tells of every return from sleep. While the machine sleeps no timer runs but the clock goes on, on every
 * operating system; a clock that somebody sets forward looks the same and does no harm.
 */
export function watchResume(onResume: () => void): Undo {
  let last = Date.now();
  const timer = setInterval(() => {
    const now = Date.now();
    const slept = now - last > INTERVAL_MS + ASLEEP_MS;
    last = now;
    if (slept) onResume();
  }, INTERVAL_MS);
  timer.unref();
  return () => clearInterval(timer);
}
