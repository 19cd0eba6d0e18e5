/** The loops that run on the signed-in user's behalf, started and stopped as one. Doing either twice is harmless. */
import { startDesktopControlStreamLoop, stopDesktopControlStreamLoop } from './desktop-control';
import { stopAllSubscriptions, stopStaleRunningReconciliationLoop } from './subscriptions';
import { startUserEventStreamLoop, stopUserEventStreamLoop } from './user-events';
import { startWorkspaceReconciliationLoop, stopWorkspaceReconciliationLoop } from './workspace-spawner';

/** The follow-up of running sessions is not among them: the session sync starts it once it knows them. */
export function startUserWork(reason: string): void {
  startDesktopControlStreamLoop();
  startUserEventStreamLoop();
  startWorkspaceReconciliationLoop(reason);
}

/** Keep the stale loop when the same user's streams are only reopened. */
export function stopUserWork(reason: string, { staleLoop = true } = {}): void {
  stopDesktopControlStreamLoop();
  stopUserEventStreamLoop();
  stopAllSubscriptions();
  stopWorkspaceReconciliationLoop(reason);
  if (staleLoop) stopStaleRunningReconciliationLoop();
}
