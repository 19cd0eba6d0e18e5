/*
 * Drives the application window through sign-in, the list of sessions and the sidebar. One local
 * service lasts for the whole file, while every test gets a fresh desk and application, so tests
 * keep apart by creating accounts of their own. Threads are put straight into the service, past
 * the window, and the helpers then poll the sidebar until it shows what is expected. Several tests
 * hold back or delay answers, or take the service down, to bring about one particular order of
 * events.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { accessibilityFaults } from './accessibility';
import {
  type Application,
  createDesk,
  type Desk,
  type PageScope,
  press as pressOn,
  signIn,
  startApplication,
} from './application';

let service: LocalService;
let desk: Desk;
let application: Application;
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});
afterAll(() => service.close());

beforeEach(async () => {
  desk = createDesk();
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
});
// Failures go first, since some of them delay answers by a minute. The application has to quit
// before the desk that it runs on is removed. A test may have put another application into the
// variable, and then that one is meant.
afterEach(async () => {
  service.control.clearFailures();
  await application.quit();
  await desk.remove();
});

/** The listed sessions as a reader sees them; the open one is marked with "*". */
const sessions = () =>
  page.$$eval('ul[aria-label="Sessions"] li > div > button:first-child', (rows) =>
    rows.map((row) => `${row.ariaCurrent ? '*' : ''}${row.querySelector('.font-medium')?.textContent}`).sort(),
  );
/**
 * Both sides are sorted, so the order in the sidebar is not checked, but an extra or missing title
 * is. `expectSessions('*Lisbon', 'Porto')` waits for "*Lisbon", "Main" and "Porto", which also
 * says that no other session is marked as open.
 */
const expectList = (...titles: string[]) => expect.poll(sessions).toEqual(titles.sort());
/** Beside the agent's main thread, which everyone has. */
const expectSessions = (...titles: string[]) => expectList(...titles, 'Main');
/** Only the service tells which one is the main thread. */
const expectKeptSessions = (...titles: string[]) => expectList(...titles, 'Mika');

/**
 * Reads `page` at the time of the call, since every test, and a restart within one, puts a new
 * page there.
 */
const press = (name: string) => pressOn(page, name);

test('sessions begun elsewhere or during a break appear, and a link opens one', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  control.seedThread(userId, { title: 'Porto', messages: 2 });
  await signIn(page, service, email);
  await expectSessions('*Porto');

  const started = randomUUID();
  control.prompt(userId, started, 'Hello from the telephone');
  // Counted and not named: the main thread, "Porto" and the one just begun.
  await expect.poll(sessions).toHaveLength(3);

  await control.goDown();
  // Added while the service is down, so no live message can announce it. The window has to read
  // the list again after it has reconnected, and that may take longer than the usual wait.
  const late = control.seedThread(userId, { title: 'Begun while away', messages: 2 });
  await control.comeBack();
  await expect.poll(sessions, { timeout: 30_000 }).toContain('Begun while away');

  // Starts the application a second time on the same desk, as the system does for a link. That
  // second one must pass the link on to the window that is already open and end with code 0.
  const openLink = async (link: string) =>
    expect(await startApplication(desk, { backendUrl: service.url, args: [link] }).ended).toBe(0);
  await press('Agents');
  await openLink(`kavu://chat/${late}`);
  await expect.poll(sessions).toContain('*Begun while away');
  // Besides an id that nobody has, two names that every plain JavaScript object inherits. Looked
  // up carelessly in such an object, they would seem to be known sessions.
  for (const unknown of [randomUUID(), '__proto__', 'constructor']) {
    await openLink(`kavu://chat/${unknown}`);
    await page.waitForSelector('::-p-text(This project session is not available for this Kavu account.)');
    // The notice is cleared so that the next round waits for its own and not for the one left
    // over.
    await press('Clear all');
  }
  expect(await sessions()).toContain('*Begun while away');

  // This one comes by itself before the service has answered the link; the late answer must not open it again.
  const lisbon = randomUUID();
  const lookUp = `/api/conversations/${lisbon}/summary`;
  const answerLink = control.hold({ path: lookUp, times: 1 });
  await openLink(`kavu://chat/${lisbon}`);
  // Waits until the question has reached the service. Just then is it certain that the session
  // arrives while the link is still unanswered.
  await expect.poll(() => control.requests('GET', lookUp)).toHaveLength(1);
  control.prompt(userId, lisbon, 'Lisbon');
  await expect.poll(sessions).toContain('*Lisbon');
  // The person moves on to another session, so that a second opening of "Lisbon" by the late
  // answer would be seen.
  await page.locator('ul[aria-label="Sessions"] ::-p-text(Porto)').click();
  await expect.poll(sessions).toContain('*Porto');
  answerLink();
  // Asked later, this answer comes after the link's.
  control.fail({ path: lookUp, delayMs: 500 });
  // Asks for the same session once more and waits for the reply, which is delayed by 500 ms. By
  // then the released answer to the link has been dealt with, so the check below does not come too
  // early to notice a jump.
  await page.evaluate((id) => (globalThis as PageScope).desktopBridge.sessionLink.resolve(id), lisbon);
  expect(await sessions()).toContain('*Porto');
});

