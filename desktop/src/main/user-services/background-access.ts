/*
 * Ties the background bridge to the signed-in user as one user service. Preparing hands the
 * bridge's starter to the workspace spawner and passes bridge issues on to the main window. After
 * a resume the bridge is told to reconnect, and forgetting a user runs its logout. A logout that
 * throws or answers with a warning ends in a dialog, not in a rejected promise.
 */
import { dialogs } from '../../platform';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import { currentUserId } from '../libs/auth';
import { inBackground } from '../libs/background';
import {
  ensureBackgroundBridge,
  runBackgroundBridge,
  setBackgroundBridgeIssueListener,
  signalBackgroundBridgeReconnect,
  wasBridgeWanted,
  withBackgroundBridgeLifecycle,
} from '../libs/background-bridge';
import type { UserService } from '../libs/user-work';
import { setUserRootRuntimeOwner } from '../libs/workspace-spawner';
import { pushToMainWindow } from '../main-window';

/** The user's agents reach this computer also while the application is closed, if the user wants it so. */
export const backgroundAccess: UserService = {
  name: 'Background access',
  prepare: () => {
    setUserRootRuntimeOwner(ensureBackgroundBridge);
    setBackgroundBridgeIssueListener((issue) => pushToMainWindow('bridge:issue', issue));
  },
  onResume: () => inBackground(reconnect(), '[power] Failed to signal background bridge after resume:'),
  forget: async (userId) => {
    // A bridge that was not wanted needs no logout, so no command runs and no warning can appear.
    if (!wasBridgeWanted()) return;
    try {
      const { warning } = await runBackgroundBridge('logout', userId);
      if (warning) warn(warning);
    } catch (error) {
      reportHandled(error);
      const cause = errorText(error, '');
      warn(
        `Could not confirm background bridge shutdown. Check Settings > Devices or run kavu bridge stop. ${cause}`.trim(),
      );
    }
  },
};

async function reconnect(): Promise<void> {
  const userId = await currentUserId();
  if (userId) await withBackgroundBridgeLifecycle(() => signalBackgroundBridgeReconnect(userId));
}

/**
 * Does not wait for the dialog, so forgetting a user is not held up until somebody closes it.
 */
function warn(message: string): void {
  inBackground(dialogs.showWarning({ title: 'Background access', message }), '[auth] Warning could not be shown:');
}
