/*
 * Drives the queue and the consent store with a mocked transport and a fake clock, so that limits
 * of minutes and hours are checked to the millisecond. Each test starts with a fresh queue, signed
 * in and agreed to. What was sent is read from the transport's recorded calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAnalyticsConsentStore, createProductAnalytics, sanitizeAcquisitionTouch } from '.';
import type { AnalyticsBatch } from './queue';

const transport = vi.fn(async (_batch: AnalyticsBatch, _context: { token: string; signal: AbortSignal }) => true);
const session = { identity: 'ada', token: 'token-1', scope: 'first' };
let queue: ReturnType<typeof createProductAnalytics>;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-01T10:00:00Z') });
  transport.mockReset().mockResolvedValue(true);
  queue = createProductAnalytics({ platform: 'desktop', transport });
  // The session comes first: a change of user switches consent off, so a yes given before it would
  // be lost.
  queue.setSession(session);
  queue.setConsent(true);
});
afterEach(() => vi.useRealTimers());

const sentCounts = () => transport.mock.calls.map(([batch]) => batch.events.length);

test('keeps the newest hundred events through a broken connection and sends them in batches', async () => {
  transport.mockResolvedValueOnce(false);
  // A screen that is not on the list, like 'nowhere', is recorded as 'other'; only the last event
  // names a known one.
  for (let index = 0; index < 120; index += 1) queue.track('screen_view', index === 119 ? 'wallet' : 'nowhere');
  await vi.advanceTimersByTimeAsync(10_000);
  // The timer sends one batch of 50, which is refused. That ends the round, and the events stay
  // queued.
  expect(sentCounts()).toEqual([50]);
  await queue.flush();
  // Of 120 events the newest 100 were kept, so the next flush sends 50 and 50.
  expect(sentCounts()).toEqual([50, 50, 50]);
  expect(transport.mock.calls[2]![0]).toMatchObject({ consent_version: 'product-analytics-v1' });
  expect(transport.mock.calls[2]![0].events.at(-1)).toMatchObject({ name: 'screen_view', screen: 'wallet' });
  expect(transport.mock.calls[2]![0].events.at(-2)).toMatchObject({ screen: 'other' });
});

test('counts a busy user once in five minutes, and forgets events that are too old or ahead of the clock', async () => {
  queue.track('user_active');
  // One millisecond short of five minutes, so the second event is dropped; the third, at exactly
  // 300,000 ms, is recorded.
  vi.setSystemTime(Date.now() + 299_999);
  queue.track('user_active');
  vi.setSystemTime(Date.now() + 1);
  queue.track('user_active');
  // The clock now stands one minute before the first event and six before the later one. Five
  // minutes ahead are tolerated, so only the first is sent.
  vi.setSystemTime(Date.now() - 360_000);
  await queue.flush();
  expect(sentCounts()).toEqual([1]);
  queue.track('screen_view', 'chat');
  // An age of exactly 24 hours is already too old.
  vi.setSystemTime(Date.now() + 24 * 60 * 60_000);
  await queue.flush();
  expect(sentCounts()).toEqual([1]);
});

// The numbers are the batch sizes expected after the change: a renewed token keeps the waiting
// event, while the other changes empty the queue.
test.each<[string, () => void, number[]]>([
  ['a new token', () => queue.setSession({ ...session, token: 'token-2' }), [1]],
  ['a new sign-in', () => queue.setSession({ ...session, scope: 'second' }), []],
  ['another user', () => queue.setSession({ identity: 'ben', token: 'token-3' }), []],
  [
    'a no and a yes',
    () => {
      queue.setConsent(false);
      queue.setConsent(true);
    },
    [],
  ],
])('what %s does to waiting events', async (_name, change, counts) => {
  queue.track('screen_view', 'chat');
  change();
  await queue.flush();
  expect(sentCounts()).toEqual(counts);
  if (counts.length) expect(transport.mock.calls[0]![1].token).toBe('token-2');
});

test('a batch under way is aborted when the user says no, and after ten seconds', async () => {
  const signals: AbortSignal[] = [];
  transport.mockImplementation((_batch, { signal }) => {
    signals.push(signal);
    // Answers yes even when aborted, which shows that a late yes does not count: the event stays
    // and the second flush sends it again.
    return new Promise((resolve) => signal.addEventListener('abort', () => resolve(true)));
  });
  queue.track('screen_view', 'chat');
  const slow = queue.flush();
  await vi.advanceTimersByTimeAsync(10_000);
  await slow;
  const refused = queue.flush();
  queue.setConsent(false);
  await refused;
  expect(signals.map((signal) => signal.aborted)).toEqual([true, true]);
  // Neither the flush timer nor the ten-second limit may be left running.
  expect(vi.getTimerCount()).toBe(0);
});

test('a choice counts once it is stored; the newest sign-in and choice win', async () => {
  const stored = new Map([['product-analytics-v1:ada', 'true']]);
  const setItem = vi.fn((key: string, value: string) => void stored.set(key, value));
  const consent = createAnalyticsConsentStore(queue, { getItem: (key) => stored.get(key) ?? null, setItem });

  // Not awaited, so Ada's sign-in overtakes the reading of Ben's choice, which must then not be
  // published.
  void consent.setSession({ identity: 'ben', token: 'b' });
  await consent.setSession(session);
  expect(consent.getSnapshot()).toEqual({ identity: 'ada', enabled: true, ready: true, error: false });

  setItem.mockImplementationOnce(() => {
    throw new Error('full');
  });
  await consent.setEnabled(true);
  expect(consent.getSnapshot()).toEqual({ identity: 'ada', enabled: false, ready: true, error: true });
  await consent.setSession(null);
  await consent.setSession(session);
  // The storage still holds the old 'true', but a choice that failed to be stored keeps the
  // account off, even after signing in again.
  expect(consent.getSnapshot().enabled).toBe(false);

  // Both writes run in the order of the calls, and only the later one publishes its result.
  await Promise.all([consent.setEnabled(false), consent.setEnabled(true)]);
  expect(consent.getSnapshot()).toEqual({ identity: 'ada', enabled: true, ready: true, error: false });
});

test('where a user came from is kept only in fields that can hold nothing personal', () => {
  const touch = {
    source: 'news',
    medium: 'a b',
    referrer_host: 'kavu.example',
    occurred_at: '2026-01-01',
    email: 'a@b',
  };
  expect(sanitizeAcquisitionTouch(touch)).toEqual({
    source: 'news',
    referrer_host: 'kavu.example',
    occurred_at: '2026-01-01T00:00:00.000Z',
  });
  expect(sanitizeAcquisitionTouch({ ...touch, occurred_at: 'soon' })).toBeUndefined();
});
