/*
 * Checks what the helpers of `async` promise when calls overlap or fail: a shared flight, a single
 * follow-up run, one current request, and order within a key. Counters and logs of finished work
 * show what really ran.
 */
import { expect, test } from 'vitest';
import { keyedQueue, newestWins, onceMoreAfter, singleFlight } from './async';

test('one flight a key is shared, and a failed one can be tried again', async () => {
  const fly = singleFlight<string, number>();
  let runs = 0;
  const work = async () => {
    runs += 1;
    if (runs === 1) throw new Error('first');
    return runs;
  };
  const [a, b] = await Promise.allSettled([fly('k', work), fly('k', work)]);
  // Both calls share the one failed flight, so `runs` is 1; the next call can start afresh because
  // the failure removed the key.
  expect([a?.status, b?.status, runs]).toEqual(['rejected', 'rejected', 1]);
  expect(await fly('k', work)).toBe(2);
});

test('what is asked for during a run, even one that fails, leads to one more', async () => {
  let runs = 0;
  const run = onceMoreAfter(async () => {
    runs += 1;
    await new Promise((resolve) => setImmediate(resolve));
    if (runs === 1) throw new Error('first');
  });
  // The first call starts a run at once; the other 98 only ask for more, which adds up to one
  // further run.
  await Promise.all(Array.from({ length: 99 }, run));
  expect(runs).toBe(2);
  await run();
  expect(runs).toBe(3);
});

test('only the newest request is current', () => {
  const guard = newestWins();
  const first = guard.begin();
  const second = guard.begin();
  expect([first(), second()]).toEqual([false, true]);
  guard.cancel();
  expect(second()).toBe(false);
});

test('queued work of a key keeps its order past a failure', async () => {
  const queue = keyedQueue<string>();
  const done: string[] = [];
  const slow = queue('k', async () => {
    await new Promise((resolve) => setImmediate(resolve));
    done.push('slow');
    throw new Error('no');
  });
  const next = queue('k', async () => done.push('next'));
  const other = queue('other', async () => done.push('other'));
  await Promise.allSettled([slow, next, other]);
  // "other" has its own key and does not wait for "slow".
  expect(done).toEqual(['other', 'slow', 'next']);
});
