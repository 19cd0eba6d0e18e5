import { bridge } from '../platform';
import type { Sender } from '../platform/types';
import { CLIENT_EVENT_CHANNEL } from '../shared/bridge';
import { reportHandled } from '../shared/report-handled';
import type { ClientEvent } from '../shared/types';
import { validateEventFrame } from './bridge-handler';
import { handleClientEvent } from './ipc-handlers';
import { maybeProcessPendingDeepLink } from './libs/kavu-links';
import { maybeBroadcastPendingInterrupts } from './libs/session-hub';
import { setWindowReady } from './main-window';

/** Each event is handled as it comes, beside those still in work; nothing goes back on this channel. */
export function receiveClientEvents(): void {
  bridge.on(CLIENT_EVENT_CHANNEL, async (sender: Sender, event: ClientEvent) => {
    try {
      validateEventFrame(sender.frame);
      await handleClientEvent(event);
      if (event.type === 'ui.ready') await greetPage();
    } catch (error) {
      reportHandled(error);
      console.error('[ipc] client-event handling failed:', error);
    }
  });
}

/** The page listens from now on: it gets what had to wait for it. */
async function greetPage(): Promise<void> {
  setWindowReady();
  maybeProcessPendingDeepLink();
  await maybeBroadcastPendingInterrupts();
}
