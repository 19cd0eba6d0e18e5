/**
 * What every part of the session pipeline shares while one user is signed in: the open session store, whether the
 * sessions have been brought in line with the service, and which messages the page has. It imports none of them.
 *
 * All work is bound to the store it began with. After each wait it asks `isCurrentStore`: once the user has signed
 * out or changed, the answer is no, and the work writes and announces nothing more.
 */
import type { SessionStore } from './session-store';

let open: SessionStore | null = null;
let wasEmpty = false;
let syncDone = false;
const delivered = new Map<string, Set<string>>();

export const currentSessionStore = (): SessionStore | null => open;
export const isCurrentStore = (store: SessionStore): boolean => open === store;

export function setSessionStore(store: SessionStore): void {
  if (open !== store) delivered.clear();
  open = store;
  wasEmpty = store.listSessions().length === 0;
}

/** The user's background work has stopped: what is still under way belongs to nobody. */
export function releaseSessionStore(): void {
  open = null;
  syncDone = false;
}

/** The signed-in user has changed, or is gone. */
export class UserChangedError extends Error {
  override readonly name = 'UserChangedError';
}

/** Waits for something that is done for a store; fails when its user has gone meanwhile, whatever came of it. */
export async function whileCurrent<Result>(store: SessionStore, work: Promise<Result>): Promise<Result> {
  const [outcome] = await Promise.allSettled([work]);
  if (!isCurrentStore(store)) throw new UserChangedError('The signed-in user has changed');
  if (outcome.status === 'rejected') throw outcome.reason;
  return outcome.value;
}

/** A session is at work as long as the service has not said whether it takes a prompt, or an answer. */
export const isSending = (store: SessionStore, sessionId: string): boolean =>
  (store.getSession(sessionId)?.work.underWay ?? 0) > 0;

/** The service doesn't have this session yet, and that means nothing: its first prompt has not been answered. */
export const isFirstPromptUnderWay = (store: SessionStore, sessionId: string): boolean =>
  isSending(store, sessionId) && !store.getSession(sessionId)?.claudeSessionId;

/** True once a sync's result has been applied, until the user's background work stops. */
export const isSyncDone = (): boolean => syncDone;

export function markSyncDone(): void {
  syncDone = true;
}

/** The user is new to this computer: which sessions have come by now says nothing about which was used last. */
export const isBeingFilled = (): boolean => wasEmpty && !syncDone;

const DELIVERED_IDS_PER_SESSION = 2000;

/**
 * Notes that the page has a message; false when it had it before. A stream that is taken up again, a catch-up and a
 * history page overlap, and the page shows each tool result and prompt as often as it comes.
 */
export function noteDelivered(sessionId: string, messageId: string): boolean {
  let ids = delivered.get(sessionId);
  if (!ids) {
    ids = new Set();
    delivered.set(sessionId, ids);
  }
  if (ids.has(messageId)) return false;
  ids.add(messageId);
  if (ids.size > DELIVERED_IDS_PER_SESSION) ids.delete(ids.values().next().value as string);
  return true;
}

/** The page has emptied, or lost, the session's transcript. */
export function forgetDelivered(sessionId: string): void {
  delivered.delete(sessionId);
}
