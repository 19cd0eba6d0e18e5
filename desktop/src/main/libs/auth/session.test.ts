/*
 * Drives the sign-in session through its public functions, with real token parsing, storage and
 * clean-up logic over a fake keychain, fake settings files and a fake `fetch`. What is stored
 * lives outside the modules under test, so a fresh import acts as a restart over the same files.
 * Announced events and clean-ups go into one log, by which the tests check their order and not
 * just that they happened. Time is faked as well: token lifetimes, retries and refresh timers move
 * when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/**
 * Hoisted because `vi.mock` runs before the ordinary constants of the module exist, and its
 * factory refers to both objects.
 */
const { files, keychain } = vi.hoisted(() => ({
  files: new Map<string, Record<string, unknown>>(),
  keychain: { available: true, refuses: false, answered: Promise.resolve() },
}));

vi.mock('../../../platform', () => ({
  secureStorage: {
    // Read at the time of the call, so a test can switch encryption off without mocking anew.
    isAvailable: async () => keychain.available,
    encrypt: async (text: string) => {
      // A test that puts a pending promise here holds every write at this point, as a system
      // prompt would.
      await keychain.answered;
      if (keychain.refuses) throw new Error('access denied');
      // Reversing the bytes stands in for encryption: the text cannot be parsed unless it has gone
      // through `decrypt`.
      return Buffer.from(text).reverse();
    },
    decrypt: async (bytes: Buffer) => Buffer.from(bytes).reverse().toString(),
  },
  openSettingsFile: (name: string) => {
    // Stores opened under one name share one object, so values last across restarts. A store that
    // is already open keeps its object even when the map entry is replaced.
    const values = files.get(name) ?? {};
    files.set(name, values);
    return {
      get: (key: string) => values[key],
      set: (key: string, value: unknown) => void Object.assign(values, { [key]: value }),
      delete: (key: string) => void delete values[key],
    };
  },
}));

const OFFLINE = 'Kavu cannot refresh your session while offline. Reconnect and try again.';
/**
 * Derived by `authStoreName` from the origin of the backend address that `beforeEach` stubs.
 * Another address there needs another name here.
 */
const STORE = 'auth-0121783acd70';
const MINUTE = 60_000;

/**
 * Must mirror the fake `encrypt` above plus the base64 step of the store, or seeded sessions would
 * be unreadable.
 */
const encrypt = (state: object) => Buffer.from(JSON.stringify(state)).reverse().toString('base64');
const storedIn = (name: string) => {
  const text = files.get(name)?.encryptedAuthState as string | undefined;
  return text && JSON.parse(Buffer.from(text, 'base64').reverse().toString());
};
const stored = () => storedIn(STORE);

/** Tokens of one user differ by their number. */
const token = (sub: string, minutes = 60, number = 0) =>
  `e30.${Buffer.from(JSON.stringify({ sub, n: number, iss: 'https://issuer', exp: (Date.now() + minutes * MINUTE) / 1000 })).toString('base64url')}.s`;

/**
 * A response body can be read once, so tests build a new answer inside `mockImplementation` for
 * each request.
 */
const answer = (status: number, body: unknown = {}) => new Response(JSON.stringify(body), { status });
const tokens = (access: string, refresh = 'refresh-2') => answer(200, { access_token: access, refresh_token: refresh });

let auth: typeof import('.');
let log: string[];
const service = vi.fn<(url: string, init?: RequestInit) => Promise<Response>>();

/** A fresh start of the program over what is stored. */
async function start() {
  // Drops the cached tokens, the generation and the open stores that the modules hold, while
  // `files` and `keychain` stay as they are.
  vi.resetModules();
  auth = await import('.');
  log = [];
  auth.onAuthStateChange((event) => log.push(`${event.type} ${event.reason}`));
  auth.setBeforeAuthIdentityChange((userId, reason) => void log.push(`clean ${userId} ${reason}`));
}

beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubEnv('CORVESSA_BACKEND_URL', 'http://localhost:8000');
  vi.stubGlobal('fetch', service);
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => undefined);
  files.clear();
  Object.assign(keychain, { available: true, refuses: false, answered: Promise.resolve() });
  // Unless a test says otherwise the service is out of reach, so an unplanned request fails
  // instead of passing unnoticed.
  service.mockReset().mockRejectedValue(new TypeError('fetch failed'));
  // Comes last: the modules must load after the address, `fetch` and the empty files are in place.
  await start();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

async function startSignedIn(access: string) {
  files.set(STORE, {
    encryptedAuthState: encrypt({ accessToken: access, refreshToken: 'refresh-1', lastUserId: 'ann' }),
  });
  // Needed because the instance from `beforeEach` may hold an older state or an older store
  // object.
  await start();
}

/** Clean-ups wait until the returned function is called. */
function holdCleanup(): () => void {
  // The promise constructor runs its callback at once, so by the time this function returns,
  // `finish` is the real resolver.
  let finish = () => {};
  const held = new Promise<void>((resolve) => {
    finish = resolve;
  });
  auth.setBeforeAuthIdentityChange((userId, reason) => {
    log.push(`clean ${userId} ${reason}`);
    return held;
  });
  return finish;
}

test('a session outlives a restart and answers without the service', async () => {
  const access = token('ann');
  await auth.setSession(access, 'refresh-1', 'login');
  // No clean-up is logged: with no previous user there is nothing to end.
  expect(log).toEqual(['session-updated login']);
  await start();
  expect(await auth.getAuthHeader()).toEqual({ Authorization: `Bearer ${access}` });
  expect(await auth.getRefreshToken()).toBe('refresh-1');
  expect(service).not.toHaveBeenCalled();
});

test('without a session every question has its answer', async () => {
  expect(await auth.getToken()).toBeNull();
  expect(await auth.getSafeUserId()).toBeNull();
  await expect(auth.getAuthHeader()).rejects.toThrow('Authentication required. Please sign in.');
  await expect(auth.ensureValidToken()).rejects.toThrow('No valid auth token. Please sign in.');
  await auth.clearSession();
  expect(log).toEqual(['session-cleared logout']);
});

test('callers that meet an expired token share one refresh', async () => {
  // Four minutes left lies within the five-minute margin before the end, so the token already
  // counts as due for a refresh.
  await startSignedIn(token('ann', 4));
  const fresh = token('ann', 60, 2);
  service.mockImplementation(async () => tokens(fresh));
  expect(await Promise.all([auth.getToken(), auth.getToken()])).toEqual([fresh, fresh]);
  expect(service).toHaveBeenCalledOnce();
  expect(service.mock.calls[0]?.[0]).toBe('http://localhost:8000/auth/refresh');
  expect(service.mock.calls[0]?.[1]?.body).toBe('{"refresh_token":"refresh-1"}');
  expect(stored()).toEqual({ accessToken: fresh, refreshToken: 'refresh-2', lastUserId: 'ann' });
  expect(log).toEqual(['session-updated refresh']);
});

test.each([400, 401, 403])('a refresh refused with %i signs out, then cleans up', async (status) => {
  await startSignedIn(token('ann', -1));
  service.mockImplementation(async () => answer(status));
  expect(await auth.getToken()).toBeNull();
  // The clean-up is not awaited by `getToken`, so the log has to be polled. `waitFor` moves the
  // fake clock on while it polls.
  await vi.waitFor(() => expect(log).toEqual(['session-cleared refresh_failed', 'clean ann refresh_failed']), 15_000);
  // The user's id outlives the tokens, so that the next sign-in can be compared with it.
  expect(stored()).toEqual({ lastUserId: 'ann' });

  await auth.setSession(token('ann'), 'refresh-3', 'login');
  expect(log.at(-1)).toBe('session-updated login');
  // Still three entries: the same user came back, so no `account_switch` clean-up was added.
  expect(log).toHaveLength(3);
});

