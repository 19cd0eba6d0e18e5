import { pushToMainWindow } from '../../main-window';
import type { AuthStateChangeEvent } from '../auth';
import { inBackground } from '../background';
import { reconnectUserWork, stopUserWork, tellAuthChange } from '../user-work';
import { registerCurrentDesktopDevice } from './device-registration';
import { resumeOwedStartup } from './startup';

/** Installed by the start sequence as the listener for sign-ins, refreshes and the end of a session. */
export function handleAuthStateChange(event: AuthStateChangeEvent): void {
  tellAuthChange(event);
  if (event.type === 'session-updated') {
    inBackground(registerCurrentDesktopDevice(event.accessToken), '[auth] Device registration failed:');
    if (event.reason === 'refresh') handleRefresh();
  } else if (event.reason === 'refresh_failed') {
    // A sign-out has stopped everything itself, before its clean-up.
    stopUserWork('auth-refresh-failed');
    pushToMainWindow('auth-expired');
  }
}

/** A connection keeps the token that it was opened with. */
function handleRefresh(): void {
  pushToMainWindow('auth-session-updated');
  console.info('[auth] Restarting auth-dependent streams after token refresh');
  reconnectUserWork('auth-restart:token refresh');
  resumeOwedStartup();
}
