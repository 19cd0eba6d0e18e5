import type { ClientEventPayloads, ClientEventType, ServerEvent } from '../../shared/types';
import { broadcast } from '../libs/session-hub';
import { forgetDelivered, isCurrentStore } from '../libs/session-runtime';
import type { SessionStore } from '../libs/session-store';

export type ClientEventHandler<Type extends ClientEventType> = (
  store: SessionStore,
  payload: ClientEventPayloads[Type],
) => Promise<void> | void;

/** Stores what an event says of its session, then sends it. An answer for a user who has gone is dropped. */
export function emit(store: SessionStore, event: ServerEvent): void {
  if (!isCurrentStore(store)) return;
  if (event.type === 'session.status') {
    store.updateSession(event.payload.sessionId, { status: event.payload.status });
  } else if (event.type === 'session.clear_messages') {
    store.clearMessages(event.payload.sessionId);
    forgetDelivered(event.payload.sessionId);
  }
  broadcast(event);
}

const NO_ANSWER = 'fetch failed';
const UNREACHABLE = "We couldn't connect to Kavu. Check your connection and try again.";

/** The text that the user reads; `fallback` stands in for a failure without one. */
export function messageOf(error: unknown, fallback = ''): string {
  const message = error instanceof Error ? error.message : String(error ?? '');
  return message === NO_ANSWER ? UNREACHABLE : message || fallback;
}

/** The same for a failure that was written down with its kind, as a failed turn's is. */
export const failureText = (text: string): string => (text.endsWith(`: ${NO_ANSWER}`) ? UNREACHABLE : text);