test('on a new computer a conversation that is slow to read hides none of the others', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const slow = control.seedThread(userId, { title: 'Porto', messages: 2 });
  control.seedThread(userId, { title: 'Lisbon', messages: 2 });
  // Holds back the messages of "Porto" while the list itself is answered. "Lisbon" must open and
  // be readable in the meantime, and "Porto" joins the list once it is let go.
  const letGo = control.hold({ path: `/api/conversations/${slow}/events_page` });
  await signIn(page, service, email);
  await expect.poll(sessions).toContain('*Lisbon');
  await page.waitForSelector('::-p-text(Answer 2)');
  expect(await sessions()).not.toContain('Porto');
  letGo();
  await expectSessions('*Lisbon', 'Porto');
});

test('another user sees nothing of the first, who finds the cached list before the service answers', async () => {
  const { control } = service;
  const ana = control.createAccount({ name: 'Ana' });
  const ben = control.createAccount({ name: 'Ben' });
  control.seedThread(ana.userId, { title: "Ana's letter", messages: 2 });
  control.seedThread(ben.userId, { title: "Ben's garden", messages: 2 });

  await signIn(page, service, ana.email);
  await expectSessions("*Ana's letter");
  await press('Settings');
  await press('Sign out');
  // The navigation has to be gone before the next person signs in, or the following steps could
  // still act on the page of the one before.
  await page.waitForSelector('nav[aria-label="Main"]', { hidden: true });

  await signIn(page, service, ben.email);
  await expectSessions("*Ben's garden");
  // The whole text of the page is searched, not just the list, so a name left in a heading or a
  // menu would be found as well.
  expect(await page.evaluate(() => document.body.textContent)).not.toContain('Ana');
  await press('Settings');
  await press('Sign out');
  await page.waitForSelector('nav[aria-label="Main"]', { hidden: true });

  // A minute is longer than the test waits, and repeated requests are delayed too. What the list
  // shows after the sign-in can therefore only be what was kept from the first time.
  for (const path of ['/api/conversations', '/api/user/profile']) {
    control.fail({ path, delayMs: 60_000, times: Number.POSITIVE_INFINITY });
  }
  await signIn(page, service, ana.email);
  await expectKeptSessions("*Ana's letter");
});

test('whose sign-in has ended finds everything up to date after the next one', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const porto = control.seedThread(userId, { title: 'Porto', messages: 2 });
  await signIn(page, service, email);
  await page.waitForSelector('::-p-text(Answer 2)');

  control.revokeTokens(userId);
  // Revoking the tokens tells the window nothing. This request is the first to be refused, and
  // through it the application learns that the sign-in has ended.
  await page.evaluate(() =>
    (globalThis as PageScope).desktopBridge.api.fetch({ path: '/api/user/profile', method: 'GET', headers: {} }),
  );
  await page.waitForSelector('::-p-text(Your sign-in has ended.)');
  // Written while nobody is signed in here. The conversation was already shown before, so after
  // the next sign-in the kept copy is out of date and must be brought up to the present.
  control.prompt(userId, porto, 'Written on the telephone');
  await control.settled(porto);
  await signIn(page, service, email);
  await page.waitForSelector('main ::-p-text(Written on the telephone)');
});

// The second start signs nobody in and relies on the sign-in kept by the first, so this runs only
// where the variable says that it can be kept.
test.runIf(process.env.KAVU_TEST_KEYRING)(
  'a start without the service shows what is kept, and the rest as soon as the service is back',
  async () => {
    const { control } = service;
    const { email, userId } = control.createAccount();
    control.seedThread(userId, { title: 'Porto', messages: 2 });
    await signIn(page, service, email);
    await page.waitForSelector('::-p-text(Answer 2)');
    await expectSessions('*Porto');
    // The application quits while everything is shown and the service still answers, so the next
    // start meets the outage from its very beginning.
    await application.quit();
    await control.goDown();

    // Put into the shared variables, so that the helpers read the new page and the clean-up quits
    // this application.
    application = startApplication(desk, { backendUrl: service.url });
    page = await application.page();
    await expectKeptSessions('*Porto');
    await page.waitForSelector("main ::-p-text(We couldn't connect to Kavu.)");
    expect(await page.$('ul[aria-label="Sessions"] img')).toBeNull();
    await control.comeBack();
    await page.waitForSelector('::-p-text(Answer 2)');
    await page.waitForSelector('ul[aria-label="Sessions"] img');
  },
);

