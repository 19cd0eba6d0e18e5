/*
 * Checks on fake timers that updates of one deal are merged within a window and delivered once at
 * its end, and that `clear` drops what still waits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DealUpdate } from '../../../shared/types';
import { createDealUpdateCoalescer, DEAL_UPDATE_COALESCE_MS } from './deal-updates';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const update = (dealId: string, fields: Partial<DealUpdate> = {}): DealUpdate => ({
  dealId,
  conversationIds: [],
  threadIds: [],
  ...fields,
});

test('one delivery for each deal and window, with everything that the window brought', () => {
  const deliver = vi.fn();
  const { schedule, clear } = createDealUpdateCoalescer(deliver);
  schedule(update('a', { state: 'open', updatedAt: '1', conversationIds: ['c1'] }));
  schedule(update('b'));
  vi.advanceTimersByTime(DEAL_UPDATE_COALESCE_MS - 1);
  // Comes 1ms before the end and doesn't prolong the window, which runs from the first update.
  schedule(update('a', { state: 'paid', conversationIds: ['c2', 'c1'], threadIds: ['t1'] }));
  expect(deliver).not.toHaveBeenCalled();

  vi.advanceTimersByTime(1);
  // Deal `a` keeps its first place. The later `paid` wins, `updatedAt` stays `1` because the later
  // update has none, and `c1` is listed once.
  expect(deliver.mock.calls).toEqual([
    [{ dealId: 'a', state: 'paid', updatedAt: '1', conversationIds: ['c1', 'c2'], threadIds: ['t1'] }],
    [update('b')],
  ]);

  // Begins a second window, since the first has been delivered.
  schedule(update('a'));
  vi.advanceTimersByTime(DEAL_UPDATE_COALESCE_MS - 1);
  expect(deliver).toHaveBeenCalledTimes(2);
  clear();
  vi.runAllTimers();
  expect(deliver).toHaveBeenCalledTimes(2);
});
