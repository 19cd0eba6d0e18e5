/**
 * Accounts whose profile has been confirmed, as far as this device knows. Their main layout opens before the service
 * has answered.
 */
import { reportHandled } from '../../shared/report-handled';

const keyOf = (userId: string) => `profile-confirmed-v1:${encodeURIComponent(userId)}`;

export function isKnownAsConfirmed(userId: string): boolean {
  try {
    return localStorage.getItem(keyOf(userId)) === 'true';
  } catch (error) {
    reportHandled(error, 'desktop/src/ui/store/confirmed-profiles:1');
    return false;
  }
}

export function rememberConfirmed(userId: string, isConfirmed: boolean): void {
  try {
    localStorage.setItem(keyOf(userId), String(isConfirmed));
  } catch (error) {
    reportHandled(error, 'desktop/src/ui/store/confirmed-profiles:2');
  }
}