test('the sidebar folds, widens, filters and deletes, by pointer and by keyboard', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  for (const title of ['Porto', 'Invoices', 'Garden']) control.seedThread(userId, { title, messages: 2 });
  await signIn(page, service, email);
  await expect.poll(sessions).toHaveLength(4);

  const handle = (await page.waitForSelector('::-p-aria([name="Sidebar width"])'))!;
  const width = () => handle.evaluate((element) => element.ariaValueNow);
  const { x, y } = await handle.clickablePoint();
  await page.mouse.move(x, y);
  await page.mouse.down();
  // A pull of 100 to the right ends at 300, whereas one of 900 stops at the upper limit of 400.
  await page.mouse.move(x + 100, y);
  await expect.poll(width).toBe('300');
  await page.mouse.move(x + 900, y);
  await expect.poll(width).toBe('400');
  await page.mouse.up();
  // The button is up, so this move must change nothing. The arrow key then takes one step of 16
  // from 400 to 384; a drag that was still going on would have given another number.
  await page.mouse.move(x, y);
  await handle.press('ArrowLeft');
  await expect.poll(width).toBe('384');

  // The hint of the button above it covers this one, and takes no click from it.
  await page.focus('::-p-aria([name="Collapse sidebar"])');
  await page.waitForSelector('[role="tooltip"]');
  await press('Messages');
  await page.waitForSelector('nav [aria-label="Messages"][aria-current]');
  // A double click has to count as one press. The first click shows the list, and a second one
  // taken by itself would fold it away again, as the single press on "Projects" does below.
  await page.click('nav [aria-label="Projects"]', { count: 2 });
  await page.waitForSelector('ul[aria-label="Sessions"]');

  await press('Projects');
  await page.waitForSelector('ul[aria-label="Sessions"]', { hidden: true });
  await page.click('nav [aria-label="Projects"]', { count: 2 });
  await page.locator('::-p-aria([name="Search threads"])').fill('gard');
  await expect.poll(sessions).toHaveLength(1);
  await page.focus('ul[aria-label="Sessions"] button');
  await page.keyboard.press('Space');
  await expect.poll(sessions).toEqual(['*Garden']);

  await page.focus('::-p-aria([name="More actions for Garden"])');
  // The key goes down and is not let go. A second `down` without an `up` between them is sent as a
  // repeat, like a key that is held.
  await page.keyboard.down('Enter');
  await page.waitForSelector('::-p-aria([name="Delete Garden"][role="menuitem"])');
  // Held down a little longer, the key that has opened the menu chooses nothing in it.
  await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  expect(await page.$('[role="menu"][data-state="open"]')).not.toBeNull();
  // A new press, after the key was released, does choose. The search for "gard" is still in place,
  // so deleting "Garden" leaves it without a match.
  await page.keyboard.press('Enter');
  await page.waitForSelector('::-p-text(No matching threads)');

  // The keyboard stays in the list when the row that it was at has gone.
  await press('Clear search');
  // Another session is opened first, so that the row deleted next is not the open one. The main
  // thread and "Porto" are the two that remain.
  await page.locator('ul[aria-label="Sessions"] ::-p-text(Porto)').click();
  await expect.poll(sessions).toContain('*Porto');
  await page.focus('::-p-aria([name="More actions for Invoices"])');
  await page.keyboard.press('Enter');
  await page.waitForSelector('::-p-aria([name="Delete Invoices"][role="menuitem"])');
  await page.keyboard.press('Enter');
  await expect.poll(sessions).toHaveLength(2);
  expect(await page.$('ul[aria-label="Sessions"] :focus')).not.toBeNull();
});

test('no tab has an accessibility fault, in light and in dark', async () => {
  const { email, userId } = service.control.createAccount();
  service.control.seedThread(userId, { title: 'Porto', messages: 2 });
  await signIn(page, service, email);
  await expectSessions('*Porto');
  // "Projects" is where the window starts, and pressing it there would fold the sidebar. It
  // therefore comes last, when another tab is open.
  for (const tab of ['Messages', 'Marketplace', 'Contacts', 'Agents', 'Projects & Devices', 'Settings', 'Projects']) {
    await press(tab);
    // The mark in the navigation and the heading are both awaited, so that the check looks at this
    // tab and not at the one before.
    await page.waitForSelector(`nav [aria-label="${tab}"][aria-current]`);
    await page.waitForSelector('main h1');
    // Takes the pointer away from the button, so that its hint or hover colours don't enter into
    // the result.
    await page.mouse.move(0, 0);
    expect(await accessibilityFaults(page), tab).toEqual([]);
  }
});
