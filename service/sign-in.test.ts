/*
 * Runs the sign-in routes over real HTTP against a single local service that is started before the
 * tests and closed after them. Requests go through a small JSON helper and a profile request that
 * shows whether an access token is accepted, while the service's control handle supplies what a
 * client cannot see or force, such as the last code or an early expiry. Accounts and code counts
 * last from one test to the next, so the tests that name an address use their own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '.';

let service: LocalService;
beforeAll(async () => {
  service = await startService({ quiet: true });
});
afterAll(() => service.close());

/**
 * Reads each answer as JSON, refusals included, so a route that answers with anything else fails
 * here and not at an expectation.
 */
async function post(path: string, body: unknown, token?: string) {
  const headers: Record<string, string> = { 'content-type': 'application/json' };
  if (token) headers.authorization = `Bearer ${token}`;
  const response = await fetch(service.url + path, { method: 'POST', headers, body: JSON.stringify(body) });
  return { status: response.status, body: await response.json() };
}

/**
 * Serves as the probe for an access token: 200 means it is accepted, 401 that it is not, and 403
 * that it is good but may not do this.
 */
const profile = (token: string) =>
  fetch(`${service.url}/api/user/profile`, { headers: { authorization: `Bearer ${token}` } });

test('an account is made in one step and signs in again with its password only', async () => {
  // The capitals are deliberate input: the claims must carry the address in lower case, and the
  // user name comes from the part before the @.
  const person = { email: 'Ada@Example.com', password: 'a long enough one' };
  const made = await post('/auth/email/password/continue', person);
  // The middle of the token's three parts holds the claims, readable without the signing secret.
  const claims = JSON.parse(Buffer.from(made.body.access_token.split('.')[1], 'base64url').toString());
  expect(claims).toMatchObject({ email: 'ada@example.com', session_id: expect.any(String), exp: expect.any(Number) });
  const answer = await profile(made.body.access_token);
  expect(await answer.json()).toMatchObject({ user_id: claims.sub, username: 'ada', preferences: {} });

  expect((await post('/auth/mobile/password/sign-in', person)).status).toBe(200);
  // Each row changes one working set of credentials, so the status can be put down to that change.
  // The empty change sends the existing account to sign-up again, which gives 409.
  for (const [path, change, status] of [
    ['mobile/password/sign-in', { password: 'another password' }, 401],
    ['mobile/password/sign-in', { email: 'nobody@example.com' }, 401],
    ['mobile/password/sign-up', {}, 409],
    ['mobile/password/sign-up', { email: 'new@example.com', password: 'short' }, 400],
    ['email/password/continue', { email: 'no address' }, 400],
  ] as const) {
    const refused = await post(`/auth/${path}`, { ...person, ...change });
    expect(refused).toMatchObject({ status, body: { detail: expect.any(String) } });
  }
});

test('a code signs in once, and a password counts only after a code has proved the address', async () => {
  const email = 'grace@example.com';
  await post('/auth/email/code/send', { email });
  const token = service.control.lastCode(email);
  // Real codes have six digits, so this one can never match by chance. It costs an attempt but
  // leaves the real code usable for the next line.
  expect((await post('/auth/email/code/verify', { email, token: '000' })).status).toBe(401);
  expect((await post('/auth/email/code/verify', { email, token })).body.access_token).toBeTruthy();
  expect((await post('/auth/email/code/verify', { email, token })).status).toBe(401);

  const password = 'chosen later on';
  // The account exists through a code alone and has no password yet. The one offered here must
  // neither sign in nor be taken over until it arrives together with a new code.
  const unproved = await post('/auth/email/password/continue', { email, password });
  expect(unproved.body).toEqual({ password_confirmation_required: true });
  await post('/auth/email/code/send', { email });
  await post('/auth/email/code/verify', { email, password, token: service.control.lastCode(email) });
  expect((await post('/auth/email/password/continue', { email, password })).body.access_token).toBeTruthy();

  // Two codes went out above, so the rounds for 2, 3 and 4 bring the count to five within the
  // minute and the sixth request is refused.
  for (let sent = 2; sent < 5; sent++) await post('/auth/email/code/send', { email });
  const tooMany = await post('/auth/email/code/send', { email });
  expect(tooMany).toMatchObject({ status: 429, body: { retry_after_seconds: expect.any(Number) } });
});

