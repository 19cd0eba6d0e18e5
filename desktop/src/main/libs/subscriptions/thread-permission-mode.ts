/*
 * Stores a thread's permission mode and tells the page of it, whether a stream event brought the
 * mode or it was fetched from the service.
 */
import { reportHandled } from '../../../shared/report-handled';
import type { PermissionMode } from '../../../shared/types';
import { fetchPermissionMode } from '../backend-client';
import type { Subscription } from '../followed-sessions';
import { broadcast } from '../session-hub/broadcast';

export function applyPermissionMode({ store, sessionId }: Subscription, permissionMode: PermissionMode) {
  store.updateSession(sessionId, { permissionMode }, { touchUpdatedAt: false });
  broadcast({ type: 'permission.mode', payload: { sessionId, permissionMode } });
}

/** Another device may have changed the mode while nobody here followed the thread. */
export async function refreshPermissionMode(subscription: Subscription): Promise<void> {
  try {
    const mode = await fetchPermissionMode(subscription.sessionId);
    // Both can change during the request: the subscription may have ended, or the stream may have
    // named a mode, which then wins over the fetched one.
    if (subscription.end.signal.aborted || subscription.knowsPermissionMode) return;
    applyPermissionMode(subscription, mode);
  } catch (error) {
    reportHandled(error);
    console.warn(`[startup-sync] Permission mode refresh failed for ${subscription.sessionId}:`, error);
  }
}
