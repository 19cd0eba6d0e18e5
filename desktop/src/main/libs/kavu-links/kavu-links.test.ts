/*
 * Runs links through the module's index and checks which message reaches the page, and when, with
 * the window, sign-in, session store and thread sync replaced by mocks. The waiting link and the
 * pending session open are module state, so the module is loaded afresh before each test.
 * `mocks.ready` decides whether a received link is handled at once or kept.
 */
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * Vitest moves `vi.mock` calls to the top of the file, so the object their factories use has to be
 * hoisted too. `isWindowReady` reads `ready` at call time, which lets a test switch it midway.
 */
const mocks = vi.hoisted(() => ({
  ready: false,
  push: vi.fn(),
  forward: vi.fn(),
  accept: vi.fn(),
  sync: vi.fn(),
}));

vi.mock('../../main-window', () => ({ isWindowReady: () => mocks.ready, pushToMainWindow: mocks.push }));
vi.mock('../bring-window-forward', () => ({ bringWindowForward: mocks.forward }));
vi.mock('../sign-in', () => ({ acceptAuthCallback: mocks.accept }));
vi.mock('../session-hub', () => ({ getSessionStore: async () => ({ getStoredSession: (id: string) => ({ id }) }) }));
vi.mock('../thread-sync', () => ({ syncThreadFromServer: mocks.sync }));

let links: typeof import('.');
const ID = '0b7c1c0e-9a7e-4c54-8f3d-2f6f8f0f7a11';

beforeEach(async () => {
  mocks.ready = true;
  // `ready` is a plain boolean and is passed over. The reset also drops queued once-answers, so
  // one left unused cannot reach the next test.
  for (const mock of Object.values(mocks)) if (vi.isMockFunction(mock)) mock.mockReset();
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level)
      .mockReset()
      .mockImplementation(() => undefined);
  vi.resetModules();
  links = await import('.');
});

/**
 * An additional field that holds a value fails the comparison, because nothing here is wrapped in
 * `objectContaining`.
 */
const opened = (fields: object) => ({
  id: expect.any(String),
  receivedAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
  ...fields,
});

test.each([
  ['kavu://chat/t1', { threadId: 't1' }],
  ['kavu://sessions', { threadId: null }],
  [`kavu://requests/${ID}`, { threadId: null, requestId: ID }],
  [`kavu://marketplace/${ID}`, { threadId: null, publicationId: ID }],
  [
    `kavu://contracts/${ID}?taskRef=task://${ID}/version/1`,
    { threadId: null, documentTask: { dealId: ID, taskRef: `task://${ID}/version/1` } },
  ],
])('%s opens in the page, which clears it by its id', async (link, fields) => {
  await links.handleDeepLink(link);
  const payload = links.getPendingSessionOpen();
  expect(payload).toEqual(opened(fields));
  expect(mocks.push.mock.calls).toEqual([['session-open', payload]]);
  expect(mocks.forward).toHaveBeenCalled();
  // An id other than the pending one must leave the payload in place, so a late acknowledgement of
  // an earlier link cannot wipe out a newer one.
  links.clearPendingSessionOpen('older');
  expect(links.getPendingSessionOpen()).toBe(payload);
  links.clearPendingSessionOpen(payload?.id);
  expect(links.getPendingSessionOpen()).toBeNull();
});

// Only the host counts in the second link, not its path or query. The third has an empty host and
// the pathname `//billing-return`, the other form that `isRoute` accepts.
test.each(['kavu://billing-return', 'kavu://billing-return/done?x=1', 'kavu:////billing-return'])(
  '%s refreshes the page and leaves the browser in front',
  async (link) => {
    await links.handleDeepLink(link);
    expect(mocks.push.mock.calls).toEqual([['billing-return', opened({})]]);
    expect(mocks.forward).not.toHaveBeenCalled();
  },
);

test('a sign-in link goes to the sign-in that waits, and never into the log', async () => {
  // Three answers in turn: accepted, refused, failed. The error's text holds the same word as the
  // token, so logging either the link or the error would fail the last check.
  mocks.accept.mockResolvedValueOnce(true).mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('secret'));
  const link = 'kavu://auth-callback?access_token=secret&refresh_token=R&state=S';
  await links.handleDeepLink(link);
  expect(mocks.accept).toHaveBeenCalledWith({ accessToken: 'secret', refreshToken: 'R', state: 'S' }, 'deep-link');
  expect(console.warn).not.toHaveBeenCalled();
  await links.handleDeepLink(link);
  expect(console.warn).toHaveBeenCalledOnce();
  await links.handleDeepLink(link);
  expect(vi.mocked(console.error).mock.calls).toEqual([['[deep-link] Failed to process app link']]);
  const logged = [console.info, console.warn, console.error].flatMap((log) => vi.mocked(log).mock.calls);
  expect(JSON.stringify(logged)).not.toContain('secret');
});

// The first stops at the protocol and the second matches no route. The third hides a slash in its
// thread id, and the last makes `new URL` throw, which `handleDeepLink` catches.
test.each(['https://chat/t1', 'kavu://unknown/x', 'kavu://chat/a%2Fb', 'no link'])('%s does nothing', async (link) => {
  await links.handleDeepLink(link);
  expect(mocks.push).not.toHaveBeenCalled();
});

// `second` replaces `first`, and `start` is dropped because the slot is already taken. Once ready,
// the first call empties the slot and the next finds nothing. No await is needed, since a session
// link reaches the push before anything asynchronous happens.
test('before the page is ready the last link waits, and a newer one goes before that of the start', () => {
  mocks.ready = false;
  links.receiveDeepLink('kavu://chat/first');
  links.receiveDeepLink('kavu://chat/second');
  links.keepStartLink(['--flag', 'kavu://chat/start']);
  links.maybeProcessPendingDeepLink();
  expect(mocks.push).not.toHaveBeenCalled();
  mocks.ready = true;
  links.maybeProcessPendingDeepLink();
  links.maybeProcessPendingDeepLink();
  links.receiveDeepLink('kavu://chat/third');
  expect(mocks.push.mock.calls.map(([, payload]) => payload.threadId)).toEqual(['second', 'third']);
});

test('the answer of a browser sign-in does not wait for a page that nobody is signed in to', async () => {
  mocks.ready = false;
  links.receiveDeepLink('kavu://auth-callback?access_token=a&refresh_token=r&state=s');
  // `receiveDeepLink` returns no promise to wait for, so the mock is polled.
  await vi.waitFor(() => expect(mocks.accept).toHaveBeenCalledOnce(), 15_000);
});

test('the page asks for a thread as the service knows it', async () => {
  // The store mock returns a session for whatever id it gets, so the null for `gone` can only come
  // from the sync's answer.
  mocks.sync.mockResolvedValueOnce({ thread_id: 't1' }).mockResolvedValueOnce(null);
  expect(await links.resolveSessionLink('t1')).toEqual({ id: 't1' });
  expect(mocks.sync).toHaveBeenCalledWith(expect.anything(), 't1', { background: true });
  expect(await links.resolveSessionLink('gone')).toBeNull();
  // Malformed ids are turned away before the sync, which is why the count below stays at two.
  for (const id of ['a/b', '..', undefined]) expect(await links.resolveSessionLink(id)).toBeNull();
  expect(mocks.sync).toHaveBeenCalledTimes(2);
});
