/** Which session opens when the user hasn't chosen one. */
import type { StoredSession } from '../../../shared/types';
import type { AppState, SessionState } from './types';

/** The user is at work on a new session: no event may put another one in its place. */
export const isStartHeld = (state: AppState): boolean =>
  state.pendingStart ||
  (state.showStartModal && state.startCardOpened) ||
  (!state.activeSessionId && state.prompt.trim() !== '');

/** An agent's main thread comes with the agent; before anyone has written there, a new user begins at the start card. */
export const isBegun = ({ isDefaultThread, lastPrompt }: StoredSession): boolean => !isDefaultThread || !!lastPrompt;

export const mayOpenByItself = (state: AppState): boolean => !state.activeSessionId && !isStartHeld(state);

/** The one with the latest time; among equals the first. */
export function latestOf<Session extends Pick<SessionState, 'updatedAt'>>(
  sessions: Session[],
  timeOf: (session: Session) => number = ({ updatedAt }) => updatedAt ?? 0,
): Session | undefined {
  return sessions.reduce<Session | undefined>(
    (latest, session) => (latest && timeOf(latest) >= timeOf(session) ? latest : session),
    undefined,
  );
}
