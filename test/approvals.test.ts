/*
 * Raises approval requests at the service and answers them in the window, by keyboard and by
 * button. One application and one service last for all tests, but each test gets an account of its
 * own, signed in before it and signed out after it, so that no request is carried over. The
 * helpers read `account` when they are called and give back the id of the new request. What the
 * user sees is awaited in the dialog, and what was decided is read from the requests that reached
 * the service.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { createDesk, type Desk, press, signIn, startApplication } from './application';
import { type Person, startPerson } from './person';

let service: LocalService;
let desk: Desk;
let page: Page;
let person: Person;
let account: AccountTokens;

// The person comes before the application because the application is started with the environment
// that the person provides. The fixed window size gives the check on the notice's position the
// same layout on each run.
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  person = await startPerson();
  desk = createDesk();
  page = await startApplication(desk, { backendUrl: service.url, environment: person.environment }).page();
  await page.setViewport({ width: 900, height: 600 });
});
// A start that failed halfway leaves some of these unset; the question marks let the others still
// be cleaned up.
afterAll(async () => {
  await desk?.remove();
  await service?.close();
  person?.close();
});

beforeEach(async () => {
  account = service.control.createAccount();
  await signIn(page, service, account.email);
  await service.control.streamOpened(account.userId);
  await page.waitForSelector('nav[aria-label="Main"]');
});
// Failures are cleared first, since one of them is set to last without end. An open dialog is
// closed before the buttons behind it are pressed; where there is none, the wait for its absence
// ends at once.
afterEach(async () => {
  service.control.clearFailures();
  if (await page.$('[role="dialog"]')) await page.keyboard.press('Escape');
  await page.waitForSelector('[role="dialog"]', { hidden: true });
  await press(page, 'Settings');
  await press(page, 'Sign out');
  await page.waitForSelector('nav[aria-label="Main"]', { hidden: true });
});

const GARDEN = {
  connection_kind: 'existing',
  runtime_label: 'Terminal helper',
  agent_slug: 'main',
  agent_name: 'Mika',
  machine_name: 'Study',
  project_path: '/home/ada/garden',
  previous_connection: { machine_name: 'Laptop' },
};
/**
 * What is passed in wins over the garden's values: `{ connection_kind: 'create' }` changes the
 * kind and keeps the rest.
 */
const askToConnect = (input = {}) =>
  service.control.requestApproval(account.userId, 'local_agent_connection', { ...GARDEN, ...input });
const askToPay = (input = {}) => service.control.requestApproval(account.userId, 'wallet_user_action', input);

/**
 * Goes on looking while there is no dialog or the words are missing, and fails by running into the
 * time limit of the page.
 */
const reads = (text: string) =>
  page.waitForFunction((part) => document.querySelector('[role="dialog"]')?.textContent?.includes(part), {}, text);
const focused = () => page.evaluate(() => document.activeElement?.textContent);
const choose = (row: string) => page.locator(`[role="dialog"] li ::-p-text(${row})`).click();
/**
 * The id is the last part but one of the path: one that ends in `/abc/decision` gives `abc`. Each
 * entry pairs it with the body sent, so a test can tell which request was answered and how.
 */
const decisions = () =>
  service.control.requests('POST', /decision$|launch$/).map(({ path, body }) => [path.split('/').at(-2), body]);

test('each request is announced without disturbing, read by everyone and decided as the user says', async () => {
  const { keyboard } = page;
  await page.waitForSelector('textarea');
  // Each case holds the way to ask, the title of the notice, words from the dialog, the keys to
  // press and the body that must arrive. Enter alone denies a connection, because the focus begins
  // on Deny; allowing takes a Tab first.
  const cases = [
    [askToConnect, 'Agent connection requested', 'Allow this agent connection?', ['Tab', 'Enter'], { allow: true }],
    [askToConnect, 'Agent connection requested', 'Previous connection', ['Enter'], { allow: false }],
    [
      () => askToConnect({ connection_kind: 'create' }),
      'Agent connection requested',
      'Create and connect this agent?',
      ['Tab', 'Enter'],
      { allow: true },
    ],
    [() => askToPay({ title: 'Add a card' }), 'Add a card', 'Continue this setup step', ['Enter'], ''],
  ] as const;
  for (const [ask, title, text, keys, sent] of cases) {
    // Half of the sentence is typed before the notice appears and half after it. A notice that
    // took the focus would swallow the second half, and the text compared at the end would have
    // gaps.
    await page.focus('textarea');
    await keyboard.type('Still ');
    const id = ask();
    const notice = await page.waitForSelector(`::-p-aria([name="${title}. Review requests"][role="button"])`);
    await page.waitForSelector('::-p-aria([name="Notifications, 1 pending"])');
    await keyboard.type('writing. ');

    await notice!.press('Enter');
    await reads(text);
    expect(await accessibilityFaults(page), title).toEqual([]);
    for (const key of keys) await keyboard.press(key);
    await reads('You are all caught up');
    // Read after the dialog has run empty, when the decision has reached the service. The payment
    // step sends no body, hence the empty string.
    expect(decisions().at(-1)).toEqual([id, sent]);
    await keyboard.press('Escape');
    await page.waitForSelector('[role="dialog"]', { hidden: true });
    expect(await page.$('::-p-text(Review)')).toBeNull();
  }
  // Of the four cases just the payment opens an address; a decision about a connection must not
  // send the user to a browser.
  expect(person.asked).toEqual([{ kind: 'open-address', url: expect.stringContaining('/billing/action/') }]);
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('Still writing. '.repeat(cases.length));
});

