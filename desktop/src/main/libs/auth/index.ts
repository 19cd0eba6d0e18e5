export { type BeforeIdentityChange, type IdentityCleanupReason, setBeforeAuthIdentityChange } from './identity-change';
export {
  type AuthStateChangeEvent,
  clearSession,
  currentUserId,
  ensureValidToken,
  getAuthHeader,
  getRefreshToken,
  getSafeUserId,
  getToken,
  getUsername,
  initAuth,
  onAuthStateChange,
  refreshSessionAfterUnauthorized,
  setSession,
} from './session';
export { parseTokenPayload, type TokenPayload } from './token-payload';
