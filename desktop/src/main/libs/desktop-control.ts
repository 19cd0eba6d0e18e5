/** Keeps this machine's command stream open while a user is signed in, and carries out its commands. */
import { reportHandled } from '../../shared/report-handled';
import { pushToMainWindow } from '../main-window';
import { bridgeCommands } from './desktop-control-bridges';
import {
  type DesktopControlHandlers,
  processDesktopControlSSE,
  startDesktopControlStream,
} from './desktop-control-stream';
import { createStreamLoop } from './event-stream';
import { handleSpawnWorkspaceEvent, type SpawnWorkspaceEvent } from './subscriptions';
import { getMachineId } from './system-info';

const handlers: DesktopControlHandlers = {
  onSpawnWorkspace: async (command) => {
    const event = command as unknown as SpawnWorkspaceEvent;
    try {
      await handleSpawnWorkspaceEvent(event);
    } catch (error) {
      reportHandled(error);
      console.error('[desktop-control] Failed to spawn workspace:', event.workspace_id, error);
    }
  },
  onPendingConversation: async (command) => pushToMainWindow('pending-conversation', command),
  ...bridgeCommands,
};

const loop = createStreamLoop({
  tag: '[desktop-control]',
  open: (signal) => startDesktopControlStream(getMachineId(), signal),
  read: (response, signal) => processDesktopControlSSE(response, handlers, signal),
  onAuthExpired: () => pushToMainWindow('auth-expired'),
});

export const startDesktopControlStreamLoop = (): void => loop.start();
export const stopDesktopControlStreamLoop = (): void => loop.stop();