test('the notice covers nothing, and put away it comes back with the next request', async () => {
  askToPay({ title: 'Add a card' });
  const notice = (await page.waitForSelector('::-p-aria([name="Add a card. Review requests"])'))!;
  const [{ y, height }, page_] = (await Promise.all(
    [notice, (await page.$('main'))!].map(async (one) => (await one.boundingBox())!),
  )) as [DOMRect, DOMRect];
  // The lower edge of the notice may touch the upper edge of the main area but not reach into it.
  expect(y + height).toBeLessThanOrEqual(page_.y);
  await press(page, 'Put the notice away');
  await page.waitForSelector('::-p-text(Review)', { hidden: true });
  // Putting the notice away decides nothing: the request still counts as pending, and the next
  // notice speaks of two.
  await page.waitForSelector('::-p-aria([name="Notifications, 1 pending"])');
  askToConnect();
  await page.waitForSelector('::-p-aria([name="2 system requests. Review requests"])');
});

test('of several requests one is chosen, and a refused decision says why', async () => {
  const { control } = service;
  askToPay({ title: 'Add a card' });
  askToConnect();
  askToConnect({ agent_name: 'Nils' });
  await press(page, 'Notifications, 3 pending');
  await reads('3 requests need your attention');
  expect(await accessibilityFaults(page)).toEqual([]);

  await choose('Mika wants to connect');
  control.fail({ path: '/api/local-agent-runtime', status: 409, body: { detail: 'The session is busy.' } });
  await press(page, 'Allow connection');
  await reads('The session is busy.');
  // After a refusal the focus is on Deny again, so an Enter pressed in haste does not allow
  // anything.
  await expect.poll(focused).toBe('Deny');
  await press(page, 'Allow connection');
  await reads('2 requests need your attention');

  await choose('Add a card');
  // A reply that succeeds but names no page to open. The window has to say so and keep the
  // request, which is then taken from the list a second time.
  control.fail({ path: '/api/billing', body: {}, status: 200 });
  await press(page, 'Continue setup');
  await reads('The secure page is not available right now.');
  await press(page, 'All approvals');
  await choose('Add a card');
  await press(page, 'Continue setup');

  // The second half of a double click is no answer to the request that comes up under it.
  await reads('Nils');
  // With Nils on the screen, a second request is needed to move up into the same place once he is
  // denied.
  askToConnect();
  await reads('2 approval requests waiting');
  const before = decisions().length;
  await press(page, 'Deny');
  // Runs inside the page, so the click falls in the very moment Mika's request is first seen
  // there, sooner than a command from outside could. A `detail` of 2 is how browsers mark the
  // second click of a double one.
  await page.waitForFunction(() => {
    const dialog = document.querySelector('[role="dialog"]');
    if (!dialog?.textContent?.includes('Mika')) return false;
    for (const button of dialog.querySelectorAll('button')) {
      if (button.textContent === 'Deny') button.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
    }
    return true;
  });
  await page.keyboard.press('Escape');
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label')))
    .toBe('Notifications, 1 pending');
  // One more than before, which is the answer to Nils. Mika's request is still pending, as the
  // label of the focused button says.
  expect(decisions()).toHaveLength(before + 1);
});

test('what is decided elsewhere or comes meanwhile leaves the reader where they are', async () => {
  const { control } = service;
  const first = askToConnect();
  await press(page, 'Notifications, 1 pending');
  await reads('Allow this agent connection?');
  const second = askToPay();
  await reads('2 approval requests waiting');
  // Settled at the service while it is being read. The dialog must say so and not slide on to the
  // other request, which the reader could then answer by mistake.
  control.resolveApproval(first);
  await reads('Request unavailable');
  await page.keyboard.press('Escape');
  await page.waitForSelector('[role="dialog"]', { hidden: true });

  // A second start on the same desk passes its link to the application already running and ends.
  // Waiting for that end means the link has been handed over.
  const openLink = (id: string) =>
    startApplication(desk, { backendUrl: service.url, args: [`kavu://requests/${id}`] }).ended;
  // Holds back the answer with the list, so that the loading text stays long enough to be seen.
  // The id asked for belongs to no request.
  const letGo = control.hold({ path: '/api/permissions' });
  await openLink(randomUUID());
  await reads('Loading requests...');
  letGo();
  await reads('Request unavailable');
  await openLink(second);
  await reads('Payment setup required');
  control.resolveApproval(second);
  await reads('Request unavailable');

  // Pushes that were missed are made up for.
  await page.keyboard.press('Escape');
  // Set before the streams are cut, so that the first two attempts to reconnect fail. The request
  // is made in that gap, without a push to tell of it; the longer time limit leaves room for the
  // retries.
  control.fail({ path: '/api/user/events', status: 503, times: 2 });
  control.cutStreams(account.userId);
  askToConnect();
  await page.waitForSelector('::-p-aria([name="Notifications, 1 pending"])', { timeout: 30_000 });
});

test('a list that cannot be loaded is not taken for an empty one, and another user sees no request of the first', async () => {
  const { control } = service;
  askToConnect();
  await page.waitForSelector('::-p-aria([name="Notifications, 1 pending"])');
  await press(page, 'Settings');
  await press(page, 'Sign out');
  await page.waitForSelector('::-p-text(Review)', { hidden: true });

  // In place before the new user signs in, so that even the first load of the list fails. Without
  // an end to it, a retry in the background cannot hide the error before it is read.
  control.fail({ path: '/api/permissions', status: 500, times: Number.POSITIVE_INFINITY });
  account = control.createAccount();
  await signIn(page, service, account.email);
  await press(page, 'Notifications');
  await reads('Requests could not be loaded');
  control.clearFailures();
  await press(page, 'Try again');
  await reads('You are all caught up');
});
