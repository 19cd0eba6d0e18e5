/** What may have gone stale while the computer slept, moved or showed another window is looked at again. */
import { app } from '../platform';
import { dropOldConnections, isConnectedFrom } from './libs/backend-client';
import { currentSessionStore } from './libs/session-runtime';
import { reconnectUserWork, resumeUserWork, tellWindowFocus } from './libs/user-work';

export function followResumeAndFocus(): void {
  app.onResume(() => {
    console.log('[power] System resumed; nudging remote clients and reconciliation');
    replaceConnections('resume');
    resumeUserWork();
  });
  app.onNetworkLeft((addresses) => {
    // Containers and virtual machines have networks of their own, which come and go with them.
    if (isConnectedFrom(addresses)) replaceConnections('network left');
  });
  app.onWindowFocus(tellWindowFocus);
}

function replaceConnections(reason: string): void {
  if (currentSessionStore()) reconnectUserWork(reason);
  dropOldConnections();
}
