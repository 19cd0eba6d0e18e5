/** People find each other, connect and write. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { createDesk, press, signIn, startApplication } from './application';

/**
 * Created ahead of the hooks because both need it: one starts the application on it, the other
 * removes it.
 */
const desk = createDesk();
let service: LocalService;
let page: Page;
let ada: AccountTokens;
let bo: AccountTokens;
let boName: string;

/**
 * Acts for an account directly at the service, past the window. A 204 has no body to parse and
 * gives undefined; other answers, refusals included, come back as their parsed body.
 */
const as = async ({ accessToken }: AccountTokens, path: string, method = 'GET', body?: object) => {
  const headers = { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' };
  const reply = await fetch(service.url + path, { method, headers, body: JSON.stringify(body) });
  return reply.status === 204 ? undefined : reply.json();
};

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  ada = service.control.createAccount({ name: 'Ada' });
  bo = service.control.createAccount({ name: 'Bo' });
  // The account was created with a display name only; the username that others have to type comes
  // from its profile.
  boName = (await as(bo, '/api/user/profile')).username;
  // The service has to run before the application starts, which is given its address.
  page = await startApplication(desk, { backendUrl: service.url }).page();
  await signIn(page, service, ada.email);
  await page.waitForSelector('nav[aria-label="Main"]');
  await press(page, 'Contacts');
});
// The desk goes first, while the service its application talks to is still there.
afterAll(async () => {
  await desk.remove();
  await service.close();
});

/**
 * An element that is not there reads as an empty string, so a poll goes on instead of failing. For
 * the same reason `not.toContain` also holds when the whole element is gone.
 */
const text = (selector: string) => page.$eval(selector, ({ textContent }) => textContent).catch(() => '');
/**
 * Either of the two sections; the first one found in the document is read.
 */
const main = 'section[aria-label="New contact"], section[aria-label="New conversation"]';
/**
 * Lets one POST to the path fail; the same action repeated afterwards goes through, as the tests
 * below rely on.
 */
const refuseNext = (path: RegExp | string) =>
  service.control.fail({ method: 'POST', path, status: 503, body: { detail: 'Not now.' } });

async function ask(name: string): Promise<void> {
  await page.locator('::-p-aria([name="Username"][role="textbox"])').fill(name);
  await press(page, 'Add');
}

test('a request names a person that exists, and keeps its greeting until it is sent', async () => {
  await ask('@nobody-at-all');
  await expect.poll(() => text(main)).toContain('Cannot find any user with @nobody-at-all.');
  // Spaces around the name, the leading @ and capital letters must not keep the person from being
  // found.
  await ask(` @${boName.toUpperCase()} `);
  await page.locator('textarea').fill('Hello Bo');
  refuseNext('/api/connections/request');
  await press(page, 'Send request');
  await expect.poll(() => text(main)).toContain('Not now.');
  // Leaving the view and coming back after the refusal shows that the greeting outlives the form
  // it was typed in.
  await press(page, 'Messages');
  await press(page, 'Contacts');
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('Hello Bo');
  expect(await accessibilityFaults(page)).toEqual([]);
  // With no end to the failures, the list of sent requests stays out of reach until `restore()`.
  // The confirmation therefore has to appear without that list.
  const restore = service.control.fail({ path: '/api/connections/sent', status: 503, times: Number.POSITIVE_INFINITY });
  await press(page, 'Send request');
  await expect.poll(() => text(main)).toContain(`request was sent to @${boName}`);
  restore();
  await ask(boName);
  await expect.poll(() => text(main)).toContain(`A request to @${boName} is already pending.`);
  // Seen from the other side: what arrived is the greeting typed before the refusal.
  expect((await as(bo, '/api/connections/pending'))[0].message).toBe('Hello Bo');
});

test('who is connected shows their agents, and a first message waits until it could be sent', async () => {
  // Takes up the request that the test before left pending.
  const [{ id }] = await as(bo, '/api/connections/pending');
  await as(bo, `/api/connections/${id}/accept`, 'POST');
  // Bo accepts outside the window, so the window has to learn of it without any action of Ada's.
  await expect.poll(() => text(main)).not.toContain('request was sent');
  await page.locator('ul[aria-label="Contacts"] button::-p-text(Bo)').click();
  await press(page, 'Message');
  await expect.poll(() => text(main)).toContain('Start a chat with Bo');
  await press(page, 'Back');
  await page.locator('[aria-label="Shared Agents"] button').click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await press(page, 'Message');
  await page.locator('textarea').fill('Is there cake?');
  const [connection] = (await as(bo, '/api/connections')).connections;
  // Bo ends the connection after the message is typed and before it is sent, so that sending meets
  // a refusal the page did not foresee.
  await as(bo, `/api/connections/${connection.id}`, 'DELETE');
  await press(page, 'Send message');
  await expect.poll(() => text(main)).toContain(`Connect with @${boName} to message this shared agent.`);
  expect(await accessibilityFaults(page)).toEqual([]);
  await press(page, 'Send connection request');
  await expect.poll(() => text(main)).toContain('Send the message after it is accepted.');
  const [request] = await as(bo, '/api/connections/pending');
  await as(bo, `/api/connections/${request.id}/accept`, 'POST');
  await expect.poll(() => text(main)).toContain('You can send this message now.');
  expect(await text(main)).not.toContain('to message this shared agent');
  // A reload drops everything the page holds in memory; the text found in the field further down
  // must have been kept elsewhere.
  await page.reload();
  await press(page, 'Contacts');
  await page.locator('ul[aria-label="Contacts"] button::-p-text(Bo)').click();
  await page.locator('[aria-label="Shared Agents"] button').click();
  await press(page, 'Message');
  await expect.poll(() => page.$eval('textarea', ({ value }) => value)).toBe('Is there cake?');
  await press(page, 'Send message');
  // Exactly one bubble: neither the refused attempt nor the reload has left a second message.
  await expect.poll(() => page.$$eval('[data-bubble]', (found) => found.length)).toBe(1);
});

