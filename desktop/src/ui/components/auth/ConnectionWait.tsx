import { CloudOff } from 'lucide-react';
import { useAuthStore } from '../../store/useAuthStore';
import { Button } from '../shared/Button';
import { AuthFrame } from './AuthFrame';
import { AuthHeading } from './auth-controls';

/** The stored sign-in could not be confirmed yet. The page goes on by itself once the service answers. */
export function ConnectionWait() {
  const { sessionError, logoutError, isSigningOut, initialize, logout } = useAuthStore();
  return (
    <AuthFrame centred>
      <CloudOff size={32} strokeWidth={1.5} className="mb-5 text-ink-400" aria-hidden="true" />
      <AuthHeading
        title="Waiting for a connection"
        subtitle={<span role="status">{sessionError} Your saved sign-in has not been removed.</span>}
      />
      <div className="flex gap-5">
        <Button variant="link" size="none" disabled={isSigningOut} onClick={() => void initialize()}>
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
