import type { ClientEventPayloads, ClientEventType, ServerEvent } from '../../shared/types';
import { broadcast } from '../libs/session-hub';
import { forgetDelivered, isCurrentStore } from '../libs/session-runtime';
import type { SessionStore } from '../libs/session-store';

export { messageOf } from '../failure-text';

export type ClientEventHandler<Type extends ClientEventType> = (
  store: SessionStore,
  payload: ClientEventPayloads[Type],
) => Promise<void> | void;

/** Stores what an event says of its session, then sends it. An answer for a user who has gone is dropped. */
export function emit(store: SessionStore, event: ServerEvent): void {
  if (!isCurrentStore(store)) {
    console.log('[ipc-handlers] Session store not initialized');
    return;
  }
  if (event.type === 'session.clear_messages') {
    store.clearMessages(event.payload.sessionId);
    forgetDelivered(event.payload.sessionId);
  }
  broadcast(event);
}
