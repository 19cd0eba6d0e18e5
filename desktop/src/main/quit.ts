/**
 * The end of the application. The first quit request is held back until everything that we started has
 * stopped, in a fixed order; every later request passes at once. A step that fails or hangs is left behind:
 * what it leaves running is cleaned up at the next start.
 */
import { app } from '../platform';
import { reportHandled } from '../shared/report-handled';
import { stopDesktopControlStreamLoop } from './libs/desktop-control';
import { stopLocalBroker } from './libs/local-broker';
import { stopAllSubscriptions, stopStaleRunningReconciliationLoop } from './libs/subscriptions';
import { stopUserEventStreamLoop } from './libs/user-events';
import { stopAllWeChatBridges } from './libs/wechat-bridge-spawner';
import { stopAllWhatsAppBridges } from './libs/whatsapp-bridge-spawner';
import {
  killAllWorkspaces,
  setWorkspaceSpawnerShuttingDown,
  stopWorkspaceReconciliationLoop,
} from './libs/workspace-spawner';

const QUIT_LIMIT_MS = 10_000;

let quitting = false;

/** True from the first quit request on: nothing new may start. */
export const isQuitting = (): boolean => quitting;

/** `removeAuthListener` comes first, so that the stops trigger nothing in that listener. */
export function installQuitHandler(removeAuthListener: () => void): void {
  const steps: (() => unknown)[] = [
    () => setWorkspaceSpawnerShuttingDown(true),
    removeAuthListener,
    stopUserEventStreamLoop,
    stopDesktopControlStreamLoop,
    stopAllSubscriptions,
    () => stopWorkspaceReconciliationLoop('app-quit-login'),
    stopStaleRunningReconciliationLoop,
    stopLocalBroker,
    killAllWorkspaces,
    stopAllWhatsAppBridges,
    stopAllWeChatBridges,
  ];
  app.onBeforeQuit(() => {
    if (quitting) return true;
    quitting = true;
    void stopInOrder(steps).then(() => app.quit());
    return false;
  });
}

async function stopInOrder(steps: (() => unknown)[]): Promise<void> {
  let limit: NodeJS.Timeout | undefined;
  const outOfTime = new Promise<void>((resolve) => {
    limit = setTimeout(() => {
      console.warn('[quit] Not everything stopped in time; leaving it behind');
      resolve();
    }, QUIT_LIMIT_MS);
  });
  await Promise.race([runSteps(steps), outOfTime]);
  clearTimeout(limit);
}

async function runSteps(steps: (() => unknown)[]): Promise<void> {
  for (const step of steps) {
    try {
      await step();
    } catch (error) {
      reportHandled(error, 'desktop/src/main/quit:1');
      console.error('[quit] A part of the application did not stop:', error);
    }
  }
}
