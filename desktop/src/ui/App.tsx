import { lazy, Suspense, useRef, useState } from 'react';
import { reportHandled } from '../shared/report-handled';
import { ConfirmProfileScreen } from './components/auth/ConfirmProfileScreen';
import { ConnectionWait } from './components/auth/ConnectionWait';
import { FirstPartyAuthScreen } from './components/auth/FirstPartyAuthScreen';
import { SecureStorageWelcomeScreen } from './components/auth/SecureStorageWelcomeScreen';
import { WelcomeScreen } from './components/auth/WelcomeScreen';
import { SpinnerLine } from './components/shared/Spinner';
import { WindowFrame } from './components/shared/WindowFrame';
import { desktopBridge } from './services/desktop-bridge';
import { useAuthStore } from './store/useAuthStore';
import { needsOnboarding, useProfileStore } from './store/useProfileStore';
import { useNotices, useProfileWiring, useSessionWiring, useSignInCallbacks, useUpdateCheck } from './useAppWiring';

const loadLayout = () => import('./components/layout/AppLayout').then(({ AppLayout }) => ({ default: AppLayout }));
const AppLayout = lazy(loadLayout);
// The largest part of the page comes while the session is being read, and never holds up the first screen.
loadLayout().catch((error: unknown) => reportHandled(error, 'desktop/src/ui/App:1'));

/** The one root of the application: sign-in and sign-out only change which view it shows. */
export function App() {
  useSessionWiring();
  const { welcome, endWelcome } = useSignInCallbacks();
  const [isFormShown, setFormShown] = useState(false);
  useNotices();
  useProfileWiring();
  useUpdateCheck();

  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);
  const isWaiting = useAuthStore((state) => state.sessionError !== null);

  if (welcome) {
    const finish = async () => {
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

function SignedIn() {
  const userId = useAuthStore((state) => state.user?.id);
  const mustConfirm = useProfileStore((state) => needsOnboarding(state.profile, userId));
  const isProfileDue = useProfileStore(
    (state) => userId !== undefined && state.profile?.user_id !== userId && !state.error,
  );
  // A later load that fails and starts again must not take the main layout away from under its user.
  const shownFor = useRef<string>(undefined);
  if (isProfileDue && shownFor.current !== userId) return <Busy text="Loading profile..." />;
  shownFor.current = userId;
  if (!mustConfirm) {
    return (
      <Suspense fallback={<Busy text="Loading..." />}>
        <AppLayout />
      </Suspense>
    );
  }
  return (
    <WindowFrame scrollable>
      <ConfirmProfileScreen key={userId} />
    </WindowFrame>
  );
}

const Busy = ({ text }: { text: string }) => (
  <WindowFrame>
    <main className="flex h-full items-center justify-center">
      <SpinnerLine text={text} className="animate-late" />
    </main>
  </WindowFrame>
);