test('a reset code gives a session that can do nothing but set the new password', async () => {
  const email = 'alan@example.com';
  const before = (await post('/auth/email/password/continue', { email, password: 'forgotten soon' })).body;
  await post('/auth/email/password/reset', { email });
  const token = service.control.lastCode(email);
  const { body: held } = await post('/auth/email/password/reset/verify', { email, token });
  expect((await profile(held.access_token)).status).toBe(403);
  const change = { password: 'remembered now', refresh_token: held.refresh_token };
  // The access token comes from the older sign-in and the refresh token from the reset, so the
  // pair is refused. The refusal must leave the reset session usable, since the next request
  // completes with it.
  expect((await post('/auth/email/password/reset/complete', change, before.access_token)).status).toBe(401);
  const { body: fresh } = await post('/auth/email/password/reset/complete', change, held.access_token);
  expect((await profile(fresh.access_token)).status).toBe(200);
  // Setting the new password also ends the sign-in that existed before it.
  expect((await profile(before.access_token)).status).toBe(401);
  // An unknown address gets the same status as a known one, so the answer does not tell whether an
  // account exists.
  expect((await post('/auth/email/password/reset', { email: 'unknown@example.com' })).status).toBe(200);
});

test('refresh tokens change with every use; a lost answer does not sign the user out', async () => {
  const first = service.control.createAccount().refreshToken;
  const refresh = async (token: string) => (await post('/auth/refresh', { refresh_token: token })).body.refresh_token;
  // Call the tokens T1 to T4. Using T1 gives T2, which counts as lost; using T1 again gives T3 and
  // drops T2. Once T3 has been used for T4, T1 is dead as well, and only the chain through T4 goes
  // on.
  const lost = await refresh(first);
  const second = await refresh(first);
  expect(await refresh(lost)).toBeUndefined();
  const third = await refresh(second);
  expect(await refresh(first)).toBeUndefined();
  expect(await refresh(third)).toBeTruthy();
});

test('access tokens end by their time, by an order and by a changed signature', async () => {
  const { control } = service;
  const { userId, accessToken, refreshToken } = control.createAccount();
  // A life of -1 second puts the end of the token before the present, so no waiting is needed.
  expect((await profile(control.issueTokens(userId, -1).accessToken)).status).toBe(401);
  const [header, , signature] = accessToken.split('.');
  // The end time lies far ahead, so expiry cannot be the reason for the refusal; header and
  // signature are taken unchanged from a good token.
  const forged = Buffer.from(JSON.stringify({ sub: userId, exp: 9_999_999_999 })).toString('base64url');
  expect((await profile([header, forged, signature].join('.'))).status).toBe(401);
  // Ends the access tokens only: the refresh token still brings a working one, until the
  // revocation below ends that too.
  control.expireTokens(userId);
  expect((await profile(accessToken)).status).toBe(401);
  const renewed = await post('/auth/refresh', { refresh_token: refreshToken });
  expect((await profile(renewed.body.access_token)).status).toBe(200);
  control.revokeTokens(userId);
  expect((await post('/auth/refresh', { refresh_token: renewed.body.refresh_token })).status).toBe(401);
});

test('the browser page sends the tokens to the application that asked, and to nobody else', async () => {
  const page = (query: Record<string, string>) => fetch(`${service.url}/auth/login?${new URLSearchParams(query)}`);
  const callback = 'http://127.0.0.1:4567/auth-callback';
  // The state would close an attribute and open a script if the page repeated it as it came.
  const shown = await (await page({ callback, state: '"><script>' })).text();
  expect(shown).toContain('Sign in to Kavu');
  expect(shown).not.toContain('"><script>');
  expect(await (await page({ callback, state: 's', provider: 'google' })).text()).toContain('Continue with Google');

  // Without manual redirects, fetch would follow the answer and the Location header could not be
  // read.
  const submit = (fields: Record<string, string>) =>
    fetch(`${service.url}/auth/login`, { method: 'POST', body: new URLSearchParams(fields), redirect: 'manual' });
  const person = { email: 'mary@example.com', password: 'a long enough one', state: 'kept as it is' };
  for (const target of [callback, 'kavu://auth-callback']) {
    const answer = await submit({ ...person, callback: target });
    const location = new URL(answer.headers.get('location') ?? '');
    expect(location.href.startsWith(target)).toBe(true);
    expect(location.searchParams.get('state')).toBe(person.state);
    expect((await profile(location.searchParams.get('access_token') ?? '')).status).toBe(200);
  }
  expect((await submit({ ...person, callback, password: 'not the right one' })).status).toBe(400);
  // The credentials are right in each round, so only the target can cause the refusal: a foreign
  // host, a host that merely begins like the loopback address, and the application's own scheme
  // with another path.
  for (const target of [
    'https://example.com/auth-callback',
    'http://127.0.0.1.example.com/auth-callback',
    'kavu://chat/1',
  ]) {
    expect((await submit({ ...person, callback: target })).status).toBe(400);
  }
});
