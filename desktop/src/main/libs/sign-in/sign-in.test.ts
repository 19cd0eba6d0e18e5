/*
 * Runs the sign-in module against a real HTTP server that plays the service, and real requests
 * that play the browser. The platform, the session store, the main window, the user's work and the
 * diagnostics are mocks, on which the tests read what a sign-in caused. Each test loads the module
 * afresh, because its waiting attempts and held sessions live in module variables. A test sets the
 * service's next answer with replyWith, calls a flow, and then looks at the result, the recorded
 * requests and the mocks.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readBoundedBody } from '../loopback-server';

/**
 * The vi.mock factories are moved above the imports, so what they refer to has to be hoisted with
 * them.
 */
const mocks = vi.hoisted(() => ({
  openAddress: vi.fn(),
  settings: {} as Record<string, unknown>,
  setSession: vi.fn(),
  clearSession: vi.fn(),
  push: vi.fn(),
  startWork: vi.fn(),
  stopWork: vi.fn(),
  report: vi.fn(),
}));

vi.mock('../../../platform', () => ({
  system: { openAddress: mocks.openAddress },
  // Settings live in a plain object that the tests can read and change directly, such as the flag
  // for the secure storage welcome.
  openSettingsFile: () => ({
    get: (key: string) => mocks.settings[key],
    set: (key: string, value: unknown) => Object.assign(mocks.settings, { [key]: value }),
  }),
}));
vi.mock('../../main-window', () => ({ pushToMainWindow: mocks.push, getMainWindow: () => null }));
vi.mock('../auth', () => ({
  // Deriving the user from the token shows whose session was used: token 'A' gives 'user of A'.
  parseTokenPayload: (token: string) => ({ sub: `user of ${token}` }),
  setSession: mocks.setSession,
  clearSession: mocks.clearSession,
}));
vi.mock('../authenticated-bootstrap', () => ({ startPostAuthDesktopSetup: mocks.startWork }));
vi.mock('../user-work', () => ({ stopUserWork: mocks.stopWork }));
vi.mock('../diagnostics', () => ({ reportDiagnostic: mocks.report }));

/**
 * Assigned anew before each test; a static import would keep one instance, with its state, for the
 * whole run.
 */
let signIn: typeof import('.');
let service: Server;
let received: { path?: string; authorization?: string; body: unknown }[];
let reply: { status: number; text: string };

const TOKENS = { access_token: 'A', refresh_token: 'R' };
/**
 * A string is sent as it is, which lets a test answer with something that isn't JSON.
 */
const replyWith = (body: unknown, status = 200) => {
  reply = { status, text: typeof body === 'string' ? body : JSON.stringify(body) };
};

beforeEach(async () => {
  received = [];
  replyWith(TOKENS);
  // Records each request before answering, so a test can check path, header and body once the call
  // has returned.
  service = createServer(async (request, response) => {
    const body = JSON.parse(await readBoundedBody(request));
    received.push({ path: request.url, authorization: request.headers.authorization, body });
    response.writeHead(reply.status, { Connection: 'close' }).end(reply.text);
  });
  // Port 0 lets the system choose a free one, which is read back for the address below.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  // Set before the import at the end, so that even a value read while a module loads points to
  // this test's service.
  vi.stubEnv('CORVESSA_BACKEND_URL', `http://127.0.0.1:${(service.address() as AddressInfo).port}`);
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => undefined);
  // The settings object is no mock function and is passed over here, so its contents outlast a
  // test.
  for (const mock of Object.values(mocks)) if (vi.isMockFunction(mock)) mock.mockReset();
  // Most sign-ins here should store their session at once; without this flag they would be held
  // for the welcome.
  mocks.settings.secureStorageWelcomeSeen = true;
  // Without it the import below would return the cached module, along with whatever the previous
  // test left waiting.
  vi.resetModules();
  signIn = await import('.');
});

