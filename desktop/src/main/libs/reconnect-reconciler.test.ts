/*
 * Drives the reconciler with fake timers, which also move the `Date.now` it reads by default. The
 * first test counts runs across the cool-down of 30 seconds, the second lets a run fail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createReconnectReconciler } from './reconnect-reconciler';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the first connect misses nothing; later ones share a run a cool-down', async () => {
  const reconcile = vi.fn(async () => undefined);
  const reconciler = createReconnectReconciler({ reconcile });
  const connectAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    reconciler.onConnected();
    await vi.advanceTimersByTimeAsync(0);
  };
  await connectAfter(0);
  expect(reconcile).toHaveBeenCalledTimes(0);
  await connectAfter(0);
  expect(reconcile).toHaveBeenCalledTimes(1);
  // Ten seconds after the first run, 20,000 ms of the cool-down remain. The next connect finds
  // that timer waiting and adds none.
  await connectAfter(10_000);
  await connectAfter(0);
  await vi.advanceTimersByTimeAsync(19_999);
  expect(reconcile).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(reconcile).toHaveBeenCalledTimes(2);
  await connectAfter(1000);
  reconciler.cancelPending();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(reconcile).toHaveBeenCalledTimes(2);
});

test('a failed run is reported and the next reconnect tries again', async () => {
  const failure = new Error('offline');
  const reconcile = vi.fn().mockRejectedValueOnce(failure).mockResolvedValue(undefined);
  const onError = vi.fn();
  const reconciler = createReconnectReconciler({ reconcile, cooldownMs: 0, onError });
  // The first connect only marks the start, the second runs and fails, the third succeeds: two
  // runs, one error.
  for (let connect = 0; connect < 3; connect += 1) {
    reconciler.onConnected();
    await vi.advanceTimersByTimeAsync(0);
  }
  expect(onError).toHaveBeenCalledExactlyOnceWith(failure);
  expect(reconcile).toHaveBeenCalledTimes(2);
});
