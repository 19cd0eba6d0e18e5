import { useAuthStore } from '../../store/useAuthStore';
import { MessageBox } from '../shared/MessageBox';

/** Tells a person who was at work why the window has changed. */
export function ExpiredNote() {
  const hasExpired = useAuthStore((state) => state.hasExpired);
  if (!hasExpired) return null;
  return (
    <MessageBox tone="info" className="mb-6 w-full">
      Your sign-in has ended. Sign in again to go on where you left off.
    </MessageBox>
  );
}
