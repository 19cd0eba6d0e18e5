/**
 * The user's choice about product analytics, kept for each account on this device. A choice counts only once it is
 * stored: while it is being read or written analytics is off, and only the newest sign-in or choice is published.
 */
import { reportHandled } from '../../../shared/report-handled';
import type { AnalyticsSession } from './events';
import type { ProductAnalytics } from './queue';

export interface ConsentSnapshot {
  identity: string | null;
  enabled: boolean;
  ready: boolean;
  /** The last choice could not be stored. */
  error: boolean;
}

type ConsentStorage = Pick<Storage, 'getItem' | 'setItem'>;
type Queue = Pick<ProductAnalytics, 'setSession' | 'setConsent'>;

export type AnalyticsConsentStore = ReturnType<typeof createAnalyticsConsentStore>;

const keyOf = (identity: string) => `product-analytics-v1:${encodeURIComponent(identity)}`;

export function createAnalyticsConsentStore(queue: Queue, storage: ConsentStorage) {
  let snapshot: ConsentSnapshot = { identity: null, enabled: false, ready: false, error: false };
  let scope: string | undefined;
  let generation = 0;
  let load: Promise<void> = Promise.resolve();
  let writes: Promise<unknown> = Promise.resolve();
  let writeCount = 0;
  /** Accounts whose choice was changed here and is not yet confirmed as an enabling write. */
  const heldOff = new Set<string>();
  const latestWrite = new Map<string, number>();
  const listeners = new Set<() => void>();

  function publish(next: ConsentSnapshot): void {
    snapshot = next;
    for (const listener of [...listeners]) listener();
  }

  function begin(identity: string | null): number {
    generation += 1;
    queue.setConsent(false);
    publish({ identity, enabled: false, ready: false, error: false });
    return generation;
  }

  function finish(identity: string, enabled: boolean, error = false): void {
    queue.setConsent(enabled);
    publish({ identity, enabled, ready: true, error });
  }

  async function read(identity: string, mine: number): Promise<void> {
    await writes.catch(() => undefined);
    let stored: string | null = null;
    try {
      stored = storage.getItem(keyOf(identity));
    } catch (error) {
      reportHandled(error);
    }
    if (mine === generation) finish(identity, stored === 'true' && !heldOff.has(identity));
  }

  return {
    getSnapshot: (): ConsentSnapshot => snapshot,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },

    setSession(session: AnalyticsSession | null): Promise<void> {
      queue.setSession(session);
      const identity = session?.identity ?? null;
      if (identity === snapshot.identity && session?.scope === scope) return load;
      scope = session?.scope;
      const mine = begin(identity);
      load = identity ? read(identity, mine) : Promise.resolve();
      return load;
    },

    async setEnabled(value: boolean): Promise<void> {
      const { identity } = snapshot;
      if (!identity) return;
      const mine = begin(identity);
      writeCount += 1;
      const ticket = writeCount;
      latestWrite.set(identity, ticket);
      heldOff.add(identity);
      const write = writes
        .catch(() => undefined)
        .then(() => {
          storage.setItem(keyOf(identity), String(value));
          if (value && latestWrite.get(identity) === ticket) heldOff.delete(identity);
        });
      writes = write;
      try {
        await write;
        if (mine === generation) finish(identity, value);
      } catch (error) {
        reportHandled(error);
        if (mine === generation) finish(identity, false, true);
      }
    },

    /** Calls back once the present choice is known, if it is a yes and still the newest. */
    whenReady(callback: () => void): void {
      const mine = generation;
      load
        .then(() => {
          if (mine === generation && snapshot.enabled) callback();
        })
        .catch((error) => reportHandled(error));
    },
  };
}
