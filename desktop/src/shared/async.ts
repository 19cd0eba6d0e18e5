import { reportHandled } from './report-handled';

/** Runs one operation a key at a time; callers that come meanwhile share its outcome. */
export function singleFlight<Key, Result>(): (key: Key, run: () => Promise<Result>) => Promise<Result> {
  const flights = new Map<Key, Promise<Result>>();
  return (key, run) => {
    const current = flights.get(key);
    if (current) return current;
    const flight = run().finally(() => {
      if (flights.get(key) === flight) flights.delete(key);
    });
    flights.set(key, flight);
    return flight;
  };
}

/** However often it is asked for during a run: one more run follows, and no two go on at the same time. */
export function onceMoreAfter(run: () => Promise<unknown>): () => Promise<void> {
  let isWanted = false;
  const flights = singleFlight<'run', void>();
  return () => {
    isWanted = true;
    return flights('run', async () => {
      while (isWanted) {
        isWanted = false;
        await run().catch(reportHandled);
      }
    });
  };
}

/** Begins something beside other work: whoever waits for it later still learns of its failure, and nobody else. */
export function besides<Result>(work: Promise<Result>): Promise<Result> {
  work.catch(() => undefined);
  return work;
}

/** Numbers requests so that only the newest one's answer counts: `const isCurrent = begin(); await …; if (!isCurrent()) return;` */
export function newestWins(): { begin: () => () => boolean; cancel: () => void } {
  let newest = 0;
  return {
    begin: () => {
      newest += 1;
      const mine = newest;
      return () => mine === newest;
    },
    cancel: () => {
      newest += 1;
    },
  };
}

/** The same by key; `forget` makes every request so far an old one. */
export function newestByKey<Key>(): { begin: (key: Key) => () => boolean; forget: () => void } {
  const newest = new Map<Key, object>();
  return {
    begin: (key) => {
      const mine = {};
      newest.set(key, mine);
      return () => newest.get(key) === mine;
    },
    forget: () => newest.clear(),
  };
}

export interface KeyedQueue<Key> {
  <Result>(key: Key, work: () => Promise<Result>): Promise<Result>;
  /** Whether work of this key runs or waits. */
  isBusy(key: Key): boolean;
  /** Done once all that was queued before has ended, well or not. */
  settled(): Promise<void>;
}

/** Runs the work of one key in the order it was queued; a failure does not stop what comes after it. */
export function keyedQueue<Key>(): KeyedQueue<Key> {
  const tails = new Map<Key, Promise<void>>();
  const run = <Result>(key: Key, work: () => Promise<Result>): Promise<Result> => {
    const result = (tails.get(key) ?? Promise.resolve()).then(work);
    const tail = result.then(
      () => undefined,
      () => undefined,
    );
    tails.set(key, tail);
    void tail.then(() => {
      if (tails.get(key) === tail) tails.delete(key);
    });
    return result;
  };
  return Object.assign(run, {
    isBusy: (key: Key) => tails.has(key),
    settled: async () => void (await Promise.all(tails.values())),
  });
}

/** Like `Promise.allSettled`, a few at a time: hundreds of requests that begin together hold up what a user waits for. */
export async function settleInTurn<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
  limit = 6,
): Promise<PromiseSettledResult<Result>[]> {
  const outcomes: PromiseSettledResult<Result>[] = [];
  const left = items.entries();
  const lane = async () => {
    for (const [index, item] of left) {
      const [outcome] = await Promise.allSettled([work(item)]);
      outcomes[index] = outcome as PromiseSettledResult<Result>;
    }
  };
  await Promise.all(Array.from({ length: limit }, lane));
  return outcomes;
}

/** Gives up waiting after a time; the operation itself goes on, unheard. */
export function withTimeout<Result>(
  operation: Promise<Result>,
  ms: number,
  message = 'Request timed out',
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(message)), ms);
    operation.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
