/**
 * Who is signed in, as the page knows it. The back end owns the tokens and the sign-in; the page asks for the
 * current token and reads the user from it. Look-ups may overlap with a sign-out or an expired session: each of
 * them starts a new generation, and an answer of an older one changes nothing.
 */
import { create } from 'zustand';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { AuthCallbackPayload } from '../../shared/types';
import { analyticsConsent, parseAnalyticsSession, recordLoginSuccess } from '../services/analytics';
import { desktopBridge } from '../services/desktop-bridge';
import { readDrafts } from '../services/drafts';
import { decodeJwtPayload } from '../services/token';
import { resetUserData } from './user-reset';

export { decodeJwtPayload };

export interface AuthUser {
  id: string;
  email: string | null;
  displayName: string | null;
  avatarUrl: string | null;
}

export type AuthCallback = Partial<AuthCallbackPayload> & { success: boolean; error?: string };

interface AuthState {
  isAuthenticated: boolean;
  isLoading: boolean;
  isSigningOut: boolean;
  logoutError: string | null;
  /** The stored sign-in could not be confirmed for lack of a connection. */
  sessionError: string | null;
  /** The service has ended the sign-in while it was in use. */
  hasExpired: boolean;
  user: AuthUser | null;
  token: string | null;

  initialize: () => Promise<void>;
  openLogin: () => Promise<void>;
  logout: () => Promise<void>;
  handleAuthCallback: (payload: AuthCallback) => void;
  handleAuthExpired: () => void;
  getAuthHeader: () => Promise<Record<string, string>>;
}

const SIGNED_OUT = {
  isAuthenticated: false,
  isLoading: false,
  logoutError: null,
  sessionError: null,
  hasExpired: false,
  token: null,
  user: null,
};
const SEEN_CALLBACKS_LIMIT = 100;

let generation = 0;
/** A sign-in that has just completed, until its user's token has been read: it counts as one login. */
let pendingLogin: { userId?: string } | null = null;
const seenCallbacks = new Set<string>();
/** Whose data the stores hold; kept over an expired session, so that the same user finds the drafts again. */
let dataOwner: string | null | undefined;

export const useAuthStore = create<AuthState>()((set, get) => ({
  ...SIGNED_OUT,
  isLoading: true,
  isSigningOut: false,

  initialize: async () => {
    const { isSigningOut, sessionError, user } = get();
    if (isSigningOut) return;
    generation += 1;
    const mine = generation;
    set({ isLoading: !sessionError && !user });
    const auth = desktopBridge()?.auth;
    if (!auth?.getToken) {
      set(SIGNED_OUT);
      return;
    }
    try {
      const token = await auth.getToken();
      if (mine !== generation) return;
      if (token) signIn(token);
      else set(SIGNED_OUT);
    } catch (error) {
      reportHandled(error);
      if (mine !== generation) return;
      console.error('[auth-store] Initialize failed:', error);
      set({
        isLoading: false,
        sessionError: 'Unable to restore your session. Check your connection and retry.',
      });
    }
  },

  openLogin: async () => {
    await desktopBridge()?.auth?.openLogin?.();
  },

  logout: async () => {
    if (get().isSigningOut) return;
    generation += 1;
    pendingLogin = null;
    set({ isSigningOut: true, logoutError: null });
    try {
      await desktopBridge()?.auth?.clearSession?.();
      // What was still under way may leave something behind; it goes when the next user signs in.
      dataOwner = null;
      resetUserData();
      set(SIGNED_OUT);
    } catch (error) {
      reportHandled(error);
      set({ logoutError: errorText(error, 'Could not finish signing out. Please retry.') });
    } finally {
      set({ isSigningOut: false });
    }
  },

  handleAuthCallback: (payload) => {
    if (!payload.success) {
      console.error('[auth-store] Auth callback failed:', payload.error);
      return;
    }
    const { id, userId } = payload;
    if (!id || !seenCallbacks.has(id)) {
      if (id) rememberCallback(id);
      void analyticsConsent.setSession(null);
      pendingLogin = { userId };
    }
    void get().initialize();
  },

  handleAuthExpired: () => {
    generation += 1;
    pendingLogin = null;
    set({ ...SIGNED_OUT, hasExpired: get().isAuthenticated || get().hasExpired });
  },

  getAuthHeader: async () => {
    const auth = desktopBridge()?.auth;
    if (!auth?.getAuthHeader) return {};
    const header = await auth.getAuthHeader();
    if (!header?.Authorization) {
      set({ isAuthenticated: false, token: null, user: null });
      throw new Error('Authentication required. Please sign in.');
    }
    return { ...header };
  },
}));

function signIn(token: string): void {
  const claims = decodeJwtPayload(token);
  const user = readUser(claims);
  const owner = user?.id ?? null;
  if (dataOwner !== undefined && dataOwner !== owner) resetUserData();
  dataOwner = owner;
  if (owner) void readDrafts(owner);
  useAuthStore.setState({ ...SIGNED_OUT, isAuthenticated: true, token, user });
  void analyticsConsent.setSession(parseAnalyticsSession(token));
  if (pendingLogin && user && (!pendingLogin.userId || pendingLogin.userId === user.id)) {
    pendingLogin = null;
    recordLoginSuccess();
  }
}

const text = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);

function readUser(claims: Record<string, unknown> | null): AuthUser | null {
  const id = text(claims?.sub);
  if (!claims || !id) return null;
  const about = (claims.user_metadata ?? {}) as Record<string, unknown>;
  return {
    id,
    email: text(claims.email),
    displayName: text(about.full_name) ?? text(about.name),
    avatarUrl: text(about.picture) ?? text(about.avatar_url),
  };
}

function rememberCallback(id: string): void {
  seenCallbacks.add(id);
  const [oldest] = seenCallbacks;
  if (seenCallbacks.size > SEEN_CALLBACKS_LIMIT && oldest) seenCallbacks.delete(oldest);
}

/** Names the present sign-in; caches that are scoped by it start afresh with each one. */
export function getAuthScopeKey(): string | undefined {
  const { isAuthenticated, isSigningOut, user } = useAuthStore.getState();
  return isAuthenticated && !isSigningOut && user ? `${user.id}:${generation}` : undefined;
}

const analyticsSessionOf = (state: AuthState) =>
  state.isAuthenticated && !state.isSigningOut && state.user && state.token ? parseAnalyticsSession(state.token) : null;

useAuthStore.subscribe((state, before) => {
  const unchanged =
    state.token === before.token &&
    state.user?.id === before.user?.id &&
    state.isAuthenticated === before.isAuthenticated &&
    state.isSigningOut === before.isSigningOut;
  if (!unchanged) void analyticsConsent.setSession(analyticsSessionOf(state));
});

/** The back end has refreshed the token: analytics goes on with the new one. */
export async function refreshAnalyticsSession(): Promise<void> {
  const { isAuthenticated, isSigningOut, user } = useAuthStore.getState();
  const auth = desktopBridge()?.auth;
  if (!isAuthenticated || isSigningOut || !user || !auth?.getToken) return;
  const mine = generation;
  try {
    const token = await auth.getToken();
    const now = useAuthStore.getState();
    if (mine !== generation || !now.isAuthenticated || now.isSigningOut || now.user?.id !== user.id) return;
    const session = token ? parseAnalyticsSession(token) : null;
    if (session?.identity === user.id) void analyticsConsent.setSession(session);
  } catch (error) {
    reportHandled(error);
  }
}
