import { reportHandled } from '../../../shared/report-handled';
import { pushToMainWindow } from '../../main-window';
import type { AuthStateChangeEvent } from '../auth';
import { inBackground } from '../background';
import { refreshLocalBrokerUser } from '../local-broker';
import { getSessionStore } from '../session-hub';
import { buildExecutingSessionCallbacks, subscribeToExecutingSession } from '../subscriptions';
import { reopenUserStreams, stopUserWork } from '../user-work';
import { setWorkspaceSpawnerShuttingDown, updateRemoteClientUserTokens } from '../workspace-spawner';
import { registerCurrentDesktopDevice } from './device-registration';
import { resumeOwedStartup } from './startup';

/** Installed by the start sequence as the listener for sign-ins, refreshes and the end of a session. */
export function handleAuthStateChange(event: AuthStateChangeEvent): void {
  refreshLocalBrokerUser();
  if (event.type === 'session-cleared') {
    // A sign-out has stopped everything itself, before its clean-up.
    if (event.reason === 'refresh_failed') handleExpiry();
    return;
  }
  setWorkspaceSpawnerShuttingDown(false);
  inBackground(registerCurrentDesktopDevice(event.accessToken), '[auth] Device registration failed:');
  updateRemoteClientUserTokens(event.accessToken);
  if (event.reason !== 'refresh') return;
  pushToMainWindow('auth-session-updated');
  void restartAuthDependentStreams('token refresh');
  resumeOwedStartup();
}

function handleExpiry(): void {
  setWorkspaceSpawnerShuttingDown(true);
  stopUserWork('auth-refresh-failed');
  pushToMainWindow('auth-expired');
}

/** Opens the user's streams anew under the refreshed token, and follows running sessions that nobody follows. Never fails. */
export async function restartAuthDependentStreams(reason: string): Promise<void> {
  console.info(`[auth] Restarting auth-dependent streams after ${reason}`);
  reopenUserStreams(`auth-restart:${reason}`);
  try {
    const store = await getSessionStore();
    const callbacks = buildExecutingSessionCallbacks('auth-refresh');
    for (const { id, status } of store.listSessions()) {
      if (status !== 'running') continue;
      inBackground(subscribeToExecutingSession(store, id, callbacks), `[auth-refresh] Failed to resubscribe to ${id}:`);
    }
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/authenticated-bootstrap/auth-reactions:1');
    console.error('[auth] Failed to restart executing session subscriptions:', error);
  }
}
