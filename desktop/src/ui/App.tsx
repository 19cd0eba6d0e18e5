/*
 * Picks the one view that fills the window, first from the sign-in state and then, for a signed-in
 * user, from their profile. App tests in a fixed order: welcome, loading, signed in, and last the
 * signed-out screens, where a session error goes before the form. SignedIn takes over from there
 * and lets useProfileGate decide between waiting, confirming the profile and opening the main
 * layout. The stores hold the shared state, so a change in them is what moves the user from one
 * view to the next.
 */
import { lazy, Suspense, useEffect, useRef, useState } from 'react';
import { ConfirmProfileScreen } from './components/auth/ConfirmProfileScreen';
import { ConnectionWait } from './components/auth/ConnectionWait';
import { FirstPartyAuthScreen } from './components/auth/FirstPartyAuthScreen';
import { SecureStorageWelcomeScreen } from './components/auth/SecureStorageWelcomeScreen';
import { WelcomeScreen } from './components/auth/WelcomeScreen';
import { SpinnerLine } from './components/shared/Spinner';
import { WindowFrame } from './components/shared/WindowFrame';
import { preloadMainLayout, useMainLayout } from './main-layout';
import { desktopBridge } from './services/desktop-bridge';
import { useAreDraftsRead } from './services/drafts';
import { isKnownAsConfirmed, rememberConfirmed } from './store/confirmed-profiles';
import { useApprovalsStore } from './store/useApprovalsStore';
import { useAuthStore } from './store/useAuthStore';
import { needsOnboarding, useProfileStore } from './store/useProfileStore';
import {
  useApprovalsWiring,
  useNotices,
  useProfileWiring,
  useSessionWiring,
  useSignInCallbacks,
  useUpdateCheck,
} from './useAppWiring';

/**
 * lazy expects a module with a default export, so the named component is passed on under that
 * name.
 */
const SystemRequests = lazy(() =>
  import('./components/approvals/SystemRequests').then(({ SystemRequests }) => ({ default: SystemRequests })),
);

/** The one root of the application: sign-in and sign-out only change which view it shows. */
export function App() {
  // The hooks all stand above the first return, because React needs the same hooks in the same
  // order whichever view is drawn.
  useSessionWiring();
  const { welcome, endWelcome } = useSignInCallbacks();
  const [isFormShown, setFormShown] = useState(false);
  useNotices();
  useProfileWiring();
  useApprovalsWiring();
  useUpdateCheck();

  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);
  const isWaiting = useAuthStore((state) => state.sessionError !== null);
  useEffect(() => {
    if (isLoading || isAuthenticated) return;
    // While nobody is signed in, the main layout is fetched in idle time; the cleanup cancels a
    // request that has not run yet once the state changes.
    const idle = requestIdleCallback(() => void preloadMainLayout());
    return () => cancelIdleCallback(idle);
  }, [isLoading, isAuthenticated]);

  if (welcome) {
    const finish = async () => {
      // The order matters: if the acknowledgement rejects, endWelcome is not reached and the
      // welcome stays on screen. Without a bridge the optional calls yield undefined and the flow
      // goes on.
      await desktopBridge()?.auth?.acknowledgeSecureStorageWelcome?.();
      endWelcome();
      await useAuthStore.getState().initialize();
    };
    return (
      <WindowFrame>
        <SecureStorageWelcomeScreen onContinue={finish} />
      </WindowFrame>
    );
  }
  if (isLoading) return <Busy text="Loading..." />;
  if (isAuthenticated) return <SignedIn />;
  return (
    <WindowFrame scrollable>
      {isWaiting && <ConnectionWait />}
      {!isWaiting && isFormShown && <FirstPartyAuthScreen onBack={() => setFormShown(false)} />}
      {!isWaiting && !isFormShown && <WelcomeScreen onContinue={() => setFormShown(true)} />}
    </WindowFrame>
  );
}

const { open: openApprovals, openRequest } = useApprovalsStore.getState();

function SignedIn() {
  const userId = useAuthStore((state) => state.user?.id);
  const gate = useProfileGate(userId);
  const approvalCount = useApprovalsStore(({ requests }) => requests.length);
  const areDraftsRead = useAreDraftsRead(userId);
  const MainLayout = useMainLayout();
  if (gate === 'loading') return <Busy text="Loading profile..." />;
  if (gate === 'open') {
    if (!MainLayout || !areDraftsRead) return <Busy text="Loading..." />;
    return (
      <>
        {/* Another user begins with a layout that has asked for nothing yet. */}
        <MainLayout
          key={userId}
          approvalCount={approvalCount}
          onOpenApprovals={openApprovals}
          onOpenRequest={openRequest}
        />
        <Suspense>
          <SystemRequests />
        </Suspense>
      </>
    );
  }
  return (
    <WindowFrame scrollable>
      <ConfirmProfileScreen key={userId} />
    </WindowFrame>
  );
}

/** What the user's profile lets them see. */
function useProfileGate(userId: string | undefined): 'loading' | 'confirm' | 'open' {
  // A profile counts only when it belongs to this user, so one left from a previous user does not
  // open the gate.
  const isLoaded = useProfileStore(({ profile }) => profile !== null && profile.user_id === userId);
  const hasFailed = useProfileStore(({ error }) => error !== null);
  const mustConfirm = useProfileStore(({ profile }) => needsOnboarding(profile, userId));
  useEffect(() => {
    // Nothing is remembered before the profile is loaded, since until then mustConfirm does not
    // rest on this user's data.
    if (userId && isLoaded) rememberConfirmed(userId, !mustConfirm);
  }, [userId, isLoaded, mustConfirm]);

  // A later load that fails and starts again must not take the main layout away from under its user.
  const openedFor = useRef<string>(undefined);
  // One reason is enough to stop waiting. For user "a" whose gate has opened once, openedFor keeps
  // "a", so a profile that turns null again still counts as settled; a switch to "b" waits anew
  // unless another reason holds.
  const isSettled = !userId || isLoaded || hasFailed || openedFor.current === userId || isKnownAsConfirmed(userId);
  if (!isSettled) return 'loading';
  openedFor.current = userId;
  return mustConfirm ? 'confirm' : 'open';
}

const Busy = ({ text }: { text: string }) => (
  <WindowFrame>
    <main className="flex h-full items-center justify-center">
      <SpinnerLine text={text} className="animate-late" />
    </main>
  </WindowFrame>
);
