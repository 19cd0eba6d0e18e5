/*
 * Connects the page's sign-in channels to two modules: one holds the tokens, the user name and the
 * session, the other carries out the steps of signing in, signing up and resetting a password.
 * Arguments pass through unchanged, except that a session set by the page always gets 'set' as its
 * third argument, which the page cannot choose. Clearing the session runs the full sign-out, not a
 * function of the token module.
 */
import { getAuthHeader, getRefreshToken, getToken, getUsername, setSession } from '../libs/auth';
import * as signIn from '../libs/sign-in';
import { register } from './register';

export function registerSignInChannels(): void {
  register({
    'auth:getToken': getToken,
    'auth:getAuthHeader': getAuthHeader,
    'auth:getUsername': getUsername,
    'auth:getRefreshToken': getRefreshToken,
    'auth:setSession': (accessToken, refreshToken) => setSession(accessToken, refreshToken, 'set'),
    'auth:getPendingAuthCallback': signIn.getPendingAuthCallback,
    'auth:clearPendingAuthCallback': signIn.clearPendingAuthCallback,
    'auth:acknowledgeSecureStorageWelcome': signIn.acknowledgeSecureStorageWelcome,
    'auth:clearSession': signIn.signOut,
    'auth:openLogin': signIn.openLogin,
    'auth:openProviderLogin': signIn.openProviderLogin,
    'auth:passwordSignIn': signIn.passwordSignIn,
    'auth:passwordSignUp': signIn.passwordSignUp,
    'auth:continueWithPassword': signIn.continueWithPassword,
    'auth:sendEmailCode': signIn.sendEmailCode,
    'auth:verifyEmailCode': signIn.verifyEmailCode,
    'auth:verifyEmailCodeForPasswordReset': signIn.verifyEmailCodeForPasswordReset,
    'auth:requestPasswordReset': signIn.requestPasswordReset,
    'auth:verifyPasswordResetCode': signIn.verifyPasswordResetCode,
    'auth:completePasswordReset': signIn.completePasswordReset,
    'auth:cancelPasswordReset': signIn.cancelPasswordReset,
  });
}
