/*
 * Drives the DNS probe with fake timers and replaced lookups, so that its five-minute pause and
 * three-second limit pass at once. Each test puts its own answers into the hoisted `dns` object,
 * which the mocked module reads at call time.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createDnsDiagnosticProbe } from './network-diagnostics';

const dns = vi.hoisted(() => ({
  lookup: async (): Promise<unknown> => '::1',
  resolve4: async (): Promise<unknown> => ['127.0.0.1'],
  cancel: () => {},
}));
vi.mock('node:dns/promises', () => ({
  lookup: () => dns.lookup(),
  Resolver: class {
    resolve4 = () => dns.resolve4();
    cancel = () => dns.cancel();
  },
}));

const ours = [{ code: 'ENOTFOUND', target: 'kavu_api' as const }];

beforeEach(() => {
  // Only these three are faked, so the real reading of the descriptor folder still completes. The
  // returned function runs after each test.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  return () => vi.useRealTimers();
});

test('a name of ours that is not found is looked up once in five minutes', async () => {
  dns.lookup = () => Promise.reject(Object.assign(new Error(), { code: 'EAI_AGAIN', syscall: 'getaddrinfo' }));
  const send = vi.fn();
  const probe = createDnsDiagnosticProbe(send);
  // Neither cause has both the code and the target, so no probe starts and the five minutes do not
  // begin.
  probe([{ code: 'ENOTFOUND' }, { code: 'ECONNRESET', target: 'kavu_api' }]);
  probe(ours);
  // Dropped because the probe started just above is still running.
  probe(ours);
  await vi.waitFor(() => expect(send).toHaveBeenCalled(), 15_000);
  expect(send.mock.calls).toEqual([[expect.objectContaining({ lookup: 'EAI_AGAIN', resolve4: 'ok' })]]);
  probe(ours);
  vi.setSystemTime(Date.now() + 5 * 60_000);
  probe(ours);
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2), 15_000);
});

test('a query that does not end is reported as it stands, and cancelled', async () => {
  let queried = () => {};
  const started = new Promise<void>((resolve) => {
    queried = resolve;
  });
  const cancelled = vi.fn();
  dns.lookup = async () => '::1';
  dns.resolve4 = () => {
    queried();
    return new Promise((_, reject) => {
      dns.cancel = () => {
        cancelled();
        reject(new Error('cancelled'));
      };
    });
  };
  const send = vi.fn();
  createDnsDiagnosticProbe(send)(ours);
  // The clock may move only after the query has begun; by then the limit's timer is set, so
  // exactly 3000 ms are measured.
  await started;
  await vi.advanceTimersByTimeAsync(3000);
  expect(send.mock.calls).toEqual([[expect.objectContaining({ lookup: 'ok', resolve4: 'timeout', elapsed_ms: 3000 })]]);
  expect(cancelled).toHaveBeenCalledOnce();
});
