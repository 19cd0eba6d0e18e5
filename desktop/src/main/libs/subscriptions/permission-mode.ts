/*
 * Brings a followed session's permission mode in line with the service: one fetch, whose answer
 * goes to the store and then to the subscription's callbacks.
 */
import { reportHandled } from '../../../shared/report-handled';
import type { PermissionMode } from '../../../shared/types';
import { fetchPermissionMode } from '../backend-client';
import type { Subscription } from './registry';

export function applyPermissionMode({ store, sessionId, callbacks }: Subscription, permissionMode: PermissionMode) {
  store.updateSession(sessionId, { permissionMode }, { touchUpdatedAt: false });
  callbacks.onPermissionModeChanged?.(sessionId, permissionMode);
}

/** Another device may have changed the mode while nobody here followed the thread. */
export async function refreshPermissionMode(subscription: Subscription): Promise<void> {
  try {
    const mode = await fetchPermissionMode(subscription.sessionId);
    // While the fetch was under way the subscription may have ended, or the mode become known;
    // this answer may then be the older one.
    if (subscription.end.signal.aborted || subscription.knowsPermissionMode) return;
    applyPermissionMode(subscription, mode);
  } catch (error) {
    // A failure ends here, since the caller doesn't await this.
    reportHandled(error, 'desktop/src/main/libs/subscriptions/permission-mode:1');
    console.warn(`[startup-sync] Permission mode refresh failed for ${subscription.sessionId}:`, error);
  }
}
