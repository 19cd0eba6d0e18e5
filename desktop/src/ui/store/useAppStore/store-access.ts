import type { ServerEvent, ServerEventPayloads, ServerEventType } from '../../../shared/types';
import type { AppState, SessionState } from './types';

export interface StoreAccess {
  get: () => AppState;
  set: (fields: Partial<AppState>) => void;
  /** Applies the events that came before their session did. */
  replayBufferedEvents: (sessionId: string, accepts?: (type: ServerEvent['type']) => boolean) => void;
}

/** What the store does about each event; one that is not named changes nothing. */
export type EventHandlers = {
  [Type in ServerEventType]?: (store: StoreAccess, payload: ServerEventPayloads[Type]) => void;
};

/** Changes one session's record and no other; nothing where it has gone or stays as it is. */
export function updateSession(
  { get, set }: Pick<StoreAccess, 'get' | 'set'>,
  id: string,
  change: (record: SessionState) => SessionState,
): void {
  const { sessions } = get();
  const record = sessions[id];
  const next = record && change(record);
  if (next && next !== record) set({ sessions: { ...sessions, [id]: next } });
}