test.each([
  ['no network', () => Promise.reject(new TypeError('fetch failed'))],
  ['a failing service', async () => answer(500)],
  [
    'a page of the network in between',
    async () => new Response('', { status: 403, headers: { 'content-type': 'text/html' } }),
  ],
  ['an answer without tokens', async () => answer(200, { access_token: 'x' })],
  ['an answer that is no JSON', async () => new Response('<html>')],
])('%s keeps the session and is tried again', async (_, failure) => {
  await startSignedIn(token('ann', -1));
  service.mockImplementation(failure);
  await expect(auth.getToken()).rejects.toThrow(OFFLINE);
  expect(stored().refreshToken).toBe('refresh-1');
  // Identity is read from the expired token, so local data can still be found while the refresh
  // fails.
  expect(await auth.getSafeUserId()).toHaveLength(24);

  const fresh = token('ann', 60, 2);
  service.mockImplementation(async () => tokens(fresh));
  // Nobody asks for a token here; the retry timer set after the failure does the refresh.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(log).toEqual(['session-updated refresh']);
  expect(await auth.getToken()).toBe(fresh);
});

test('a refused token is exchanged once, and a new one that is refused as well not at once', async () => {
  const [first, second] = [token('ann'), token('ann', 60, 2)];
  await startSignedIn(first);
  service.mockImplementation(async () => tokens(second));
  const refused = (access: string) => auth.refreshSessionAfterUnauthorized({ Authorization: `Bearer ${access}` });
  expect(await refused(first)).toBe(second);
  // The refused token is no longer the present one, so the valid successor is returned without a
  // request.
  expect(await refused(first)).toBe(second);
  // `second` has only just come from a refresh, and exchanging it again at once could go on
  // without end.
  expect(await refused(second)).toBeNull();
  // A request of another user must not go on with this user's token.
  expect(await refused(token('bob'))).toBeNull();
  expect(service).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(30_000);
  // At 30 seconds the token no longer counts as new. The service answers with the same token
  // again, hence `second`.
  expect(await refused(second)).toBe(second);
  expect(service).toHaveBeenCalledTimes(2);
});

test("another user's tokens never come of a refresh", async () => {
  await startSignedIn(token('ann', -1));
  service.mockImplementation(async () => tokens(token('bob')));
  // `storeSession` compares the users and drops the pair, so neither the store nor the log
  // changes.
  expect(await auth.getToken()).toBeNull();
  expect(stored().refreshToken).toBe('refresh-1');
  expect(log).toEqual([]);
});

test('a token is refreshed before it ends, wherever the timer falls', async () => {
  const fresh = token('ann', 200, 2);
  service.mockImplementation(async () => tokens(fresh));
  await auth.setSession(token('ann', 10), 'refresh-1', 'login');
  // A token of ten minutes is due at 5:00; this stops one millisecond short. At 5:00 it is still
  // just valid, so the timer is set again for the 30-second minimum and the refresh falls at 5:30,
  // which is 299,999 + 30,001 ms.
  await vi.advanceTimersByTimeAsync(5 * MINUTE - 1);
  expect(service).not.toHaveBeenCalled();
  // The timer fires on the last moment at which the token is still valid.
  await vi.advanceTimersByTimeAsync(30_001);
  expect(service).toHaveBeenCalledOnce();
});

test('a clock that is hours ahead costs one refresh, not one after the other', async () => {
  await startSignedIn(token('ann', -200));
  // By the local clock this token began three hours ago and ended two hours ago. Judged by `exp`
  // alone, it would be refreshed on every call.
  const start = Date.now() / 1000 - 3 * 3600;
  const fresh = `e30.${Buffer.from(JSON.stringify({ sub: 'ann', iat: start, exp: start + 3600 })).toString('base64url')}.s`;
  service.mockImplementation(async () => tokens(fresh));
  // The hour from `iat` to `exp` counts from receipt, so with the five-minute margin the token
  // serves for 55 minutes. Fifty pass without a request; ten more cross the limit.
  for (let minute = 0; minute < 50; minute += 1) {
    expect(await auth.getToken()).toBe(fresh);
    await vi.advanceTimersByTimeAsync(MINUTE);
  }
  expect(service).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(service).toHaveBeenCalledTimes(2);
});

