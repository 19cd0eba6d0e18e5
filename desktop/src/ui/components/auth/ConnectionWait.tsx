/*
 * Offers a retry and a sign-out while the saved session is unconfirmed, both through the auth
 * store. A retry calls `initialize` again and shows a spinner in place of the cloud; the texts of
 * `sessionError` and `logoutError` come from the store.
 */
import { CloudOff } from 'lucide-react';
import { useState } from 'react';
import { useAuthStore } from '../../store/useAuthStore';
import { Button } from '../shared/Button';
import { Spinner } from '../shared/Spinner';
import { AuthFrame } from './AuthFrame';
import { AuthHeading } from './auth-controls';

/** A try that fails at once would look like a dead button. */
const SEEN_AFTER_MS = 600;

/** The stored sign-in could not be confirmed yet. The page goes on by itself once the service answers. */
export function ConnectionWait() {
  const { sessionError, logoutError, isSigningOut, initialize, logout } = useAuthStore();
  const [isRetrying, setRetrying] = useState(false);
  const retry = async () => {
    setRetrying(true);
    // The slower of the two decides how long the spinner stays: an answer after 50 ms still shows
    // it for 600 ms, one after 2 s for the full 2 s.
    await Promise.all([initialize(), new Promise((resolve) => setTimeout(resolve, SEEN_AFTER_MS))]);
    setRetrying(false);
  };
  // The subtitle is a status region, so screen readers announce a changed `sessionError` without
  // the focus moving.
  return (
    <AuthFrame centred>
      <div className="mb-5 text-ink-400">
        {isRetrying ? <Spinner size={32} /> : <CloudOff size={32} strokeWidth={1.5} aria-hidden="true" />}
      </div>
      <AuthHeading
        title="Waiting for a connection"
        subtitle={<span role="status">{sessionError} Your saved sign-in has not been removed.</span>}
      />
      <div className="flex gap-5">
        <Button variant="link" size="none" disabled={isSigningOut} onClick={() => void retry()}>
          Retry
        </Button>
        <Button variant="link" size="none" disabled={isSigningOut} onClick={() => void logout()}>
          {isSigningOut ? 'Signing out...' : 'Sign out'}
        </Button>
      </div>
      {logoutError && (
        <p role="alert" className="mt-4 text-center text-error">
          {logoutError}
        </p>
      )}
    </AuthFrame>
  );
}
