import { useEffect } from 'react';

/** Runs `action` at once and then at every interval, only while the page is visible and `enabled` is on. */
export function useVisiblePoll(action: () => void, intervalMs: number, enabled = true): void {
  useEffect(() => {
    if (!enabled) return;
    let timer: ReturnType<typeof setInterval> | undefined;
    const restart = () => {
      clearInterval(timer);
      if (document.hidden) return;
      action();
      timer = setInterval(action, intervalMs);
    };
    restart();
    document.addEventListener('visibilitychange', restart);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', restart);
    };
  }, [action, intervalMs, enabled]);
}
