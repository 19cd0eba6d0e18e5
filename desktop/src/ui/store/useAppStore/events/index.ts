/*
 * Passes each server event to the handler of its type, from one table merged out of five groups.
 * Events of the waiting types are buffered while the store doesn't hold their session, and
 * handlers that bring a session in replay them. A type without a handler is ignored.
 */
import type { ServerEvent, ServerEventPayloads, ServerEventType } from '../../../../shared/types';
import type { EventHandlers, StoreAccess } from '../store-access';
import { bufferSessionEvent } from '../waiting-events';
import { historyEvents } from './history';
import { lifecycleEvents } from './lifecycle';
import { panelEvents } from './panel';
import { PERMISSION_EVENT_TYPES, permissionEvents } from './permissions';
import { streamEvents } from './stream';

const handlers: EventHandlers = {
  ...lifecycleEvents,
  ...historyEvents,
  ...streamEvents,
  ...permissionEvents,
  ...panelEvents,
};

/** These wait for their session where the store doesn't hold it yet. */
const WAITING_TYPES: ReadonlySet<ServerEventType> = new Set<ServerEventType>([
  ...PERMISSION_EVENT_TYPES,
  'session.execution-phase',
  'stream.message',
  'stream.tool_progress',
  'stream.user_prompt',
  'stream.user_message_pending',
]);

export function applyServerEvent(store: StoreAccess, event: ServerEvent): void {
  const { sessions } = store.get();
  const { sessionId } = event.payload as { sessionId?: string };
  // Other types go to their handler even then, so each handler must cope with a session that isn't
  // held.
  if (sessionId && WAITING_TYPES.has(event.type) && !sessions[sessionId]) {
    bufferSessionEvent(sessionId, event);
    return;
  }
  const handle = handlers[event.type] as
    | ((store: StoreAccess, payload: ServerEventPayloads[ServerEventType]) => void)
    | undefined;
  handle?.(store, event.payload);
}
