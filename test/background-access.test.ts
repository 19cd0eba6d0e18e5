/** What runs beside the application for the signed-in user: the loopback broker and the background bridge. */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { BackgroundBridgeControlRequest } from '../desktop/src/shared/types';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { type Application, createDesk, type PageScope, signIn, startApplication } from './application';

/**
 * The tests build on each other. Background access is still on when the third test ends, and the
 * fourth starts from there.
 */
const desk = createDesk();
let service: LocalService;
let user: AccountTokens;
let application: Application;
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  user = service.control.createAccount({ name: 'Ada' });
  await start();
  await signIn(page, service, user.email);
});

// The bridge outlives the application, so ending the applications of the desk would not end it.
// After the last test the window is gone and the call fails, which is why its error is let go.
afterAll(async () => {
  await control('disable').catch(() => undefined);
  await desk.remove();
  await service.close();
});

/**
 * Called again after a quit, on the same desk: the user data are kept, so nobody has to sign in a
 * second time. Both variables are replaced, and `control` uses the new page from then on.
 */
async function start(): Promise<void> {
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
}

const control = (action: BackgroundBridgeControlRequest['action']) =>
  page.evaluate((asked) => (globalThis as PageScope).desktopBridge.backgroundBridge({ action: asked }), action);

/**
 * The application is started with the desk's folder as its home, so this is not the folder of
 * whoever runs the tests.
 */
const kavu = (...path: string[]) => join(desk.home, '.kavu', ...path);
const readJson = (path: string) => JSON.parse(readFileSync(path, 'utf8')) as Record<string, string>;

test('the broker hands the token to whoever holds its secret, and to nobody else', async () => {
  await expect.poll(() => readJson(kavu('local-broker.json')).user_id).toBe(user.userId);
  const { origin, secret } = readJson(kavu('local-broker.json')) as { origin: string; secret: string };
  // Masks the rights of the group and of all others: 0o600 gives 0, while 0o644 would leave 0o44
  // and fail.
  expect(statSync(kavu('local-broker.json')).mode & 0o77).toBe(0);
  // Each reply is also checked for the absence of the header that would let a web page from
  // another origin read it.
  const ask = async (path: string, headers: Record<string, string> = {}, method = 'GET') => {
    const reply = await fetch(origin + path, { method, headers });
    expect(reply.headers.get('access-control-allow-origin')).toBeNull();
    return [reply.status, await reply.json()];
  };
  const known = { 'X-Kavu-Broker-Secret': secret };
  expect(await ask('/v1/auth/token', known)).toEqual([200, expect.objectContaining({ user_id: user.userId })]);
  expect(await ask('/v1/health?x=1', known)).toEqual([200, expect.objectContaining({ ok: true })]);
  // The right secret with one more character, so comparing just the beginning would not pass.
  expect(await ask('/v1/auth/token', { 'X-Kavu-Broker-Secret': `${secret}x` })).toEqual([
    401,
    { error: 'unauthorized' },
  ]);
  // No secret is sent, and yet the answer is 405 and not 401: the method is looked at first. In
  // the line after it, a slash at the end makes another path, whereas the query above made no
  // difference.
  expect(await ask('/v1/auth/token', {}, 'POST')).toEqual([405, { error: 'method_not_allowed' }]);
  expect(await ask('/v1/health/', known)).toEqual([404, { error: 'not_found' }]);
  // This address is opened by a browser, which cannot send the secret. It carries a token of its
  // own, and a guessed one is turned down.
  expect(await ask('/v1/billing/return?token=guess')).toEqual([401, { error: 'unauthorized' }]);
});

test('a browser that comes back from a billing page tells the window', async () => {
  const address = await page.evaluate(async () => {
    const { desktopBridge: bridge, ...scope } = globalThis as PageScope & { returns: number };
    void scope;
    // The counter is kept on the page's global object because the listener and the later wait are
    // separate scripts that share nothing else. It has to be there before the address is fetched.
    Object.assign(globalThis, { returns: 0 });
    addEventListener('kavu:billing-return', () => {
      (globalThis as unknown as { returns: number }).returns += 1;
    });
    return bridge.billing.getReturnUrl();
  });
  expect(await (await fetch(address)).text()).toContain('Billing updated');
  await page.waitForFunction(() => (globalThis as unknown as { returns: number }).returns === 1);
});

/** The clients that serve the user's own folder on this computer now, whoever has started them. */
const runtimes = (): string[] =>
  execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes('--workspace-path') && line.includes(desk.home) && line.includes('user-root'));

