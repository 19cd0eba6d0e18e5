/*
 * Rebuilds a session's transcript through performSyncRecovery, which drives the callbacks given
 * here. The page is cleared and refilled message by message, while the same messages and the
 * newest marker are gathered in local variables. The store gets both only when the recovery is
 * reported as done.
 */
import type { SessionMessage } from '../../../shared/types';
import type { Subscription } from '../followed-sessions';
import { broadcast, broadcastStreamMessage, dismissQuestions, report } from '../session-hub';
import { forgetDelivered } from '../session-runtime';
import { performSyncRecovery } from '../sync-recovery';

/** The markers of a thread have lost their meaning: its transcript is built anew, here and in the page. */
export async function recoverTranscript(subscription: Subscription): Promise<void> {
  const { store, sessionId, end } = subscription;
  const messages: SessionMessage[] = [];
  const markers: { lastEventId?: string; lastSseEventId?: undefined } = {
    lastEventId: undefined,
    lastSseEventId: undefined,
  };
  await performSyncRecovery(sessionId, {
    onStatus: (status) => void report(store, sessionId, { type: 'rebuilding', isUnderWay: status === 'syncing' }),
    onClearMessages: () => {
      // Throws before anything is cleared if the subscription has ended meanwhile.
      end.signal.throwIfAborted();
      forgetDelivered(sessionId);
      broadcast({ type: 'session.clear_messages', payload: { sessionId } });
    },
    onDismissPermissions: () => dismissQuestions(store, sessionId),
    onMessage: (message) => {
      messages.push(message);
      broadcastStreamMessage(sessionId, message, true);
    },
    onUpdateLastEventId: (eventId) => {
      markers.lastEventId = eventId;
    },
    onSyncRecovered: (message) => {
      // Messages and markers change together: a new marker beside old messages would let the next
      // stream start behind events that the store lacks.
      store.transaction(() => {
        store.replaceMessages(sessionId, messages);
        store.updateSession(sessionId, markers);
      });
      broadcast({ type: 'session.sync_recovered', payload: { sessionId, message } });
    },
  });
}
