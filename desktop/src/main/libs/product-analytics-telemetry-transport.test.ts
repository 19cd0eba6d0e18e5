/*
 * Tests the analytics transport with a replaced `fetch`, so nothing leaves the machine. One group
 * looks at what is posted and how failures come back, another at batches refused beforehand, and
 * the last at the shared limit of four, cancelling and the timeout. `slowService` keeps requests
 * open so that several are pending at once.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createProductAnalyticsTransport } from './product-analytics-telemetry-transport';

const batch = (events = 1, consent_version = 'product-analytics-v1') =>
  JSON.stringify({ consent_version, events: Array(events).fill({}) });
const request = { requestId: 'r1', token: 'token', body: batch() };

/** Answers when told to, or as soon as the request is cancelled. */
function slowService() {
  // Filled in the order of the calls, so `answers[1]` settles the second request that reached the
  // service.
  const answers: ((response: Response) => void)[] = [];
  const send = vi.fn<typeof fetch>(
    (_, init) =>
      new Promise((resolve, reject) => {
        answers.push(resolve);
        init?.signal?.addEventListener('abort', () => reject(new Error('cancelled')));
      }),
  );
  return { send, answers, transport: createProductAnalyticsTransport('https://service/', send) };
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('posts the text as it stands and tells only the page whether it was accepted', async () => {
  const diagnostics = vi.fn();
  vi.stubGlobal('__kavuReportHandledError', diagnostics);
  const send = vi.fn<typeof fetch>().mockResolvedValueOnce(new Response(null, { status: 204 }));
  send.mockResolvedValueOnce(new Response('{}', { status: 401 })).mockRejectedValueOnce(new TypeError('fetch failed'));
  const transport = createProductAnalyticsTransport('https://service/', send);
  // The leading blank would vanish if the text were parsed and written anew. Fifty events are the
  // most that is accepted.
  const body = ` ${batch(50)}`;
  expect(await transport.send('page', { ...request, requestId: '', body })).toBe(true);
  expect(send.mock.calls[0]).toEqual([
    'https://service/api/user-analytics/events',
    expect.objectContaining({ body, headers: expect.objectContaining({ Authorization: 'Bearer token' }) }),
  ]);
  expect(await transport.send('page', request)).toBe(false);
  expect(await transport.send('page', request)).toBe(false);
  expect(diagnostics).not.toHaveBeenCalled();
});

// Several cases lie just past a limit: 101 characters for 100, 51 events for 50. The padded body
// is still valid JSON, so its length alone refuses it.
test.each([
  { requestId: 'r'.repeat(101) },
  { token: '' },
  { token: 't'.repeat(16_385) },
  { body: batch().padEnd(32_769) },
  { body: 'no json' },
  { body: 'null' },
  { body: batch(0) },
  { body: batch(51) },
  { body: batch(1, 'v2') },
])('refuses a batch without asking the service: %#', async (wrong) => {
  const { send, transport } = slowService();
  expect(await transport.send('page', { ...request, ...wrong })).toBe(false);
  expect(send).not.toHaveBeenCalled();
});

test('four sends run at a time, each the page’s own to cancel', async () => {
  vi.useFakeTimers();
  const { send, answers, transport } = slowService();
  const first = transport.send('a', request);
  const other = transport.send('b', request);
  // Page `a` already has `r1` pending; the same id from `b` went through because the key includes
  // the owner.
  expect(await transport.send('a', request)).toBe(false);
  const third = transport.send('a', { ...request, requestId: 'r3' });
  const fourth = transport.send('a', { ...request, requestId: 'r4' });
  // Pending are `r1` of both pages, `r3` and `r4`, so a fifth finds no place.
  expect(await transport.send('a', { ...request, requestId: 'r5' })).toBe(false);
  expect(send).toHaveBeenCalledTimes(4);

  transport.cancel('a', 'r1');
  transport.cancel('a', 'unknown');
  expect(await first).toBe(false);
  answers[1]?.(new Response('{}'));
  expect(await other).toBe(true);
  // The transport's own time limit cancels the two that were never answered.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await Promise.all([third, fourth])).toEqual([false, false]);
});
