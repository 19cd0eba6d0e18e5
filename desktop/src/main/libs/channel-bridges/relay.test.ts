import { expect, test, vi } from 'vitest';
import { RequestFailedError } from '../backend-client/repeated-reads';
import { relayInboundMessage } from './relay';

const { backendCall } = vi.hoisted(() => ({ backendCall: vi.fn() }));
vi.mock('../backend-client', async () => ({
  ...(await import('../backend-client/repeated-reads')),
  authorize: async () => ({ Authorization: 'Bearer ada' }),
  backendCall,
}));
vi.mock('../uploads', () => ({ sendForm: vi.fn() }));
vi.mock('node:timers/promises', () => ({ setTimeout: async (ms: number) => void vi.advanceTimersByTime(ms) }));
for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => undefined);

const lost = new TypeError('fetch failed');
const offline = new TypeError('fetch failed', { cause: { code: 'ENOTFOUND' } });
const refused = new RequestFailedError('No agent has this account.', 404, true);
const busy = new RequestFailedError('Too many requests', 429, true, 50_000);

test.each([
  { what: 'a refused message', failure: refused, id: 'm1', minutes: 0 },
  { what: 'a message that the service may have and could not recognise', failure: lost, minutes: 0 },
  { what: 'a message on which the service always breaks off', failure: lost, id: 'm1', minutes: 3 },
  { what: 'a message without a connection', failure: offline, id: 'm1', minutes: 24 * 60 },
  { what: 'a message for a service that stays busy', failure: busy, minutes: 3 },
  {
    what: 'a message for one that is busy after an hour offline',
    failure: busy,
    id: 'm1',
    offlineFor: 60,
    minutes: 63,
  },
])('$what is given up after $minutes minutes', async ({ failure, id, offlineFor = 0, minutes }) => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] });
  const arrivedAt = performance.now();
  backendCall.mockReset().mockImplementation(async () => {
    throw performance.now() - arrivedAt < offlineFor * 60_000 ? offline : failure;
  });
  const source = { channel: 'wechat', accountId: 'ada', arrivedAt, offline: { at: 0 }, isWanted: () => true };
  await relayInboundMessage(source, () => ({ media: null, body: () => ({ id, content: 'Hello' }) }));
  expect(Math.floor((performance.now() - arrivedAt) / 60_000)).toBe(minutes);
  expect(backendCall.mock.calls.length > 1).toBe(minutes > 0);
  expect(console.error).toHaveBeenLastCalledWith('[wechat-bridge:ada] Failed to relay inbound message:', failure);
  vi.useRealTimers();
});
