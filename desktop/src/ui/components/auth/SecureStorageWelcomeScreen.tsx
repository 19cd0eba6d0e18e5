/*
 * Explains the coming keychain dialog and calls `onContinue` only when the user presses the
 * button. A spinner line replaces the button during the call, so a second press can't start
 * another. A failure is reported and logged, and brings the button back.
 */
import { useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { SpinnerLine } from '../shared/Spinner';
import { AppIcon, AuthFrame } from './AuthFrame';
import { AuthHeading, AuthPrimaryButton } from './auth-controls';
import { useAppVersion } from './useAppVersion';

/** Says why the system is about to ask for its keychain, before it does. */
export function SecureStorageWelcomeScreen({ onContinue }: { onContinue: () => Promise<void> }) {
  const version = useAppVersion();
  const [isPreparing, setPreparing] = useState(false);

  const proceed = async () => {
    setPreparing(true);
    try {
      await onContinue();
    } catch (error) {
      reportHandled(error);
      console.error('[auth] Failed to acknowledge secure storage welcome:', error);
      // Reset on failure only. After a success the spinner stays until the caller replaces this
      // screen, so the button doesn't flash up in between.
      setPreparing(false);
    }
  };

  // The wrapper around button and spinner has the button's height, h-10, so the swap moves
  // nothing.
  return (
    <AuthFrame centred footer={`v${version}`}>
      <AppIcon large />
      <div className="h-7" />
      <AuthHeading title="Welcome to Kavu" />
      <p className="mb-8 text-center text-reading text-pretty text-ink-600">
        Next, macOS may show a small dialog asking to access "<b className="text-ink-900">Kavu Safe Storage</b>" in
        keychain — choose <b className="text-ink-900">Always Allow</b> (enter your Mac password if asked). Then you'll
        stay signed in on this Mac.
      </p>
      <div className="flex h-10 w-full items-center justify-center">
        {isPreparing ? (
          <SpinnerLine text="Preparing secure sign-in..." />
        ) : (
          <AuthPrimaryButton label="Continue" busy={false} onClick={() => void proceed()} />
        )}
      </div>
    </AuthFrame>
  );
}
