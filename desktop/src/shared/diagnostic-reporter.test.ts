/*
 * Runs the reporter against a real HTTP server on the loopback address and checks what is sent,
 * what stays queued and when. The server answers with the shared `status` and collects the bodies
 * in `received`, while `saved` holds the queue that outlives a single reporter. Sending goes on
 * after `report` returns, so the tests wait for its effects or await `flush`.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type DiagnosticRecord, DiagnosticReporter } from './diagnostic-reporter';

const context = { client_id: 'c1', app_version: '1.2.3', platform: 'linux', arch: 'x64', os_version: '6.1' };

let server: Server;
let backendUrl: string;
let status: number;
let received: DiagnosticRecord[];
let headers: Record<string, unknown>;
let saved: unknown;

beforeEach(async () => {
  // Only `Date` is faked: the network needs real timers, while a test can still jump a minute
  // ahead.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_700_000_000_000 });
  status = 204;
  received = [];
  saved = [];
  server = createServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    headers = request.headers;
    received.push(JSON.parse(body));
    response.writeHead(status).end();
  });
  // Port 0 lets the system choose a free port, so the address can be read only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  backendUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterEach(async () => {
  vi.useRealTimers();
  // Connections kept alive would otherwise hold up the callback of `close`.
  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));
});

/** Each one is a new run of the application over the same saved queue. */
const startReporter = () =>
  new DiagnosticReporter({
    backendUrl,
    context,
    read: () => saved,
    write: (records) => {
      // The copy fixes the queue as it was when written; later changes to the reporter's own
      // records cannot show up in it.
      saved = structuredClone(records);
    },
  });

const savedEvents = () => (saved as DiagnosticRecord[]).map(({ event }) => event);

test('a report reaches the service once, with its context and nothing that names the user', async () => {
  const reporter = startReporter();
  reporter.report('native_crash', { reason: 'crashed', client_id: 'forged' });
  reporter.report('native_crash', { reason: 'crashed', client_id: 'forged' });
  // `report` saves the queue before it returns, so an empty one here means that the record was
  // sent and removed.
  await vi.waitFor(() => expect(saved).toEqual([]), 15_000);
  expect(received).toEqual([
    {
      ...context,
      event: 'native_crash',
      reason: 'crashed',
      event_id: expect.stringMatching(/^[0-9a-f-]{36}$/),
      occurred_at: '2023-11-14T22:13:20.000Z',
    },
  ]);
  expect(headers).not.toHaveProperty('authorization');
  expect(headers).not.toHaveProperty('cookie');
  expect(headers).not.toHaveProperty('referer');

  // The same report counts as new again after a minute.
  vi.setSystemTime(Date.now() + 60_000);
  reporter.report('native_crash', { reason: 'crashed', client_id: 'forged' });
  await vi.waitFor(() => expect(received).toHaveLength(2), 15_000);
  // Until it has its answer, it would still write into the next test.
  await vi.waitFor(() => expect(saved).toEqual([]), 15_000);
});

test('what the service could not take waits for the next run, under the same id', async () => {
  status = 500;
  const first = startReporter();
  first.report('page_load_failed', { error_code: -6 });
  first.report('renderer_exited', { reason: 'killed' });
  // Two reports wait but one request arrives: a failed one ends the round, and the second is not
  // tried.
  await vi.waitFor(() => expect(received).toHaveLength(1), 15_000);
  expect(savedEvents()).toEqual(['page_load_failed', 'renderer_exited']);

  // 413 is no success, yet it clears the queue: a body that is too large would be refused again.
  status = 413;
  await startReporter().flush();
  expect(received.map(({ event }) => event)).toEqual(['page_load_failed', 'page_load_failed', 'renderer_exited']);
  expect(received[1]?.event_id).toBe(received[0]?.event_id);
  expect(saved).toEqual([]);
});

test('at most ten are sent a minute', async () => {
  saved = Array.from({ length: 12 }, (_, index) => ({ ...context, event_id: `e${index}`, event: 'native_crash' }));
  const reporter = startReporter();
  await reporter.flush();
  // The second call falls in the same minute and adds nothing to the ten; the last two of the
  // twelve go after the jump.
  await reporter.flush();
  expect(received).toHaveLength(10);
  vi.setSystemTime(Date.now() + 60_000);
  await reporter.flush();
  expect(received).toHaveLength(12);
});

test('a full queue lets minor reports go first, then the oldest', async () => {
  status = 503;
  const reporter = startReporter();
  reporter.report('native_crash', { code: 'FIRST' });
  reporter.report('handled_error', {});
  // One crash, one handled error and 19 exits make 21, one over the limit of 20. The handled error
  // gives way although the crash is older.
  for (let count = 0; count < 19; count += 1) reporter.report('renderer_exited', { exit_code: count });
  expect(savedEvents()).toEqual(['native_crash', ...Array(19).fill('renderer_exited')]);
  // Again 21, now with no minor report left, so the oldest, the crash, is dropped.
  reporter.report('renderer_exited', { exit_code: 19 });
  expect(savedEvents()).toEqual(Array(20).fill('renderer_exited'));
});

// The last row is a list in which no entry is usable; its extra brackets pass it as a single
// argument.
test.each([['a text'], [null], [[null, 7, { event: 'no id' }]]])(
  'a damaged queue (%j) counts as empty',
  async (state) => {
    saved = state;
    startReporter().report('native_crash', {});
    await vi.waitFor(() => expect(received).toHaveLength(1), 15_000);
  },
);
