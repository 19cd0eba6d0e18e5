export { openLogin, openProviderLogin } from './browser-sign-in';
export { acceptAuthCallback, closeAuthCallbackServer } from './callback-server';
export {
  acknowledgeSecureStorageWelcome,
  clearPendingAuthCallback,
  getPendingAuthCallback,
  handleAuthSession,
} from './complete-sign-in';
export * from './first-party-flows';
export { postFirstPartyAuth } from './first-party-request';
export { signOut } from './sign-out';
