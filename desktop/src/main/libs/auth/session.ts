/**
 * The signed-in user's tokens: handed out while valid, refreshed before they expire, announced when they change.
 *
 * signed out → (sign-in) → signed in → (five minutes before the end) → refreshing → signed in
 * A refused refresh token signs the user out; any other failure keeps the tokens and tries again. A change of user
 * passes through `identity-change` first. After each wait, work that was overtaken stores and announces nothing.
 */
import { isPage } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import { BACKEND_URL } from '../../config';
import { noteServiceTime, serviceNow } from '../service-clock';
import {
  type AuthState,
  deleteAuthState,
  readAuthState,
  storageMode,
  warnWhenMemoryOnly,
  writeAuthState,
} from './auth-store';
import {
  cleanPreviousIdentity,
  currentGeneration,
  getFailedIdentityCleanup,
  identityCleanupsEnded,
  isIdentityCleanupPending,
  nextGeneration,
} from './identity-change';
import {
  isTokenValid,
  MIN_REFRESH_DELAY_MS,
  parseTokenPayload,
  refreshDueAt,
  type TokenPayload,
} from './token-payload';

export type AuthStateChangeEvent =
  | { type: 'session-updated'; reason: SessionReason; accessToken: string }
  | { type: 'session-cleared'; reason: ClearReason };
export type SessionReason = 'set' | 'login' | 'refresh';
export type ClearReason = 'logout' | 'refresh_failed';

const REFRESH_TIMEOUT_MS = 10_000;
/** Longer timers would fire at once. */
const MAX_TIMER_MS = 2 ** 31 - 1;

const SIGN_IN_NEEDED = 'No valid auth token. Please sign in.';
const AUTHENTICATION_REQUIRED = 'Authentication required. Please sign in.';
const OFFLINE = 'Kavu cannot refresh your session while offline. Reconnect and try again.';

class RefreshRejectedError extends Error {
  override name = 'RefreshRejectedError';
  constructor(status: number) {
    super(`Refresh rejected: ${status}`);
  }
}

let cachedToken: string | null = null;
let cachedAuthState: AuthState | null = null;
let authStateLoad: Promise<AuthState> | null = null;
let refreshInFlight: Promise<string | null> | null = null;
let refreshTimer: NodeJS.Timeout | undefined;
/** The token of the last refresh, and when it came. */
let refreshed = { token: '', at: 0 };
const authStateListeners = new Set<(event: AuthStateChangeEvent) => void>();

export function onAuthStateChange(listener: (event: AuthStateChangeEvent) => void): () => void {
  const own = (event: AuthStateChangeEvent) => listener(event);
  authStateListeners.add(own);
  return () => void authStateListeners.delete(own);
}

function announce(event: AuthStateChangeEvent): void {
  for (const listener of [...authStateListeners]) {
    try {
      listener(event);
    } catch (error) {
      reportHandled(error);
      console.error('[auth] Auth state listener failed:', error);
    }
  }
}

async function loadAuthState(): Promise<AuthState> {
  if (cachedAuthState) return cachedAuthState;
  authStateLoad ??= readAuthState().catch((error) => {
    // The next caller tries again.
    authStateLoad = null;
    throw error;
  });
  const loaded = await authStateLoad;
  cachedAuthState ??= loaded;
  return cachedAuthState;
}

const receivedAt = (token: string): number | undefined => (token === refreshed.token ? refreshed.at : undefined);
const isValid = (token: string): boolean => isTokenValid(token, receivedAt(token));

/** A valid access token, or null when nobody is signed in. Fails when a refresh is needed and the service cannot be reached. */
export async function getToken(): Promise<string | null> {
  if (isIdentityCleanupPending()) return null;
  if (cachedToken && isValid(cachedToken)) return cachedToken;
  const { accessToken } = await loadAuthState();
  if (!accessToken || isIdentityCleanupPending()) return null;
  if (!isValid(accessToken)) return startRefresh();
  cachedToken = accessToken;
  scheduleProactiveRefresh(accessToken);
  return accessToken;
}

export async function getAuthHeader(): Promise<{ Authorization: string }> {
  const token = await getToken();
  if (!token) throw new Error(AUTHENTICATION_REQUIRED);
  return { Authorization: `Bearer ${token}` };
}

export async function ensureValidToken(): Promise<void> {
  if (await getToken()) return;
  await initAuth();
  if (!(await getToken())) throw new Error(SIGN_IN_NEEDED);
}

export async function getRefreshToken(): Promise<string | null> {
  return (await loadAuthState()).refreshToken ?? null;
}

