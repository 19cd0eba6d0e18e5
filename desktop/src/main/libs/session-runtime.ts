/**
 * What every part of the session pipeline shares while one user is signed in: the open session store and whether
 * the sessions have been brought in line with the service. It imports none of them.
 *
 * All work is bound to the store it began with. After each wait it asks `isCurrentStore`: once the user has signed
 * out or changed, the answer is no, and the work writes and announces nothing more.
 */
import type { SessionStore } from './session-store';

let open: { userId: string; store: SessionStore } | null = null;
let syncDone = false;

export const currentSessionStore = (): SessionStore | null => open?.store ?? null;
export const currentStoreUser = (): string | null => open?.userId ?? null;
export const isCurrentStore = (store: SessionStore): boolean => open?.store === store;

export function useSessionStore(userId: string, store: SessionStore): void {
  open = { userId, store };
}

export function releaseSessionStore(): void {
  open = null;
  syncDone = false;
}

/** True once a sync's result has been applied, until the user's background work stops. */
export const isSyncDone = (): boolean => syncDone;

export function setSyncDone(done: boolean): void {
  syncDone = done;
}
