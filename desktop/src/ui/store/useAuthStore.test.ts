/*
 * Checks the sign-in state through a bridge in which the token look-up, the clearing of the
 * session and the sending of analytics are mocks, so that a test decides which token is found and
 * when. A look-up finds the token of 'ada' unless the test puts another answer in its place, for
 * one call or for all that follow. The store is shared by the whole file, so the teardown signs
 * out and puts its initial state back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { analyticsClient } from '../services/analytics';
import { overrideBridge } from '../services/desktop-bridge';
import { getAuthScopeKey, useAuthStore } from './useAuthStore';
import { registerUserReset } from './user-reset';

/**
 * Only the middle part carries data, the claims as base64url JSON, in the three-part form of a
 * JSON Web Token.
 */
const tokenOf = (claims: object) => `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
const ada = tokenOf({ sub: 'ada', email: 'ada@kavu.example', user_metadata: { full_name: 'Ada Łoś' } });
const ben = tokenOf({ sub: 'ben' });

const getToken = vi.fn<() => Promise<string | null>>();
const clearSession = vi.fn(async () => {});
const send = vi.fn(async (_request: { body: string }) => true);
const reset = vi.fn();
const store = () => useAuthStore.getState();
let restore: () => void;

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Each key reads as 'true' and writes are dropped, so no test finds what another one stored.
  vi.stubGlobal('localStorage', { getItem: () => 'true', setItem: () => {} });
  restore = overrideBridge({ auth: { getToken, clearSession }, productAnalytics: { send } });
  getToken.mockReset().mockResolvedValue(ada);
});
afterEach(async () => {
  // The sign-out comes before the bridge is restored, so that it still meets the mocks.
  await store().logout();
  useAuthStore.setState(useAuthStore.getInitialState());
  restore();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('reads the user from the token, and goes on without one where the claims are unreadable', async () => {
  await store().initialize();
  expect(store()).toMatchObject({
    isAuthenticated: true,
    isLoading: false,
    user: { id: 'ada', email: 'ada@kavu.example', displayName: 'Ada Łoś', avatarUrl: null },
  });
  // The middle part does not decode to JSON: the sign-in stands, but there is no user to show.
  getToken.mockResolvedValue('head.%%%.signature');
  await store().initialize();
  expect(store()).toMatchObject({ isAuthenticated: true, user: null });
});

test.each<[string, () => unknown, Partial<ReturnType<typeof store>>]>([
  ['a sign-out', () => store().logout(), { isAuthenticated: false, sessionError: null }],
  ['an expired session', () => store().handleAuthExpired(), { isAuthenticated: false, sessionError: null }],
  ['a newer look-up', () => store().initialize(), { isAuthenticated: true }],
])('an answer that %s has overtaken changes nothing', async (_name, overtake, expected) => {
  // The late answer is tried both as another user's token and as a failure; neither may replace
  // the user or leave an error behind.
  for (const answer of [() => Promise.resolve(ben), () => Promise.reject(new Error('offline'))]) {
    let settle = () => {};
    // Only the first look-up gets this held answer. A newer one, started by the overtaking step,
    // finds the token of 'ada' at once.
    getToken.mockReturnValueOnce(
      new Promise<void>((resolve) => {
        settle = resolve;
      }).then(answer),
    );
    const late = store().initialize();
    await overtake();
    settle();
    await late;
    expect(store()).toMatchObject({ isLoading: false, ...expected });
    expect(store().user?.id).not.toBe('ben');
  }
});

test('without a connection the sign-in is kept, and a later look-up goes on', async () => {
  // One look-up fails, and the next finds the token again without a new sign-in.
  getToken.mockRejectedValueOnce(new Error('offline'));
  await store().initialize();
  expect(store()).toMatchObject({
    isAuthenticated: false,
    isLoading: false,
    sessionError: 'Unable to restore your session. Check your connection and retry.',
  });
  await store().initialize();
  expect(store()).toMatchObject({ isAuthenticated: true, sessionError: null });
});

test('a failed sign-out leaves the user signed in and says why', async () => {
  await store().initialize();
  const scope = getAuthScopeKey();
  clearSession.mockRejectedValueOnce(new Error('The keychain is locked.'));
  await store().logout();
  expect(store()).toMatchObject({ isAuthenticated: true, isSigningOut: false, logoutError: 'The keychain is locked.' });
  // The scope key changes even though the same user stays signed in, so a key taken before the
  // attempt no longer matches.
  expect(getAuthScopeKey()).not.toBe(scope);
});

test("a user's data goes at sign-out and when another one signs in, not when a session expires", async () => {
  const unregister = registerUserReset(reset);
  // Counts the resets of this one step, since the calls made before it are cleared first.
  const resetsAfter = async (step: () => unknown) => {
    reset.mockClear();
    await step();
    return reset.mock.calls.length;
  };
  const signInAs = (token: string) => () => {
    getToken.mockResolvedValue(token);
    return store().initialize();
  };
  await signInAs(ada)();
  expect(await resetsAfter(() => store().handleAuthExpired())).toBe(0);
  // The same user comes back after the expiry, so the data is kept; 'ben' in the next step is
  // somebody else, and it goes once.
  expect(await resetsAfter(signInAs(ada))).toBe(0);
  expect(await resetsAfter(signInAs(ben))).toBe(1);
  expect(await resetsAfter(() => store().logout())).toBe(1);
  // An answer may have come after the sign-out, and with it an alert for the user who has gone.
  expect(await resetsAfter(signInAs(ada))).toBe(1);
  unregister();
});

test('a sign-in that is told twice counts as one login', async () => {
  const callback = { id: 'callback-1', success: true, userId: 'ada' };
  store().handleAuthCallback(callback);
  // The callback returns before the sign-in is complete, so the state is polled for up to 15
  // seconds.
  await vi.waitFor(() => expect(store().isAuthenticated).toBe(true), 15_000);
  store().handleAuthCallback(callback);
  await store().initialize();
  // Three look-ups in all, yet the events below hold a single login: matching an array also checks
  // its length.
  expect(getToken).toHaveBeenCalledTimes(3);
  await analyticsClient.flush();
  const events = send.mock.calls.flatMap(([request]) => JSON.parse(request.body).events);
  expect(events).toMatchObject([{ name: 'login_success', platform: 'desktop' }]);
});

test('a request header without authorisation signs out', async () => {
  await store().initialize();
  // The cast lets through a reply that the type rules out, a header object with no Authorization
  // in it. The caller gets an error instead of that object, and the user is signed out.
  const undo = overrideBridge({ auth: { getAuthHeader: async () => ({}) as { Authorization: string } } });
  await expect(store().getAuthHeader()).rejects.toThrow('Authentication required. Please sign in.');
  expect(store()).toMatchObject({ isAuthenticated: false, user: null });
  undo();
});
