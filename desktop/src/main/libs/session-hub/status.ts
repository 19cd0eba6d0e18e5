import type { SessionStatus } from '../../../shared/types';
import { isCurrentStore } from '../session-runtime';
import { looksAlike, type SessionStore, type WorkFact, workAfter } from '../session-store';
import { broadcastSessionStatus } from './events';

/**
 * The one place at which a session's status changes: everybody says what happened, and the row is written and the page
 * told only where that makes a difference. Gives the status that follows; none for a session that is not here.
 */
export function report(store: SessionStore, sessionId: string, fact: WorkFact): SessionStatus | undefined {
  const session = store.getSession(sessionId);
  if (!session) return undefined;
  const { work } = session;
  const next = workAfter(work, fact, store.nextMoment());
  // What a summary tells may have happened long ago.
  store.setWork(sessionId, next, { touchUpdatedAt: fact.type !== 'summary' });
  if (!looksAlike(work, next) && isCurrentStore(store)) broadcastSessionStatus(sessionId);
  return session.status;
}
