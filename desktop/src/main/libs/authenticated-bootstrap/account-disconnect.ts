import type { IdentityCleanupReason } from '../auth';
import { withBackgroundBridgeLifecycle } from '../background-bridge';
import { endUserWork, forgetUser, stopUserWork } from '../user-work';

/**
 * Ends all that runs under a user before the identity changes; no token is handed out meanwhile. Takes its turn
 * with other work on background access. Fails only when a client or bridge cannot be stopped.
 */
export function disconnectAccount(userId: string, reason: IdentityCleanupReason): Promise<void> {
  return withBackgroundBridgeLifecycle(async () => {
    stopUserWork('account-disconnect');
    await endUserWork();
    // An expired session is the same user's again after the next sign-in, so background access stays.
    if (reason !== 'refresh_failed') await forgetUser(userId);
  });
}
