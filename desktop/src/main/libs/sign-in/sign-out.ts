import { clearSession } from '../auth';
import { stopUserWork } from '../user-work';
import { closeAuthCallbackServer } from './callback-server';
import { dropHeldSession } from './complete-sign-in';
import { cancelPasswordReset } from './first-party-flows';

/** Stops what runs for the user, then forgets the session. Fails, still signed in, when the account's clean-up fails. */
export async function signOut(): Promise<void> {
  closeAuthCallbackServer();
  dropHeldSession();
  cancelPasswordReset();
  stopUserWork('auth-clear-session');
  await clearSession('logout');
}
