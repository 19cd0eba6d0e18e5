/**
 * Accounts whose profile has been confirmed, as far as this device knows. Their main layout opens before the service
 * has answered.
 */
import { reportHandled } from '../../shared/report-handled';

const PREFIX = 'profile-confirmed-v1:';
const keyOf = (userId: string) => PREFIX + encodeURIComponent(userId);

/** Whether anybody has been in the main layout here; who it is is known only later in a start. */
export function hasConfirmedUser(): boolean {
  try {
    return Object.keys(localStorage).some((key) => key.startsWith(PREFIX) && localStorage.getItem(key) === 'true');
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

export function isKnownAsConfirmed(userId: string): boolean {
  try {
    return localStorage.getItem(keyOf(userId)) === 'true';
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

export function rememberConfirmed(userId: string, isConfirmed: boolean): void {
  try {
    localStorage.setItem(keyOf(userId), String(isConfirmed));
  } catch (error) {
    reportHandled(error);
  }
}
