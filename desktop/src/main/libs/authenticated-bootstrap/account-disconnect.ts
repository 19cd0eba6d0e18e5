import { dialogs } from '../../../platform';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { IdentityCleanupReason } from '../auth';
import { inBackground } from '../background';
import { runBackgroundBridge, withBackgroundBridgeLifecycle } from '../background-bridge';
import { stopUserWork } from '../user-work';
import { stopAllWeChatBridges } from '../wechat-bridge-spawner';
import { stopAllWhatsAppBridges } from '../whatsapp-bridge-spawner';
import { killAllWorkspaces, setWorkspaceSpawnerShuttingDown } from '../workspace-spawner';

/**
 * Ends all that runs under a user before the identity changes; no token is handed out meanwhile. Takes its turn
 * with other work on background access. Fails only when a client or bridge cannot be stopped.
 */
export function disconnectAccount(userId: string, reason: IdentityCleanupReason): Promise<void> {
  return withBackgroundBridgeLifecycle(async () => {
    setWorkspaceSpawnerShuttingDown(true);
    stopUserWork('account-disconnect');
    await killAllWorkspaces();
    await stopAllWhatsAppBridges();
    await stopAllWeChatBridges();
    // An expired session is the same user's again after the next sign-in, so background access stays.
    if (reason !== 'refresh_failed') await endBackgroundAccess(userId);
  });
}

async function endBackgroundAccess(userId: string): Promise<void> {
  try {
    const { warning } = await runBackgroundBridge('logout', userId);
    if (warning) warn(warning);
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/authenticated-bootstrap/account-disconnect:1');
    const cause = errorText(error, '');
    warn(
      `Could not confirm background bridge shutdown. Check Settings > Devices or run kavu bridge stop. ${cause}`.trim(),
    );
  }
}

function warn(message: string): void {
  inBackground(dialogs.showWarning({ title: 'Background access', message }), '[auth] Warning could not be shown:');
}