test('an answer to a request that is refused can be given again, and who leaves is gone', async () => {
  const cy = service.control.createAccount({ name: 'Cy' });
  await press(page, 'Contacts');
  await press(page, 'New contact');
  const { username } = await as(ada, '/api/user/profile');
  // Cy asks Ada, so this request arrives in the window as one to be answered.
  await as(cy, '/api/connections/request', 'POST', { username, message: 'May I?' });
  await page.locator('[role=tab]::-p-text(Requests)').click();
  refuseNext(/\/accept$/);
  await press(page, 'Accept Cy');
  await expect.poll(() => text('[aria-label="Requests"]')).toContain('Not now.');
  // Holds the answer to the second attempt until `letGo()` is called, leaving time to type in
  // between.
  const letGo = service.control.hold({ path: /\/accept$/ });
  await press(page, 'Accept Cy');
  await page.locator('::-p-aria([name="Username"][role="textbox"])').click();
  await page.keyboard.type('@de');
  letGo();
  await page.locator('[role=tab]::-p-text(Contacts)').click();
  await page.waitForSelector('ul[aria-label="Contacts"] button::-p-text(Cy)');
  // What was typed while the answer was under way must survive its arrival, letter for letter.
  expect(await page.$eval('section[aria-label="New contact"] input', ({ value }) => value)).toBe('@de');
  await page.locator('ul[aria-label="Contacts"] button::-p-text(Cy)').click();
  await page.locator('[aria-label="Shared Agents"] button').click();
  await press(page, 'Message');
  // The view for writing to Cy is open before the switch to Bo and back, so the contact is removed
  // after having been visited in more than one way.
  await page.waitForSelector('h1::-p-text(Start a chat with Cy)');
  await page.locator('ul[aria-label="Contacts"] button::-p-text(Bo)').click();
  await page.waitForSelector('section[aria-label="Bo"]');
  await page.locator('ul[aria-label="Contacts"] button::-p-text(Cy)').click();
  await press(page, 'More options for Cy');
  // The menu item only asks; the button of the same name pressed next confirms.
  await page.locator('::-p-aria([name="Disconnect"][role="menuitem"])').click();
  await press(page, 'Disconnect');
  await expect.poll(() => text('ul[aria-label="Contacts"]')).not.toContain('Cy');
});

test('a request that was declined or withdrawn is gone on both sides, and can be made again', async () => {
  const dee = service.control.createAccount({ name: 'Dee' });
  const { username } = await as(dee, '/api/user/profile');
  const own = await as(ada, '/api/user/profile');
  // The names on the cards in the open tab. No cards give an empty list rather than an error,
  // which is what the polls for `[]` wait for.
  const requests = () => page.$$eval('[role=tabpanel] article', (cards) => cards.map((card) => card.ariaLabel));
  // Sends a request from the window, checks that its card is shown under Outgoing, and returns its
  // id as Dee's side knows it. Its second call also proves that the declined request no longer
  // stands in the way.
  const send = async () => {
    await press(page, 'New contact');
    await ask(username);
    await press(page, 'Send request');
    await page.locator('[role=tab]::-p-text(Outgoing)').click();
    await expect.poll(requests).toEqual(['Dee']);
    return (await as(dee, '/api/connections/pending'))[0].id;
  };
  // The path is built only after `send()` has finished, so the card has been seen before the
  // request is declined.
  await as(dee, `/api/connections/${await send()}/decline`, 'POST');
  await expect.poll(requests).toEqual([]);
  // On another device: the application itself has no such button.
  await as(ada, `/api/connections/${await send()}`, 'DELETE');
  await expect.poll(requests).toEqual([]);

  // The same in the other direction: Dee asks and withdraws, and the card has to leave Ada's list
  // although she did nothing.
  await page.locator('[role=tab]::-p-text(Requests)').click();
  await as(dee, '/api/connections/request', 'POST', { username: own.username, message: 'May I?' });
  await expect.poll(requests).toEqual(['Dee']);
  const [{ id }] = await as(dee, '/api/connections/sent');
  await as(dee, `/api/connections/${id}`, 'DELETE');
  await expect.poll(requests).toEqual([]);
});
