import type { SessionStore } from '../session-store';

/** The signed-in user's store; fails while nobody is signed in. */
export async function getSessionStore(): Promise<SessionStore> {
  throw new Error('[sessions] Missing user_id for sessions store');
}