/**
 * Who is signed in, by the stored token, expired or not: local data opens offline and before the first refresh.
 * Null when signed out and while the identity changes.
 */
async function signedInUser(): Promise<TokenPayload | null> {
  if (isIdentityCleanupPending()) return null;
  const { accessToken } = await loadAuthState();
  return accessToken && !isIdentityCleanupPending() ? parseTokenPayload(accessToken) : null;
}

export async function currentUserId(): Promise<string | null> {
  return (await signedInUser())?.sub ?? null;
}

/** Names the signed-in user's local folders and databases. */
export async function getSafeUserId(): Promise<string | null> {
  return (await signedInUser())?.safe_user_id ?? null;
}

/** The signed-in user's e-mail address up to its "@". */
export async function getUsername(): Promise<string | null> {
  return (await signedInUser())?.email?.split('@')[0] || null;
}

export async function initAuth(): Promise<void> {
  const token = await getToken();
  if (token) {
    scheduleProactiveRefresh(token);
    console.info(`[auth] Using existing session from ${await storageMode()}`);
  } else if (await getRefreshToken()) {
    console.info('[auth] Access token expired but refresh token available');
  } else {
    console.info('[auth] No session found - user needs to sign in');
  }
}

/**
 * For a request that was answered 401 although its token had not expired; `refused` is the header that it carried,
 * by default the present one.
 * Gives the token to go on with, or null when there is none. An answer that comes late does not spend the next token,
 * and one that is refused as soon as it has been given out is not exchanged again at once: each new token makes
 * requests of its own, and where one of them is always refused that would never end. What a user has just asked for is
 * urgent, and no request of that kind.
 */
export async function refreshSessionAfterUnauthorized(
  refused?: Record<string, string>,
  isUrgent = false,
): Promise<string | null> {
  const { accessToken } = await loadAuthState();
  if (!accessToken || isIdentityCleanupPending()) return null;
  const refusedToken = refused ? refused.Authorization?.replace(/^Bearer /, '') : accessToken;
  if (refusedToken !== accessToken && isValid(accessToken)) {
    return userOf(refusedToken) === userOf(accessToken) ? accessToken : null;
  }
  const isNew = accessToken === refreshed.token && serviceNow() - refreshed.at < MIN_REFRESH_DELAY_MS;
  if (isNew && !isUrgent) return null;
  return startRefresh();
}

function startRefresh(): Promise<string | null> {
  refreshInFlight ??= refreshSession().finally(() => {
    refreshInFlight = null;
  });
  return refreshInFlight;
}

async function refreshSession(): Promise<string | null> {
  const generation = currentGeneration();
  const overtaken = () => generation !== currentGeneration() || isIdentityCleanupPending();
  const refreshToken = await getRefreshToken();
  if (!refreshToken || overtaken()) return null;
  try {
    const tokens = await requestRefresh(refreshToken);
    if (overtaken()) return null;
    refreshed = { token: tokens.accessToken, at: serviceNow() };
    const stored = await storeSession(tokens.accessToken, tokens.refreshToken, 'refresh');
    return stored && !overtaken() ? tokens.accessToken : null;
  } catch (error) {
    reportHandled(error);
    if (overtaken()) return null;
    console.error('[auth] Token refresh failed:', error);
    if (error instanceof RefreshRejectedError) {
      await clearSession('refresh_failed');
      return null;
    }
    setRefreshTimer(MIN_REFRESH_DELAY_MS, () => {
      getToken().catch((failure) => reportHandled(failure));
    });
    throw new Error(OFFLINE, { cause: error });
  }
}

async function requestRefresh(refreshToken: string): Promise<{ accessToken: string; refreshToken: string }> {
  const response = await fetch(`${BACKEND_URL}/auth/refresh`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ refresh_token: refreshToken }),
    signal: AbortSignal.timeout(REFRESH_TIMEOUT_MS),
  });
  noteServiceTime(response);
  if ([400, 401, 403].includes(response.status) && !isPage(response)) throw new RefreshRejectedError(response.status);
  if (!response.ok) throw new Error(`Refresh failed: ${response.status}`);
  const answer = await readTokens(response);
  if (!answer) throw new Error('Refresh response missing tokens');
  return answer;
}