test('background access leaves exactly one runtime, with the application and without it', async () => {
  await expect.poll(() => runtimes().length).toBe(1);
  // Several rounds, since one switch could hide a runtime left behind or started twice. The count
  // is polled because the one being replaced may need a moment to end.
  for (let round = 0; round < 3; round += 1) {
    expect(await control('enable')).toMatchObject({ enabled: true, running: true, owner: 'cli' });
    expect(await page.evaluate(() => (globalThis as PageScope).desktopBridge.getBackgroundBridgeIssue())).toBeNull();
    await expect.poll(() => runtimes().length).toBe(1);
    expect(await control('disable')).toMatchObject({ enabled: false, running: false });
    await expect.poll(() => runtimes().length).toBe(1);
  }
  await control('enable');
  // The whole line from `ps` is kept, with the process id in it. Finding the same line later
  // proves that the same process lives on, not that another took its place.
  const [bridge] = runtimes();
  await application.quit();
  expect(runtimes()).toEqual([bridge]);
  await start();
  await page.waitForSelector('textarea');
  expect(await control('status')).toMatchObject({ enabled: true, running: true });
  expect(runtimes()).toEqual([bridge]);
  // A refused attempt to enable must leave the running bridge alone: the old connection still
  // works.
  service.control.fail({ method: 'POST', path: '/api/user/devices/machines', status: 503 });
  await expect(control('enable')).rejects.toThrow('The service did not accept this device (503).');
  expect(runtimes()).toEqual([bridge]);
  const token = (await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.getToken()))!.slice(-30);
  const files = readdirSync(kavu(), { recursive: true, encoding: 'utf8' }).map((name) => kavu(name));
  // Read as latin1, where each byte becomes one character, so that files which are not text can be
  // searched for the token as well.
  const texts = files.filter((file) => statSync(file).isFile()).map((file) => readFileSync(file, 'latin1'));
  expect(texts.some((text) => text.includes(token))).toBe(false);
  expect(execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' })).not.toContain(token);
});

test('a device connection that is revoked ends the bridge, and the window says so', async () => {
  const headers = { Authorization: `Bearer ${service.control.issueTokens(user.userId).accessToken}` };
  const listed = await fetch(`${service.url}/api/user/devices`, { headers });
  const { devices } = (await listed.json()) as { devices: { id: string; kind: string }[] };
  // Access was enabled several times by now, but there may be just one credential for this
  // computer; more would mean that each round left one behind.
  const [device, ...others] = devices.filter(({ kind }) => kind === 'machine_credential');
  expect(others).toEqual([]);
  await fetch(`${service.url}/api/user/devices/machines/${device!.id.split(':')[1]}`, { method: 'DELETE', headers });
  // Still enabled, as the user wished, but no longer running. This difference is what the window
  // has to report.
  await expect.poll(() => control('status')).toMatchObject({ enabled: true, running: false });
  await page.waitForSelector('[aria-label="Background connection"]');
  await control('disable');
  // Disabling brings back the runtime that belongs to the application itself, so the count is one
  // and not zero.
  await expect.poll(() => runtimes().length).toBe(1);
});

test('after a sign-out nothing is handed out or left running', async () => {
  await control('enable');
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.clearSession());
  // The secret is taken afresh from the file and is accepted: the error is `not_authenticated`,
  // not the `unauthorized` of a wrong secret. The broker still answers but has no user to speak
  // for.
  const { origin, secret, user_id } = readJson(kavu('local-broker.json')) as Record<string, string>;
  const reply = await fetch(`${origin}/v1/auth/token`, { headers: { 'X-Kavu-Broker-Secret': secret! } });
  expect([reply.status, await reply.json(), user_id]).toEqual([401, { error: 'not_authenticated' }, null]);
  expect(readdirSync(kavu('local-brokers'))).toEqual([]);
  // None at all, unlike after `disable`: without a user, the application keeps no runtime of its
  // own either.
  await expect.poll(runtimes).toEqual([]);
  // As browsers keep them; nothing is ever asked on it.
  const spare = connect(Number(new URL(origin!).port), '127.0.0.1');
  // The connection has to stand before the quit begins. A server that waits for its open
  // connections to close would hang on this one and run out of time.
  await once(spare, 'connect');
  await application.quit();
  expect(application.output()).not.toContain('Not everything stopped in time');
  expect(existsSync(kavu('local-broker.json'))).toBe(false);
});