afterEach(async () => {
  // Ends a callback server that a test left open, together with its timer and its attempt.
  signIn.closeAuthCallbackServer();
  // Resolves once the open connections have ended, which the Connection header of the answers
  // helps along.
  await new Promise((resolve) => service.close(resolve));
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** Begins a browser sign-in and gives what the sign-in page is told. */
async function openBrowser() {
  await signIn.openLogin();
  // Takes the latest address, because a fallback or an earlier sign-in may have opened others
  // before it.
  const address = new URL(mocks.openAddress.mock.calls.at(-1)?.[0]);
  return { callback: address.searchParams.get('callback') ?? '', state: address.searchParams.get('state') ?? '' };
}

const query = (fields: Record<string, string>) => `?${new URLSearchParams(fields)}`;
const post = (url: string, body: string) => fetch(url, { method: 'POST', body });

test('the browser brings the session back, once', async () => {
  const { callback, state } = await openBrowser();
  const answer = await fetch(callback + query({ ...TOKENS, state }));
  expect([answer.status, await answer.text()]).toEqual([200, expect.stringContaining('Signed in!')]);
  expect(mocks.setSession.mock.calls).toEqual([['A', 'R', 'login']]);
  expect(mocks.startWork).toHaveBeenCalledWith('[auth:loopback]');
  const outcome = signIn.getPendingAuthCallback();
  expect(outcome).toEqual({ id: expect.any(String), success: true, userId: 'user of A' });
  expect(mocks.push).toHaveBeenCalledWith('auth-callback', outcome);
  // The accepted answer closed the server, so the repeat finds nobody listening and fetch itself
  // rejects.
  await expect(fetch(callback + query({ ...TOKENS, state }))).rejects.toThrow();

  // Clearing goes by id: a page that finishes with an older outcome must not remove the current
  // one.
  signIn.clearPendingAuthCallback('an older one');
  expect(signIn.getPendingAuthCallback()).toBe(outcome);
  signIn.clearPendingAuthCallback(outcome?.id);
  expect(signIn.getPendingAuthCallback()).toBeNull();
});

test('the sign-in page may post from its own origin', async () => {
  const { callback, state } = await openBrowser();
  // The server answers a preflight before it looks at tokens or state, so this doesn't use up the
  // attempt that the post below needs.
  const preflight = await fetch(callback, { method: 'OPTIONS' });
  expect([preflight.status, await preflight.text()]).toEqual([200, '']);
  expect(preflight.headers.get('access-control-allow-origin')).toBe('*');
  expect(preflight.headers.get('access-control-allow-methods')).toBe('GET, POST, OPTIONS');
  expect(preflight.headers.get('access-control-allow-headers')).toBe('Content-Type');
  const answer = await post(callback, JSON.stringify({ ...TOKENS, state }));
  expect([answer.status, await answer.json()]).toEqual([200, { success: true }]);
});

// Each refusal must leave the attempt intact, which the good answer at the end proves with the
// same state.
test('what is no answer to this sign-in is refused, and the sign-in goes on waiting', async () => {
  const { callback, state } = await openBrowser();
  // The cases differ in where they stop. An empty body is read as an empty object and lacks
  // tokens, while 'x' fails to parse; a blank token and the number 7 both count as missing. Only
  // requests with both tokens get as far as the state.
  const failures: [Promise<Response>, number, string][] = [
    [fetch(callback), 400, 'Missing tokens'],
    [fetch(callback + query({ ...TOKENS, refresh_token: ' ', state })), 400, 'Missing tokens'],
    [fetch(callback + query(TOKENS)), 401, 'Invalid state'],
    [fetch(callback + query({ ...TOKENS, state: 'x' })), 401, 'Invalid state'],
    [post(callback, ''), 400, 'Missing tokens'],
    [post(callback, 'x'), 400, 'Invalid callback request'],
    [post(callback, JSON.stringify({ ...TOKENS, access_token: 7, state })), 400, 'Missing tokens'],
    [fetch(callback, { method: 'PUT' }), 404, 'Not found'],
    [fetch(new URL('/other', callback)), 404, 'Not found'],
  ];
  for (const [answer, status, text] of failures) {
    expect((await answer).status).toBe(status);
    expect(await (await answer).text()).toContain(text);
  }
  const endless = post(callback, JSON.stringify({ ...TOKENS, state, more: 'x'.repeat(200_000) }));
  // An oversized body may be answered with 400 or have its connection cut while it is still being
  // sent; both count as a refusal.
  expect(await endless.then((answer) => answer.status).catch(() => 400)).toBe(400);
  expect(mocks.setSession).not.toHaveBeenCalled();
  expect((await fetch(callback + query({ ...TOKENS, state }))).status).toBe(200);
});

test('the browser hears of a session that could not be stored', async () => {
  mocks.setSession.mockRejectedValue(new Error('keychain refused'));
  const { callback, state } = await openBrowser();
  const answer = await fetch(callback + query({ ...TOKENS, state }));
  expect(answer.status).toBe(400);
  expect(await answer.text()).toContain('Unable to complete sign-in. Please try again.');
  // Storing comes before publishing, so a failed store leaves no outcome that would tell the page
  // of a success.
  expect(signIn.getPendingAuthCallback()).toBeNull();
});

test('an accepted answer is finished although the server closes, and a second one in between is refused', async () => {
  // Becomes the resolver of the promise below, which keeps the first answer in the middle of
  // storing until the test lets it go.
  let stored = () => {};
  mocks.setSession.mockReturnValue(
    new Promise<void>((resolve) => {
      stored = resolve;
    }),
  );
  const { callback, state } = await openBrowser();
  const first = fetch(callback + query({ ...TOKENS, state }));
  await vi.waitFor(() => expect(mocks.setSession).toHaveBeenCalled(), 15_000);
  // Carries the right state, yet comes too late: accepting the first answer has already ended the
  // attempt.
  expect(await signIn.acceptAuthCallback({ accessToken: 'B', refreshToken: 'R', state }, 'deep-link')).toBe(false);
  stored();
  // The server stopped listening before the session was stored, but the request it had already
  // taken still gets its page.
  expect((await first).status).toBe(200);
});

// Two routes are covered: a second browser sign-in replaces the first, and then an e-mail flow
// ends the second through post.
test('a newer sign-in ends the browser sign-in that waits', async () => {
  const { callback, state } = await openBrowser();
  const newer = await openBrowser();
  await expect(fetch(callback + query({ ...TOKENS, state }))).rejects.toThrow();
  await signIn.sendEmailCode('a@b.c');
  await expect(fetch(newer.callback)).rejects.toThrow();
});

// The second start overtakes the first while that one is still binding its port. The first then
// gets null and returns without opening a page.
test('two clicks open one sign-in page', async () => {
  await Promise.all([signIn.openLogin(), signIn.openLogin()]);
  expect(mocks.openAddress).toHaveBeenCalledOnce();
});

test('without a way back over the network the answer comes as an application link', async () => {
  // Refused only once, so the loopback page fails and the application link that follows goes
  // through.
  mocks.openAddress.mockRejectedValueOnce(new Error('no browser'));
  const { callback, state } = await openBrowser();
  expect(callback).toBe('kavu://auth-callback');
  expect(await signIn.acceptAuthCallback({ accessToken: 'A', refreshToken: 'R', state }, 'deep-link')).toBe(true);
  expect(mocks.startWork).toHaveBeenCalledWith('[auth:deep-link]');

  // Now each attempt to open a page fails, so openLogin has used up its fallback too;
  // openProviderLogin has none.
  mocks.openAddress.mockRejectedValue(new Error('no browser'));
  await expect(signIn.openLogin()).rejects.toThrow('Unable to open sign-in. Please try again.');
  await expect(signIn.openProviderLogin('google')).rejects.toThrow('Unable to open sign-in. Please try again.');
});

test('a provider is one that the service knows', async () => {
  // Let through, this value would add a parameter of its own to the address.
  await expect(signIn.openProviderLogin('google&x=1')).rejects.toThrow('Unsupported auth provider');
  await signIn.openProviderLogin('apple');
  expect(mocks.openAddress.mock.calls[0]?.[0]).toMatch(/&provider=apple$/);
});

// Each row gives the title, the call, the expected path and body, and the source under which the
// session is stored. A null source marks a flow that must not sign the user in, even though the
// service answers with tokens here too. The row with an empty password expects a body without that
// field.
test.each<[string, () => Promise<unknown>, string, object, string | null]>([
  [
    'password',
    () => signIn.passwordSignIn('e', 'p'),
    '/auth/mobile/password/sign-in',
    { email: 'e', password: 'p' },
    'password',
  ],
  [
    'new account',
    () => signIn.passwordSignUp('e', 'p'),
    '/auth/mobile/password/sign-up',
    { email: 'e', password: 'p' },
    'password-signup',
  ],
  [
    'e-mail and password',
    () => signIn.continueWithPassword('e', 'p'),
    '/auth/email/password/continue',
    { email: 'e', password: 'p' },
    'email-password',
  ],
  ['code request', () => signIn.sendEmailCode('e'), '/auth/email/code/send', { email: 'e' }, null],
  [
    'code',
    () => signIn.verifyEmailCode('e', '123', ''),
    '/auth/email/code/verify',
    { email: 'e', token: '123' },
    'email-code',
  ],
  [
    'code and password',
    () => signIn.verifyEmailCode('e', '123', 'p'),
    '/auth/email/code/verify',
    { email: 'e', token: '123', password: 'p' },
    'email-code',
  ],
  [
    'code for a reset',
    () => signIn.verifyEmailCodeForPasswordReset('e', '123'),
    '/auth/email/code/verify',
    { email: 'e', token: '123' },
    null,
  ],
  ['reset request', () => signIn.requestPasswordReset('e'), '/auth/email/password/reset', { email: 'e' }, null],
  [
    'reset code',
    () => signIn.verifyPasswordResetCode('e', '123'),
    '/auth/email/password/reset/verify',
    { email: 'e', token: '123' },
    null,
  ],
])('%s', async (_, call, path, body, source) => {
  expect(await call()).toEqual({ success: true });
  // Exactly one request, and without an Authorization header: only completing a reset sends one.
  expect(received).toEqual([{ path, body, authorization: undefined }]);
  expect(mocks.setSession.mock.calls).toEqual(source ? [['A', 'R', 'login']] : []);
  expect(mocks.startWork.mock.calls).toEqual(source ? [[`[auth:${source}]`]] : []);
});

// The service plays three parts in turn: it verifies the code with tokens A and R, refuses the
// first password, and takes the second with a new session B and S.
test('a refused new password keeps the verified code for the next try', async () => {
  const again = { success: false, error: 'Verify your recovery code again.' };
  expect(await signIn.completePasswordReset('p')).toEqual(again);
  await signIn.verifyPasswordResetCode('e', '123');
  replyWith({ msg: 'Too short' }, 422);
  expect(await signIn.completePasswordReset('p')).toEqual({ success: false, error: 'Too short' });
  replyWith({ access_token: 'B', refresh_token: 'S' });
  expect(await signIn.completePasswordReset('longer')).toEqual({ success: true });
  // Both the header and the body still carry the session of the verified code, so the refusal
  // didn't use it up.
  expect(received.at(-1)).toEqual({
    path: '/auth/email/password/reset/complete',
    authorization: 'Bearer A',
    body: { password: 'longer', refresh_token: 'R' },
  });
  // Only the session that came with the new password is stored; the one from the code never is.
  expect(mocks.setSession.mock.calls).toEqual([['B', 'S', 'login']]);
  // Success lets go of the held session, so another try asks for a new code without sending a
  // request.
  expect(await signIn.completePasswordReset('p')).toEqual(again);
});

const NO_CONNECTION =
  "We couldn't connect to Kavu. Check your connection and try again. If you requested a code, check your inbox first.";

// Each row gives the title, the answer's body, its status, and the result apart from success,
// which is false throughout. An HTML page counts as a refusal with status 502, but as a failed
// connection with 200, where JSON is required. A wait of '5' is dropped because it is a string.
test.each<[string, unknown, number, object]>([
  ['its own text', { error: ' ', detail: ' Wrong code ' }, 400, { error: 'Wrong code' }],
  ['a wait', { message: 'Slow down', retry_after_seconds: 12.2 }, 429, { error: 'Slow down', retryAfterSeconds: 13 }],
  ['a wait in the past', { msg: 'Go', retry_after_seconds: -5 }, 429, { error: 'Go', retryAfterSeconds: 0 }],
  ['a wait that is no number', { msg: 'Go', retry_after_seconds: '5' }, 429, { error: 'Go' }],
  ['no JSON', '<html>', 502, { error: 'Authentication failed. Please try again.' }],
  ['success, but no JSON', '<html>', 200, { error: NO_CONNECTION }],
  [
    'a code to enter',
    { email_confirmation_required: true },
    200,
    {
      error: 'Enter the verification code sent to your email.',
      emailConfirmationRequired: true,
      passwordConfirmationRequired: false,
    },
  ],
  [
    'a password to confirm',
    { password_confirmation_required: true },
    200,
    { emailConfirmationRequired: false, passwordConfirmationRequired: true },
  ],
  [
    'nothing',
    { access_token: 'A' },
    200,
    {
      error: 'No session returned. Please try again.',
      emailConfirmationRequired: false,
      passwordConfirmationRequired: false,
    },
  ],
])('the service answers with %s', async (_, body, status, result) => {
  replyWith(body, status);
  expect(await signIn.continueWithPassword('e', 'p')).toEqual({ success: false, ...result });
  expect(mocks.setSession).not.toHaveBeenCalled();
});

// Three failures in a row: the session cannot be stored, a success isn't JSON, and the service
// answers 503. Each must reach diagnostics under its own name.
test('failures on our side are told apart and reported without a secret', async () => {
  mocks.setSession.mockRejectedValue(new Error('cannot store secret-password'));
  expect(await signIn.passwordSignIn('e', 'secret-password')).toEqual({
    success: false,
    error: "We couldn't save your sign-in. Please restart Kavu and try again.",
  });
  // The error of a failed JSON parse may quote the text it was given, so the secret is placed in
  // the answer as well.
  replyWith('secret-password');
  expect((await signIn.sendEmailCode('e')).error).toBe(NO_CONNECTION);
  replyWith({}, 503);
  await signIn.sendEmailCode('e');
  expect(mocks.report.mock.calls.map(([event]) => event)).toEqual([
    'auth_session_failed',
    'auth_request_failed',
    'auth_request_rejected',
  ]);
  const told = JSON.stringify([mocks.report.mock.calls, vi.mocked(console.error).mock.calls]);
  expect(told).not.toContain('secret-password');
});

test('on macOS the first session waits for the welcome and survives a refused keychain', async () => {
  // Inherits from the real process and overrides the platform alone, so other code still finds
  // what it needs there.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }));
  mocks.settings.secureStorageWelcomeSeen = undefined;
  // Holding the session counts as handling it, so the flow reports success although nothing has
  // been stored yet.
  expect(await signIn.passwordSignIn('e', 'p')).toEqual({ success: true });
  expect(mocks.setSession).not.toHaveBeenCalled();
  expect(signIn.getPendingAuthCallback()).toMatchObject({ userId: 'user of A', requiresSecureStorageApproval: true });

  mocks.setSession.mockRejectedValueOnce(new Error('refused'));
  await expect(signIn.acknowledgeSecureStorageWelcome()).rejects.toThrow('refused');
  // The welcome is marked as seen only after storing has worked; otherwise a refusal would skip it
  // the next time.
  expect(mocks.settings.secureStorageWelcomeSeen).toBeUndefined();
  // Two clicks at once share one run. Together with the refused try that makes two calls of
  // setSession, not three.
  const twice = [signIn.acknowledgeSecureStorageWelcome(), signIn.acknowledgeSecureStorageWelcome()];
  expect(await Promise.all(twice)).toEqual([{ userId: 'user of A' }, { userId: 'user of A' }]);
  expect(mocks.setSession).toHaveBeenCalledTimes(2);
  expect(mocks.settings.secureStorageWelcomeSeen).toBe(true);
  expect(mocks.startWork).toHaveBeenCalledWith('[auth:acknowledge]');
  // The held session was released on success, so there is nothing left to acknowledge.
  await expect(signIn.acknowledgeSecureStorageWelcome()).rejects.toThrow(
    'No pending secure storage session to acknowledge.',
  );
});

// Leaves two things waiting, a browser sign-in and a verified reset code, and expects the sign-out
// to end both.
test('a sign-out ends every sign-in that waits and stops the work before the session goes', async () => {
  const { callback } = await openBrowser();
  await signIn.verifyPasswordResetCode('e', '123');
  await signIn.signOut();
  // The call order is counted across mocks. If clearSession was never called, the 0 makes the
  // comparison fail instead of passing unnoticed.
  expect(mocks.stopWork.mock.invocationCallOrder[0]).toBeLessThan(mocks.clearSession.mock.invocationCallOrder[0] ?? 0);
  expect(mocks.clearSession).toHaveBeenCalledWith('logout');
  await expect(fetch(callback)).rejects.toThrow();
  expect((await signIn.completePasswordReset('p')).success).toBe(false);
});
