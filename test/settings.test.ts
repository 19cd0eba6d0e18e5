/** The pages of the settings, used as a person would: also refused, and while the service is away. */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ElementHandle, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { LocalService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { type Desk, openWindow, press, signIn } from './application';
import { type Person, startPerson } from './person';

/**
 * Passed as times, this keeps a fault going however often the page asks. It ends when the function
 * returned by fail is called, or with clearFailures before the next test.
 */
const ALWAYS = Number.POSITIVE_INFINITY;
/**
 * The same object is handed over before the desk's folder is known, so a test sets its path later.
 * Replacing the object instead of changing it would leave the first one in use.
 */
const saveAnswer = { path: '' };

let person: Person;
let service: LocalService;
let desk: Desk;
let page: Page;
let close: () => Promise<void>;
let ada: AccountTokens;

// One window and one account serve all the tests here, so their order matters: the first test
// leaves the username ada-l, which the QR test expects in its picture's name, and the last one
// signs the account out.
beforeAll(async () => {
  person = await startPerson({ 'save-path': saveAnswer });
  ({ service, desk, page, close } = await openWindow(person.environment));
  const { control } = service;
  ada = control.createAccount({ name: 'Ada' });
  // The title begins with an equals sign because a spreadsheet would take such a cell for a
  // formula. The export test looks for it again.
  control.seedThread(ada.userId, { title: '=Porto in spring', messages: 2 });
  // At 50 rows to a page, 10,000 calls make exactly 200 pages, which is why the usage test goes to
  // page 200.
  control.seedUsage(ada.userId, 10_000);
  await signIn(page, service, ada.email);
  await press(page, 'Settings');
});
afterAll(async () => {
  await close();
  person.close();
});
// A test that stops halfway may leave a lasting fault behind, and the next one would then fail for
// a reason that is not its own.
beforeEach(() => service.control.clearFailures());

const open = (section: string) => page.locator(`nav[aria-label="Settings sections"] ::-p-text(${section})`).click();
const see = (text: string) => page.waitForSelector(`::-p-text(${text})`);
const field = (label: string) => page.locator(`::-p-aria([name="${label}"][role="textbox"])`);
/**
 * Unlike the locators, this does not wait for the field: it fails if the field is absent and
 * otherwise reads what it holds now. Where the value may still change, the call belongs in a poll.
 */
const textIn = (label: string) =>
  page.$eval(`::-p-aria([name="${label}"][role="textbox"])`, (input) => (input as HTMLInputElement).value);
const flip = (label: string) => page.locator(`::-p-aria([name="${label}"][role="switch"])`).click();
const isOn = (label: string) =>
  page.$eval(`::-p-aria([name="${label}"][role="switch"])`, (input) => (input as HTMLInputElement).checked);
/**
 * The texts of all alerts are joined, so an empty string means that no alert is shown, and toBe
 * with one sentence means that it is the only one.
 */
const problems = () => page.$$eval('[role="alert"]', (found) => found.map(({ textContent }) => textContent).join('\n'));

test('a name saves itself when its field is left; one that is refused stays, with the reason', async () => {
  // This account takes the username grace, which the test then tries to use for Ada.
  service.control.createAccount({ email: 'grace@example.com' });
  await field('Display name').fill('Ada Lovelace');
  await page.keyboard.press('Enter');
  await see('Saved');
  await field('Username').fill('Grace');
  await page.keyboard.press('Tab');
  await expect.poll(problems).toContain('That username is taken.');
  // It is still there, with the reason, for somebody who has looked elsewhere meanwhile.
  await open('Help');
  await open('Account');
  await expect.poll(problems).toContain('That username is taken.');
  // Typed as Grace, it reads back in small letters, and the refusal has not put the former
  // username in its place.
  expect(await textIn('Username')).toBe('grace');
  // A single letter is below the minimum of three, so the reason changes from a taken name to a
  // wrong length.
  await field('Username').fill('x');
  await page.keyboard.press('Tab');
  await expect.poll(problems).toContain('3-64 chars');
  // This name is accepted and stays: the next test finds it in the QR code's description and in
  // the file name.
  await field('Username').fill('ada-l');
  await page.keyboard.press('Tab');
  await expect.poll(problems).toBe('');
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('the profile is shared as a QR code, which can be kept as a picture', async () => {
  const answer = service.control.fail({ path: '/api/user/profile/share-link', status: 503, times: ALWAYS });
  await press(page, 'Show my QR code');
  await see("We couldn't prepare your profile link");
  answer();
  await press(page, 'Retry');
  await page.waitForSelector('img[alt="QR code for @ada-l"]');
  expect(await accessibilityFaults(page, '[role="dialog"]')).toEqual([]);

  // The folder has to exist before the first poll, as reading a missing one throws. Lying inside
  // the desk's folder, it also keeps the download apart from the user's own.
  const downloads = join(desk.folder, 'downloads');
  mkdirSync(downloads);
  // Download behaviour belongs to the browser and not to a page, so the command needs a session on
  // the browser's target.
  const session = await page.browser().target().createCDPSession();
  await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads });
  await press(page, 'Save image');
  // Comparing the whole list also waits out a temporary name that a download may have while it is
  // being written.
  await expect.poll(() => readdirSync(downloads)).toEqual(['kavu-ada-l-qr.png']);
  // A PNG file begins with its signature and its width.
  expect(readFileSync(join(downloads, 'kavu-ada-l-qr.png')).readUInt32BE(16)).toBe(1024);
  await press(page, 'Copy link');
  await see('Copied');
  await press(page, 'Close profile sharing');

  // Any picture will do for a photo.
  const photo = await page.$('input[type="file"]');
  await (photo as ElementHandle<HTMLInputElement>).uploadFile(join(downloads, 'kavu-ada-l-qr.png'));
  await page.waitForSelector('main img[src^="blob:"]');
  const text = join(desk.folder, 'text.png');
  // The name ends in .png but the content is plain text, so a check of the name alone would let it
  // through.
  writeFileSync(text, 'no picture');
  await (photo as ElementHandle<HTMLInputElement>).uploadFile(text);
  await expect.poll(problems).toContain('This file is not a picture.');
  // The refused file has not taken the place of the picture chosen before: exactly one preview is
  // left.
  expect(await page.$$('main img[src^="blob:"]')).toHaveLength(1);
});

test('e-mails are chosen one by one; a refused choice goes back and says so at its place', async () => {
  // Only reading the profile fails here. The later fault is set on PATCH, so loading and saving
  // are refused separately.
  const answer = service.control.fail({ method: 'GET', path: '/api/user/profile', status: 503, times: ALWAYS });
  await open('Notifications');
  await see('Your profile could not be loaded');
  answer();
  await press(page, 'Try again');
  await press(page, 'Customize Payments');
  await flip('Payments');
  await see('Paused. Your choices are saved.');
  // The first change must be through before the next fault is set, or that fault could hit
  // Payments instead of Connections.
  await see('Saved');
  service.control.fail({ method: 'PATCH', path: '/api/user/profile', status: 409, body: { detail: 'Not today.' } });
  await flip('Connections');
  await expect.poll(problems).toBe('Not today.');
  // Connections was on, was switched off and came back on after the refusal. Payments keeps the
  // off that was accepted earlier, so only the refused choice is undone.
  expect(await Promise.all([isOn('Connections'), isOn('Payments')])).toEqual([true, false]);
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('10,000 calls are read page by page, and a page is saved as a table that runs nothing', async () => {
  const answer = service.control.fail({ path: '/api/usage/overview', status: 503, times: ALWAYS });
  await open('Usage');
  await see('Could not load usage');
  answer();
  await press(page, 'Try again');
  await see('Porto in spring');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.locator('::-p-aria([name="API calls"][role="tab"])').click();
  await press(page, 'Period: 7 days');
  // Seven days need not cover everything that was seeded; page 200 exists only when all 10,000
  // calls are counted.
  await page.locator('[role="menuitemcheckbox"]::-p-text(All)').click();
  await press(page, 'Page 200');
  // Rows of the former page could still be there while the new one loads. A fiftieth row in a
  // table that is no longer busy shows that the last page is full.
  await page.waitForSelector('[aria-busy="false"] tbody tr:nth-child(50)');
  expect(await accessibilityFaults(page)).toEqual([]);

  // The path must be set before Export is pressed, because the save dialog is answered with it.
  saveAnswer.path = join(desk.folder, 'calls.csv');
  await press(page, 'Export');
  await expect.poll(() => existsSync(saveAnswer.path)).toBe(true);
  expect(person.asked.at(-1)?.defaultPath).toMatch(/^kavu-api-calls-page-200-.*\.csv$/);
  const lines = readFileSync(saveAnswer.path, 'utf8').trim().split('\n');
  // One line of headings and the 50 calls of this page make 51, so the export holds the page and
  // not all 10,000 calls.
  expect(lines).toHaveLength(51);
  // The apostrophe before the equals sign makes a spreadsheet read the title as text and not as a
  // formula.
  expect(lines[1]).toMatch(/"'=Porto in spring"$/);
});

// Any non-empty value of the variable lets this test run; without one it is skipped.
test.runIf(process.env.KAVU_TEST_KEYRING)('a key that is refused can be sent again, and is one key', async () => {
  const credentials = '/api/user/credentials';
  await open('API and Pricing');
  await see('Kavu / Thinker');
  await press(page, 'Add Credential');
  await field('API Key').fill('secret');
  // Escape must leave the dialog open here, since the next step fills another of its fields.
  await page.keyboard.press('Escape');
  // This address is on the same computer, at a port where no provider is expected to listen, so
  // the connection fails without leaving the machine.
  await field('Base URL').fill('http://127.0.0.1:9/v1');
  await press(page, 'Test Connection');
  await see("The provider can't be reached");
  expect(await accessibilityFaults(page, '[role="dialog"]')).toEqual([]);
  service.control.fail({ method: 'POST', path: credentials, status: 422, body: { detail: 'That key is not valid.' } });
  await press(page, 'Save');
  await expect.poll(problems).toBe('That key is not valid.');
  // What was typed survives the refusal, so the second Save sends the same form without filling it
  // in again.
  expect(await textIn('Base URL')).toBe('http://127.0.0.1:9/v1');
  await press(page, 'Save');
  await see('active');
  const sent = service.control.requests('POST', /credentials$/).map(({ body }) => body as { provider_id: string });
  // Both attempts must carry the same provider_id. An id made anew for each attempt would give a
  // set of two, and might leave two keys for one.
  expect(new Set(sent.map(({ provider_id }) => provider_id)).size).toBe(1);
  expect(await accessibilityFaults(page)).toEqual([]);
  await press(page, 'Remove OpenAI');
  await press(page, 'Remove? OpenAI');
  await see('No custom credentials yet.');
});

test('what has access is changed and taken away; this device signs out, and the next user sees nothing of it', async () => {
  const { control } = service;
  control.connectDevice(ada.userId, 'Assistant');
  await open('Devices');
  await press(page, 'Permissions of Assistant');
  await flip('Wallet setup');
  await see('Saved');
  expect(await accessibilityFaults(page, '[role="dialog"]')).toEqual([]);
  await press(page, 'Close');

  control.fail({ method: 'DELETE', path: '/api/user/devices', status: 503 });
  // The search is limited to the dialog, so that a button with a like name on the page behind it
  // is not pressed.
  const confirm = (name: string) => page.locator(`[role="dialog"] ::-p-aria([name="${name}"][role="button"])`).click();
  await press(page, 'Disconnect Assistant');
  await confirm('Disconnect');
  await expect.poll(problems).toContain('The service has a problem.');
  // The refused attempt leaves the dialog open, and the same button tries again now that the
  // single fault is used up.
  await confirm('Disconnect');
  await page.waitForSelector('::-p-text(Assistant)', { hidden: true });
  expect(await accessibilityFaults(page)).toEqual([]);

  await press(page, 'Sign out Kavu');
  await confirm('Sign out');
  await page.waitForSelector('nav[aria-label="Main"]', { hidden: true });
  const grace = control.createAccount({ name: 'Grace' });
  // With the list of devices failing, the page has nothing new to show. Anything kept from Ada
  // would appear here in place of the error.
  control.fail({ path: '/api/user/devices', status: 503, times: ALWAYS });
  await signIn(page, service, grace.email);
  await press(page, 'Settings');
  await see('Could not load devices');
  await open('Usage');
  await see('No thread usage recorded yet.');
  await open('Account');
  // Polled because the field may be there before the new user's profile has arrived.
  await expect.poll(() => textIn('Display name')).toBe('Grace');
});