test('a token of many weeks is not refreshed at once', async () => {
  // Forty days exceed the longest timer, 2,147,483,647 ms or nearly 25 days. The capped timer
  // fires within the 30 days below, finds the token valid and must set itself again.
  await auth.setSession(token('ann', 60 * 24 * 40), 'refresh-1', 'login');
  await vi.advanceTimersByTimeAsync(60 * 24 * 30 * MINUTE);
  expect(service).not.toHaveBeenCalled();
});

test('another account signs in only after the clean-up for the first', async () => {
  await auth.setSession(token('ann'), 'refresh-1', 'login');
  const finish = holdCleanup();
  const bob = token('bob');
  const signedIn = auth.setSession(bob, 'refresh-b', 'login');
  await vi.waitFor(() => expect(log.at(-1)).toBe('clean ann account_switch'), 15_000);
  expect(await auth.getToken()).toBeNull();
  expect(await auth.currentUserId()).toBeNull();
  // The first user's session stays stored until the clean-up is done, so a failure loses nothing.
  expect(stored().refreshToken).toBe('refresh-1');
  finish();
  await signedIn;
  expect(log).toEqual(['session-updated login', 'clean ann account_switch', 'session-updated login']);
  expect(await auth.getToken()).toBe(bob);
  expect(await auth.currentUserId()).toBe('bob');
});

test('while the keychain waits for the user, the token is not that of the account before', async () => {
  await auth.setSession(token('ann'), 'refresh-1', 'login');
  let answer = () => {};
  // Set after the first sign-in, so that only the second user's write has to wait.
  keychain.answered = new Promise((resolve) => {
    answer = resolve;
  });
  const bob = token('bob');
  const signedIn = auth.setSession(bob, 'refresh-b', 'login');
  // The new state is cached before the write begins, so user and token already agree while the
  // write is pending.
  await vi.waitFor(async () => expect(await auth.currentUserId()).toBe('bob'), 15_000);
  expect(await auth.getToken()).toBe(bob);
  answer();
  await signedIn;
});

test('a failed clean-up keeps the tokens locked away until one succeeds', async () => {
  await auth.setSession(token('ann'), 'refresh-1', 'login');
  const clean = vi.fn().mockRejectedValueOnce(new Error('a bridge hangs')).mockResolvedValue(undefined);
  auth.setBeforeAuthIdentityChange(clean);
  await expect(auth.clearSession()).rejects.toThrow('a bridge hangs');
  // The clean-up runs before anything is forgotten, so its failure leaves the stored session
  // whole.
  expect(stored().refreshToken).toBe('refresh-1');
  expect(await auth.getToken()).toBeNull();

  await auth.clearSession();
  // Two calls, not three: a new request for the same user replaces the failed one instead of
  // following it.
  expect(clean.mock.calls).toEqual([
    ['ann', 'logout'],
    ['ann', 'logout'],
  ]);
  expect(stored()).toBeUndefined();
  expect(log).toEqual(['session-updated login', 'session-cleared logout']);
});

test('a sign-in during a sign-out lasts', async () => {
  await auth.setSession(token('ann'), 'refresh-1', 'login');
  const again = token('ann', 60, 2);
  const finish = holdCleanup();
  const signedOut = auth.clearSession();
  // The sign-out must have queued its clean-up before the sign-in starts, or there would be
  // nothing for it to wait on.
  await vi.waitFor(() => expect(log.at(-1)).toBe('clean ann logout'), 15_000);
  const signedIn = auth.setSession(again, 'refresh-2', 'login');
  finish();
  await Promise.all([signedOut, signedIn]);
  expect(await auth.getToken()).toBe(again);
  expect(stored().refreshToken).toBe('refresh-2');
  // The sign-out clears everything in one go before the waiting sign-in resumes, so it cannot wipe
  // the new session.
  expect(log.slice(1)).toEqual(['clean ann logout', 'session-cleared logout', 'session-updated login']);
});

