/**
 * Where every way of signing in ends: the session is stored, the page told and the user's work started. On macOS
 * the first session is held in memory until the page has explained the keychain question that storing it raises.
 */
import { singleFlight } from '../../../shared/async';
import type { AuthCallbackPayload } from '../../../shared/types';
import { pushToMainWindow } from '../../main-window';
import { parseTokenPayload, setSession } from '../auth';
import { startPostAuthDesktopSetup } from '../authenticated-bootstrap';
import { bringWindowForward } from '../bring-window-forward';
import { pendingSlot } from '../pending-slot';
import { isSecureStorageWelcomeSeen, markSecureStorageWelcomeSeen } from '../secure-storage-welcome';

export type SignInSource =
  'loopback' | 'deep-link' | 'password' | 'password-signup' | 'email-password' | 'email-code' | 'password-reset';

export interface Session {
  accessToken: string;
  refreshToken: string;
}

const pendingAuthCallbackPayload = pendingSlot<AuthCallbackPayload>();
let pendingSecureStorageSession: Session | null = null;
const acknowledgement = singleFlight<'welcome', { userId: string | null }>();

export const getPendingAuthCallback = pendingAuthCallbackPayload.get;
export const clearPendingAuthCallback = pendingAuthCallbackPayload.clear;

export function dropHeldSession(): void {
  pendingSecureStorageSession = null;
}

export async function handleAuthSession(
  accessToken: string,
  refreshToken: string,
  source: SignInSource,
): Promise<void> {
  const userId = parseTokenPayload(accessToken)?.sub;
  if (!isSecureStorageWelcomeSeen()) {
    pendingSecureStorageSession = { accessToken, refreshToken };
    console.info(`[auth] ${source} session awaiting secure storage approval for user`, userId);
    publishAuthCallback({ success: true, userId, requiresSecureStorageApproval: true });
    return;
  }
  await setSession(accessToken, refreshToken, 'login');
  console.info(`[auth] ${source} session stored for user`, userId);
  publishAuthCallback({ success: true, userId });
  startPostAuthDesktopSetup(`[auth:${source}]`);
}

/** The user goes on from the welcome. A session that cannot be stored stays held, so that the user can try again. */
export function acknowledgeSecureStorageWelcome(): Promise<{ userId: string | null }> {
  return acknowledgement('welcome', async () => {
    const session = pendingSecureStorageSession;
    if (!session) throw new Error('No pending secure storage session to acknowledge.');
    await setSession(session.accessToken, session.refreshToken, 'login');
    if (pendingSecureStorageSession === session) pendingSecureStorageSession = null;
    markSecureStorageWelcomeSeen();
    const userId = parseTokenPayload(session.accessToken)?.sub;
    publishAuthCallback({ success: true, ...(userId ? { userId } : {}) });
    startPostAuthDesktopSetup('[auth:acknowledge]');
    return { userId: userId ?? null };
  });
}

function publishAuthCallback(outcome: Omit<AuthCallbackPayload, 'id'>): void {
  pushToMainWindow('auth-callback', pendingAuthCallbackPayload.publish(outcome));
  if (outcome.success) bringWindowForward();
}
