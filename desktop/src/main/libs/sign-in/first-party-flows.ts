/**
 * Signing in with an e-mail address and a password or a code. Each of these ends a browser sign-in that waits.
 * A reset passes through a verified code, whose session serves for nothing but setting the new password.
 */
import type { FirstPartyAuthResult } from '../../../shared/types';
import { BACKEND_URL } from '../../config';
import { closeAuthCallbackServer } from './callback-server';
import { handleAuthSession, type Session, type SignInSource } from './complete-sign-in';
import { postFirstPartyAuth } from './first-party-request';

/**
 * Set by a code verified for a reset and read by completePasswordReset. It is kept in memory and
 * is not passed to handleAuthSession, so such a code alone signs nobody in.
 */
let pendingPasswordResetSession: Session | null = null;

/**
 * Without onSession a success needs no tokens, as when a code is merely sent. With it, the result
 * waits until the handler has finished, and a handler that throws turns the success into a
 * failure.
 */
function post(path: string, body: object, onSession?: (accessToken: string, refreshToken: string) => unknown) {
  closeAuthCallbackServer();
  return postFirstPartyAuth(
    BACKEND_URL,
    path,
    body,
    {},
    onSession && (async (...tokens) => void (await onSession(...tokens))),
  );
}

/**
 * The source ends up in the log tags: 'password' reaches the later setup as '[auth:password]'.
 */
const signIn = (source: SignInSource) => (accessToken: string, refreshToken: string) =>
  handleAuthSession(accessToken, refreshToken, source);

export const passwordSignIn = (email: string, password: string): Promise<FirstPartyAuthResult> =>
  post('/auth/mobile/password/sign-in', { email, password }, signIn('password'));

export const passwordSignUp = (email: string, password: string): Promise<FirstPartyAuthResult> =>
  post('/auth/mobile/password/sign-up', { email, password }, signIn('password-signup'));

export const continueWithPassword = (email: string, password: string): Promise<FirstPartyAuthResult> =>
  post('/auth/email/password/continue', { email, password }, signIn('email-password'));

export const sendEmailCode = (email: string): Promise<FirstPartyAuthResult> => post('/auth/email/code/send', { email });

/**
 * An empty password is left out of the body altogether, as though none had been given.
 */
export const verifyEmailCode = (email: string, token: string, password?: string): Promise<FirstPartyAuthResult> =>
  post('/auth/email/code/verify', { email, token, ...(password ? { password } : {}) }, signIn('email-code'));

/**
 * Same address as verifyEmailCode, but the session is held for the new password instead of signing
 * the user in.
 */
export const verifyEmailCodeForPasswordReset = (email: string, token: string): Promise<FirstPartyAuthResult> =>
  verifyForReset('/auth/email/code/verify', { email, token });

export function requestPasswordReset(email: string): Promise<FirstPartyAuthResult> {
  cancelPasswordReset();
  return post('/auth/email/password/reset', { email });
}

export const verifyPasswordResetCode = (email: string, token: string): Promise<FirstPartyAuthResult> =>
  verifyForReset('/auth/email/password/reset/verify', { email, token });

function verifyForReset(path: string, body: object): Promise<FirstPartyAuthResult> {
  // Dropped before the request, so that a refused new code leaves no older session to complete the
  // reset with.
  cancelPasswordReset();
  return post(path, body, (accessToken, refreshToken) => {
    pendingPasswordResetSession = { accessToken, refreshToken };
  });
}

/** A refused password keeps the verified code, so that the user can choose another. */
export async function completePasswordReset(password: string): Promise<FirstPartyAuthResult> {
  const session = pendingPasswordResetSession;
  if (!session) return { success: false, error: 'Verify your recovery code again.' };
  // Calls postFirstPartyAuth directly, since post passes no Authorization header.
  const result = await postFirstPartyAuth(
    BACKEND_URL,
    '/auth/email/password/reset/complete',
    { password, refresh_token: session.refreshToken },
    { Authorization: `Bearer ${session.accessToken}` },
    signIn('password-reset'),
  );
  // A newer code may have been verified during the request; its session is another object and must
  // stay.
  if (result.success && pendingPasswordResetSession === session) pendingPasswordResetSession = null;
  return result;
}

export function cancelPasswordReset(): void {
  pendingPasswordResetSession = null;
}