test('a refresh that a sign-out overtakes stores nothing', async () => {
  await startSignedIn(token('ann', -1));
  let respond = (_: Response) => {};
  service.mockImplementation(() => new Promise((resolve) => (respond = resolve)));
  const waiting = auth.getToken();
  // The refresh must be under way first; the sign-out then moves the generation on and the late
  // answer is dropped.
  await vi.waitFor(() => expect(service).toHaveBeenCalled(), 15_000);
  await auth.clearSession();
  respond(tokens(token('ann', 60, 2)));
  expect(await waiting).toBeNull();
  expect(await auth.getToken()).toBeNull();
  expect(stored()).toBeUndefined();
});

test('without encryption the session lasts for this run, and an older one is still deleted', async () => {
  await startSignedIn(token('ann'));
  keychain.available = false;
  await start();
  await auth.setSession(token('ann'), 'refresh-2', 'login');
  expect(await auth.getToken()).not.toBeNull();
  // Writes are skipped without encryption, so the file still holds the older session until the
  // sign-out deletes it.
  expect(stored().refreshToken).toBe('refresh-1');
  expect(console.warn).toHaveBeenCalledOnce();
  await auth.clearSession();
  expect(stored()).toBeUndefined();
});

test('a refused keychain fails the sign-in, but not a refresh', async () => {
  keychain.refuses = true;
  await expect(auth.setSession(token('ann'), 'refresh-1', 'login')).rejects.toThrow('access denied');
  // The failed write put back the state from before the sign-in, which was empty.
  expect(await auth.getToken()).toBeNull();

  await startSignedIn(token('ann', -1));
  const fresh = token('ann', 60, 2);
  service.mockImplementation(async () => tokens(fresh));
  // The service has already taken the old refresh token, so the new pair is kept in memory
  // although it could not be written.
  expect(await auth.getToken()).toBe(fresh);
});

test.each([
  ['is taken over from', async () => answer(200, { issuer: 'https://issuer' }), true],
  ['of another service stays in', async () => answer(200, { issuer: 'https://other' }), false],
  ['stays, when the service is away, in', () => Promise.reject(new TypeError('fetch failed')), false],
])('a session %s the store that services once shared', async (_, issuer, moved) => {
  service.mockImplementation(issuer);
  files.set('auth', { encryptedAuthState: encrypt({ accessToken: token('ann'), refreshToken: 'refresh-1' }) });
  await start();
  // Asking for the user triggers the load, and with it the comparison of the token's `iss` with
  // the issuer that the service names.
  expect(await auth.currentUserId()).toBe(moved ? 'ann' : null);
  expect(storedIn('auth') === undefined).toBe(moved);
  expect(stored()?.refreshToken).toBe(moved ? 'refresh-1' : undefined);
});

test('an unreadable store counts as signed out and is not quoted in the log', async () => {
  files.set(STORE, { encryptedAuthState: Buffer.from('secret-text').toString('base64') });
  await start();
  expect(await auth.getToken()).toBeNull();
  // The fake `decrypt` reverses the bytes, so the decrypted text, which a parse error would quote,
  // contains "terces".
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('terces');
});

test('a listener that fails does not keep the event from the others', async () => {
  const last = vi.fn();
  // Registered before `last`, so it throws first and would stop the round if errors were not
  // caught for each listener.
  auth.onAuthStateChange(() => {
    throw new Error('broken');
  });
  const stop = auth.onAuthStateChange(last);
  await auth.setSession(token('ann'), 'refresh-1');
  expect(last).toHaveBeenCalledWith(expect.objectContaining({ type: 'session-updated', reason: 'set' }));
  stop();
  await auth.clearSession();
  expect(last).toHaveBeenCalledOnce();
});
