/** The loops that run on the signed-in user's behalf, started and stopped as one. Doing either twice is harmless. */
import { startDesktopControlStreamLoop, stopDesktopControlStreamLoop } from './desktop-control';
import { restartAllSubscriptions, stopAllSubscriptions, stopStaleRunningReconciliationLoop } from './subscriptions';
import { startUserEventStreamLoop, stopUserEventStreamLoop } from './user-events';
import { startWorkspaceReconciliationLoop, stopWorkspaceReconciliationLoop } from './workspace-spawner';

/** The follow-up of running sessions is not among them: the session sync starts it once it knows them. */
export function startUserWork(reason: string): void {
  startDesktopControlStreamLoop();
  startUserEventStreamLoop();
  startWorkspaceReconciliationLoop(reason);
}

export function stopUserWork(reason: string): void {
  stopLoops(reason);
  stopAllSubscriptions();
  stopStaleRunningReconciliationLoop();
}

/** Reopens the same user's streams, each of which keeps the token that it was opened with. */
export function reopenUserStreams(reason: string): void {
  stopLoops(reason);
  startUserWork(reason);
  // Not stopped and subscribed anew: a stopped subscription counts its session as ended.
  restartAllSubscriptions();
}

function stopLoops(reason: string): void {
  stopDesktopControlStreamLoop();
  stopUserEventStreamLoop();
  stopWorkspaceReconciliationLoop(reason);
}
