/**
 * The end of the application. The first quit request is held back until everything that we started has
 * stopped, in a fixed order; every later request passes at once. A service that fails or hangs is left behind:
 * what it leaves running is cleaned up at the next start.
 */
import { app } from '../platform';
import { reportHandled } from '../shared/report-handled';
import { endUserWork, stopUserWork } from './libs/user-work';

const QUIT_LIMIT_MS = 10_000;

let quitting = false;

/** True from the first quit request on: nothing new may start. */
export const isQuitting = (): boolean => quitting;

/** `removeAuthListener` comes first, so that the stops trigger nothing in that listener. */
export function installQuitHandler(removeAuthListener: () => void): void {
  app.onBeforeQuit(() => {
    if (quitting) return true;
    quitting = true;
    removeAuthListener();
    stopUserWork('app-quit-login');
    void endInTime().then(() => app.quit());
    return false;
  });
}

async function endInTime(): Promise<void> {
  let limit: NodeJS.Timeout | undefined;
  const outOfTime = new Promise<void>((resolve) => {
    limit = setTimeout(() => {
      console.warn('[quit] Not everything stopped in time; leaving it behind');
      resolve();
    }, QUIT_LIMIT_MS);
  });
  const ended = endUserWork(true).catch((error) => reportHandled(error));
  await Promise.race([ended, outOfTime]);
  clearTimeout(limit);
}
