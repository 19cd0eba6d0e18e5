/*
 * Opens the signed-in user's session store and makes it the shared one.
 */
import { currentSessionStore, setSessionStore } from '../session-runtime';
import { SessionStore } from '../session-store';
import { userStore } from '../user-database';

const sessions = userStore(
  'sessions.db',
  (path) => new SessionStore(path),
  '[sessions] Missing user_id for sessions store',
);

/** The signed-in user's store; fails while nobody is signed in. */
export async function getSessionStore(): Promise<SessionStore> {
  const store = await sessions.open();
  // Setting the same store again would measure `wasEmpty` afresh, and `isBeingFilled` would turn
  // false with the first session that arrives.
  if (currentSessionStore() !== store) setSessionStore(store);
  return store;
}
