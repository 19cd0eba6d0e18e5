/*
 * Opens the service's sign-in page in the system browser and tells it where to bring the result.
 * The usual way back is the loopback server; openLogin falls back to an application link when that
 * server or the page cannot be opened. The state in the address ties an answer to the attempt that
 * waits here.
 */
import { system } from '../../../platform';
import { reportHandled } from '../../../shared/report-handled';
import { BACKEND_URL } from '../../config';
import { authCallbackAttempt, closeAuthCallbackServer, startAuthCallbackServer } from './callback-server';

const CANNOT_OPEN = 'Unable to open sign-in. Please try again.';
const APP_CALLBACK = 'kavu://auth-callback';

const openSignInPage = (callbackUrl: string, state: string, provider = ''): Promise<void> =>
  system.openAddress(
    `${BACKEND_URL}/auth/login?callback=${encodeURIComponent(callbackUrl)}&state=${encodeURIComponent(state)}${provider}`,
  );

/** Opens the sign-in page; where no local server can take its result, the result comes back as an application link. */
export async function openLogin(): Promise<void> {
  try {
    const callback = await startAuthCallbackServer();
    if (!callback) return;
    console.info('[auth] Opening login page');
    await openSignInPage(callback.callbackUrl, callback.state);
  } catch (error) {
    reportHandled(error);
    console.warn('[auth] Loopback login unavailable; opening state-bound app callback');
    await openLoginWithAppCallback();
  }
}

async function openLoginWithAppCallback(): Promise<void> {
  // Closing also cancels the attempt, so it has to come before begin; the other way round the
  // fresh state would be lost.
  closeAuthCallbackServer();
  const state = authCallbackAttempt.begin();
  try {
    await openSignInPage(APP_CALLBACK, state);
  } catch (error) {
    reportHandled(error);
    authCallbackAttempt.cancel(state);
    throw new Error(CANNOT_OPEN);
  }
}

export async function openProviderLogin(provider: unknown): Promise<void> {
  // The value goes unencoded into the query, so only these two literals get through.
  if (provider !== 'google' && provider !== 'apple') throw new Error('Unsupported auth provider');
  const callback = await startAuthCallbackServer();
  if (!callback) return;
  try {
    await openSignInPage(callback.callbackUrl, callback.state, `&provider=${provider}`);
  } catch (error) {
    reportHandled(error);
    closeAuthCallbackServer();
    throw new Error(CANNOT_OPEN);
  }
}
