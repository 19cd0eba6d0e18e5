import type { SessionMessage } from '../../../shared/types';
import { clearSessionInterrupts } from '../pending-interrupts';
import { broadcast } from '../session-hub/broadcast';
import { broadcastPermissionDismissed, broadcastStreamMessage, broadcastUserPrompt } from '../session-hub/events';
import { forgetDelivered } from '../session-runtime';
import { performSyncRecovery } from '../sync-recovery';
import type { Subscription } from './registry';

/** The markers of a thread have lost their meaning: its transcript is built anew, here and in the page. */
export async function recoverTranscript(subscription: Subscription): Promise<void> {
  const { store, sessionId, callbacks, end } = subscription;
  const messages: SessionMessage[] = [];
  const markers: { lastEventId?: string; lastSseEventId?: undefined } = {
    lastEventId: undefined,
    lastSseEventId: undefined,
  };
  await performSyncRecovery(sessionId, {
    // How the session stands afterwards is the service's to say.
    onStatus: (status) => {
      if (status !== 'syncing' || end.signal.aborted) return;
      subscription.shownStatus = status;
      callbacks.onStatusChange(sessionId, status);
    },
    onClearMessages: () => {
      end.signal.throwIfAborted();
      forgetDelivered(sessionId);
      broadcast({ type: 'session.clear_messages', payload: { sessionId } });
    },
    onDismissPermissions: () => {
      store.getSession(sessionId)?.pendingPermissions.clear();
      clearSessionInterrupts(sessionId);
      broadcastPermissionDismissed(sessionId);
    },
    onMessage: (message) => {
      messages.push(message);
      broadcastStreamMessage(sessionId, message);
      // The page may still show it as waiting, or have given it back.
      if (message.type !== 'user_prompt' || !message.queue_item_id) return;
      broadcastUserPrompt(sessionId, message.prompt, message.queue_item_id);
    },
    onUpdateLastEventId: (eventId) => {
      markers.lastEventId = eventId;
    },
    onSyncRecovered: (message) => {
      store.transaction(() => {
        store.replaceMessages(sessionId, messages);
        store.updateSession(sessionId, markers);
      });
      broadcast({ type: 'session.sync_recovered', payload: { sessionId, message } });
    },
  });
}
