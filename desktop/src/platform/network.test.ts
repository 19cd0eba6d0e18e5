/*
 * Checks the network watcher with fake timers and a made-up address list, which the test replaces
 * between the watcher's looks.
 */
import { networkInterfaces } from 'node:os';
import { expect, test, vi } from 'vitest';
import { watchNetwork } from './network';

vi.mock('node:os', () => ({ networkInterfaces: vi.fn() }));

test('an address that is gone is told once; a new one means nothing', () => {
  // Must come before the watcher starts, or its interval would run on real time.
  vi.useFakeTimers();
  const have = (...addresses: string[]) =>
    vi.mocked(networkInterfaces).mockReturnValue({ wlan: addresses.map((address) => ({ address })) as never });
  have('192.168.0.7');
  const lost = vi.fn();
  const stop = watchNetwork(lost);
  have('192.168.0.7', '10.0.0.2');
  vi.advanceTimersByTime(10_000);
  expect(lost).not.toHaveBeenCalled();
  have('10.0.0.2');
  vi.advanceTimersByTime(10_000);
  // Ten seconds hold five looks at 2000 ms, yet only the first finds the address missing.
  expect(lost.mock.calls).toEqual([[['192.168.0.7']]]);
  stop();
});