/** Parsed here because a parse error quotes the text, and the text holds tokens. */
async function readTokens(response: Response): Promise<{ accessToken: string; refreshToken: string } | null> {
  const text = await response.text();
  try {
    const { access_token, refresh_token } = (JSON.parse(text) ?? {}) as Record<string, unknown>;
    if (typeof access_token !== 'string' || typeof refresh_token !== 'string') return null;
    return access_token && refresh_token ? { accessToken: access_token, refreshToken: refresh_token } : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

function setRefreshTimer(delay: number, run: () => void): void {
  clearTimeout(refreshTimer);
  refreshTimer = setTimeout(run, Math.min(delay, MAX_TIMER_MS));
  refreshTimer.unref();
}

function scheduleProactiveRefresh(token: string): void {
  clearTimeout(refreshTimer);
  const due = refreshDueAt(token, receivedAt(token));
  if (due === null) return;
  setRefreshTimer(Math.max(due - serviceNow(), MIN_REFRESH_DELAY_MS), () => {
    // A timer may fire on the last valid moment or, capped, long before it.
    if (isValid(token)) return scheduleProactiveRefresh(token);
    getToken().catch((error) => {
      reportHandled(error);
      console.error('[auth] Proactive token refresh failed:', error);
    });
  });
}

const userOf = (token: string | null | undefined): string | undefined =>
  (token && parseTokenPayload(token)?.sub) || undefined;

async function previousUser(): Promise<string | undefined> {
  const state = await loadAuthState();
  return userOf(cachedToken ?? state.accessToken) ?? state.lastUserId;
}

/** Stores a session, after the clean-up that a change of user needs; fails, and stores nothing, when that fails. */
export async function setSession(
  accessToken: string,
  refreshToken: string,
  reason: SessionReason = 'set',
): Promise<void> {
  await storeSession(accessToken, refreshToken, reason);
}

/** Tells whether the session was stored: one that was overtaken, or a refresh for another user, is dropped. */
async function storeSession(accessToken: string, refreshToken: string, reason: SessionReason): Promise<boolean> {
  const isRefresh = reason === 'refresh';
  if (!isRefresh) await identityCleanupsEnded();
  else if (isIdentityCleanupPending()) return false;

  const previous = await previousUser();
  const next = userOf(accessToken);
  if (isRefresh && (isIdentityCleanupPending() || !previous || next !== previous)) return false;

  const failed = getFailedIdentityCleanup();
  if (previous && next !== previous) await cleanPreviousIdentity(previous, 'account_switch');
  else if (failed) await cleanPreviousIdentity(failed.userId, failed.reason);

  const generation = isRefresh ? currentGeneration() : nextGeneration();
  const overtaken = () => generation !== currentGeneration() || isIdentityCleanupPending();
  await warnWhenMemoryOnly();
  const before = await loadAuthState();
  if (overtaken()) return false;
  const state: AuthState = { ...before, accessToken, refreshToken, lastUserId: next };
  // Writing may wait for the user to open the keychain: from here on token and local data are the same user's.
  cachedAuthState = state;
  cachedToken = null;
  try {
    await writeAuthState(state);
  } catch (error) {
    reportHandled(error);
    if (!isRefresh) {
      if (cachedAuthState === state) {
        cachedAuthState = before;
        cachedToken = null;
      }
      throw error;
    }
    // The old refresh token is spent: the new pair must serve this run even where it cannot be written.
    console.error(
      '[auth] Refreshed session could not be written:',
      error instanceof Error ? error.name : 'unknown error',
    );
  }
  if (overtaken()) return false;

  cachedToken = accessToken;
  scheduleProactiveRefresh(accessToken);
  announce({ type: 'session-updated', reason, accessToken });
  console.info(`[auth] Session stored in ${await storageMode()}`);
  return true;
}

/** Signs out, after the clean-up for the user who leaves; fails, and clears nothing, when that fails. */
export async function clearSession(reason: ClearReason = 'logout'): Promise<void> {
  const user = await previousUser();
  const expired = reason === 'refresh_failed';
  if (user && !expired) await cleanPreviousIdentity(user, reason);

  // All at once, so that a sign-in which waited for the same clean-up cannot come in between.
  cachedAuthState = expired && user ? { lastUserId: user } : {};
  cachedToken = null;
  clearTimeout(refreshTimer);
  const written = forgetStoredSession(cachedAuthState);
  announce({ type: 'session-cleared', reason });
  if (expired && user) {
    cleanPreviousIdentity(user, 'refresh_failed').catch((error) => {
      reportHandled(error);
      console.error('[auth] Expired session cleanup failed:', error);
    });
  }
  await written;
  console.info(`[auth] Session cleared from ${await storageMode()}`);
}

async function forgetStoredSession(left: AuthState): Promise<void> {
  const deleted = deleteAuthState();
  const kept = left.lastUserId ? writeAuthState(left) : undefined;
  await deleted;
  await kept?.catch((error) => reportHandled(error));
}
