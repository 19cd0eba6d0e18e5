/** What ties the page to the desktop for as long as it lives. Each effect returns its own undo. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { reportHandled } from '../shared/report-handled';
import type { AuthCallbackPayload } from '../shared/types';
import { notifyBillingReturn } from './lib/billing-return';
import { notifyMarketplaceChanged } from './lib/marketplace-revision';
import { installActivityTracking, recordUserActive } from './services/analytics';
import { desktopBridge } from './services/desktop-bridge';
import { useA2AStore } from './store/useA2AStore';
import { useAgentsStore } from './store/useAgentsStore';
import { useApprovalsStore } from './store/useApprovalsStore';
import { refreshAnalyticsSession, useAuthStore } from './store/useAuthStore';
import { useConnectionsStore } from './store/useConnectionsStore';
import { needsOnboarding, useProfileStore } from './store/useProfileStore';

const SESSION_RETRY_MS = 30_000;

const auth = () => useAuthStore.getState();

/** Analytics, the session and its retries. */
export function useSessionWiring(): void {
  const userId = useAuthStore((state) => (state.isAuthenticated ? state.user?.id : undefined));
  const mustRetry = useAuthStore((state) => state.sessionError !== null && !state.isSigningOut);
  const seenUsers = useRef(new Set<string>());

  useEffect(installActivityTracking, []);

  useEffect(() => {
    if (!userId || seenUsers.current.has(userId)) return;
    seenUsers.current.add(userId);
    recordUserActive();
  }, [userId]);

  useEffect(() => desktopBridge()?.auth?.onSessionUpdated?.(() => void refreshAnalyticsSession()), []);

  useEffect(() => {
    if (!mustRetry) return;
    const retry = () => void auth().initialize();
    const unsubscribe = desktopBridge()?.auth?.onSessionUpdated?.(retry);
    const timer = setInterval(retry, SESSION_RETRY_MS);
    window.addEventListener('online', retry);
    return () => {
      unsubscribe?.();
      clearInterval(timer);
      window.removeEventListener('online', retry);
    };
  }, [mustRetry]);
}

/**
 * Completed sign-ins, told by the back end at start or while the page runs. On macOS the first one on a machine is
 * held until the user has read why the keychain will ask; `welcome` says that it is.
 */
export function useSignInCallbacks(): { welcome: boolean; endWelcome: () => void } {
  const [welcome, setWelcome] = useState(false);
  const endWelcome = useCallback(() => setWelcome(false), []);

  useEffect(() => {
    const bridge = desktopBridge()?.auth;
    let isMounted = true;
    const handle = (payload: AuthCallbackPayload) => {
      if (payload.requiresSecureStorageApproval) setWelcome(true);
      else auth().handleAuthCallback(payload);
    };
    const takePending = async () => {
      if (!bridge?.getPendingAuthCallback || !bridge.clearPendingAuthCallback) return;
      const pending = await bridge.getPendingAuthCallback();
      if (!pending || !isMounted) return;
      await bridge.clearPendingAuthCallback(pending.id);
      if (isMounted) handle(pending);
    };
    takePending().catch((error: unknown) => reportHandled(error));
    const undo = [
      bridge?.onAuthCallback?.(handle),
      bridge?.onAuthExpired?.(() => {
        setWelcome(false);
        auth().handleAuthExpired();
      }),
    ];
    return () => {
      isMounted = false;
      for (const unsubscribe of undo) unsubscribe?.();
    };
  }, []);

  return { welcome, endWelcome };
}

/** What the desktop announces for the stores. */
export function useNotices(): void {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);

  useEffect(() => {
    const bridge = desktopBridge();
    const undo = [
      bridge?.onPendingConversation?.(() => {
        void useA2AStore.getState().loadConversations();
        void useA2AStore.getState().loadPendingCount();
      }),
      bridge?.onConnectionEvent?.((event) => useConnectionsStore.getState().handleConnectionEvent(event)),
      bridge?.billing?.onReturn?.(notifyBillingReturn),
    ];
    return () => {
      for (const unsubscribe of undo) unsubscribe?.();
    };
  }, []);

  useEffect(() => {
    if (!isAuthenticated) return;
    const bridge = desktopBridge();
    const undo = [
      bridge?.onMarketplaceChanged?.(notifyMarketplaceChanged),
      bridge?.onUserEventStreamConnected?.(() => {
        notifyMarketplaceChanged();
        void useA2AStore.getState().loadConversations(undefined, { silent: true });
        // What was written while the stream was down is not announced again.
        void useA2AStore.getState().catchUp();
        void useConnectionsStore.getState().loadAll();
        loadWhatFailed();
      }),
    ];
    return () => {
      for (const unsubscribe of undo) unsubscribe?.();
    };
  }, [isAuthenticated]);
}

/** The service answers again. */
function loadWhatFailed(): void {
  const { profile, error: profileError, loadProfile } = useProfileStore.getState();
  if (!profile && profileError) void loadProfile(auth().user?.id);
  const { agentsLoaded, error: agentsError, loadAgents } = useAgentsStore.getState();
  if (!agentsLoaded && agentsError) void loadAgents();
}

/** Keeps the requests that wait for the signed-in user up to date. */
export function useApprovalsWiring(): void {
  const userId = useAuthStore((state) => (state.isAuthenticated ? (state.user?.id ?? '') : null));

  useEffect(() => {
    if (userId === null) return;
    const { reload, load, add, remove, reset } = useApprovalsStore.getState();
    const bridge = desktopBridge();
    reload();
    window.addEventListener('focus', load);
    const undo = [
      bridge?.onUserEventStreamConnected?.(load),
      bridge?.onLocalAgentConnectionRequested?.((request) => add(request, 'local_agent_connection')),
      bridge?.onLocalAgentConnectionResolved?.(({ request_id }) => remove(request_id)),
      bridge?.onWalletUserActionRequested?.((request) => add(request, 'wallet_user_action')),
      bridge?.onWalletUserActionResolved?.(({ request_id }) => remove(request_id)),
    ];
    return () => {
      window.removeEventListener('focus', load);
      for (const unsubscribe of undo) unsubscribe?.();
      // Also when the sign-in has expired: what is asked may have changed by the next one.
      reset();
    };
  }, [userId]);
}

/** Keeps the profile in step with who is signed in, and looks again while it waits to be confirmed. */
export function useProfileWiring(): void {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const userId = useAuthStore((state) => state.user?.id);
  const mustConfirm = useProfileStore((state) => needsOnboarding(state.profile, userId));

  useEffect(() => {
    const { loadProfile, resetProfile } = useProfileStore.getState();
    if (!isAuthenticated) resetProfile();
    else if (userId) void loadProfile(userId);
  }, [isAuthenticated, userId]);

  useEffect(() => {
    if (!mustConfirm || !userId) return;
    const reload = () => void useProfileStore.getState().loadProfile(userId);
    window.addEventListener('focus', reload);
    return () => window.removeEventListener('focus', reload);
  }, [mustConfirm, userId]);
}

/** Looks for an update the first time that nobody is signed in; a person at work is not disturbed. */
export function useUpdateCheck(): void {
  const isSignedOut = useAuthStore((state) => !state.isLoading && !state.isAuthenticated);
  const isDone = useRef(false);

  useEffect(() => {
    if (!isSignedOut || isDone.current) return;
    isDone.current = true;
    desktopBridge()
      ?.updater?.check?.()
      .catch((error: unknown) => reportHandled(error));
  }, [isSignedOut]);
}
