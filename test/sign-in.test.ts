/** Every way in, as a person takes it in the window. */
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
  type StartOptions,
  startApplication,
} from './application';
import { startPerson } from './person';

let service: LocalService;
let desk: Desk;
let application: Application;
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true });
});
afterAll(() => service.close());
// A new desk for each test means that no saved sign-in or setting passes from one to the next.
beforeEach(() => {
  desk = createDesk();
});
// The service outlives each test, so lasting faults are lifted first; the application is then
// ended before its folders are removed.
afterEach(async () => {
  service.control.clearFailures();
  await application.quit();
  await desk.remove();
});

/**
 * Called again on the same desk, this shows what a restart remembers. The earlier application must
 * have quit first, as only the latest one is kept here and ended after the test.
 */
async function start(options: Partial<StartOptions> = {}): Promise<void> {
  application = startApplication(desk, { backendUrl: service.url, ...options });
  page = await application.page();
}

const press = (name: string) => pressOn(page, name);
const see = (text: string) => page.waitForSelector(`::-p-text(${text})`);
const mainLayout = () => page.waitForSelector('nav[aria-label="Main"]');

/** Answers with what was typed over whatever the field held. */
async function answer(field: string, text: string): Promise<void> {
  const selector = `::-p-aria([name="${field}"])`;
  // Filling replaces the old content, and the click makes sure that Enter goes to this field and
  // submits its form.
  await page.locator(selector).fill(text);
  await page.locator(selector).click();
  await page.keyboard.press('Enter');
}

/**
 * Every step that is awaited by its heading is also checked for accessibility, with the title in
 * the message to tell which step failed.
 */
async function heading(title: string): Promise<void> {
  await page.waitForSelector(`::-p-aria([name="${title}"][role="heading"])`);
  expect(await accessibilityFaults(page), title).toEqual([]);
}

test('a new user signs up with a code, confirms the profile and comes back signed in', async () => {
  await start();
  await heading('Welcome to Kavu');
  // The second half of a double click presses nothing of the next step.
  await page.click('::-p-aria([name="Agree and continue"])', { count: 2 });
  await heading('Log in or sign up');
  // Had the second click pressed the next button, the empty address would have been refused with
  // an alert.
  expect(await page.$('[role="alert"]')).toBeNull();
  await answer('Email address', 'ada@kavu.example');
  await heading('Check your inbox');
  await answer('6-digit verification code', '000000');
  await see('That code is not right or no longer valid.');
  // The field has the focus again, with the refused digits selected.
  await page.keyboard.type(service.control.lastCode('ada@kavu.example')!);
  await page.keyboard.press('Enter');

  await heading('Confirm your profile');
  // The display name is still empty, and that is reported first. Only when it is given does the
  // username, one letter long, get its own complaint.
  await answer('Username', 'A');
  await see('Enter a display name.');
  await answer('Display name', 'Ada');
  await see('Usernames are 3-64 characters');
  await page.locator('::-p-aria([name="Username"])').fill('da_l');
  // Capitals typed at the front are made small without moving the caret: MS_A before da_l gives
  // ms_ada_l. If the caret jumped to the end after the first letter, the result would be mda_ls_a.
  await page.keyboard.press('Home');
  await page.keyboard.type('MS_A');
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('ms_ada_l');
  await page.keyboard.press('Enter');
  await mainLayout();

  // The restart expects a saved session, which is tried only where the variable for the keyring is
  // set. Elsewhere the test ends here.
  if (!process.env.KAVU_TEST_KEYRING) return;
  await application.quit();
  await start();
  await mainLayout();
});

test.runIf(process.env.KAVU_TEST_KEYRING)(
  'a start that cannot renew its session waits and goes on by itself',
  async () => {
    // With a life of one second the access token does not last, so the next start depends on
    // /auth/refresh, which is made to fail.
    const { accessToken, refreshToken } = service.control.createAccount({ tokenLifeSeconds: 1 });
    service.control.fail({ path: '/auth/refresh', status: 503, times: Number.POSITIVE_INFINITY });
    await start();
    await page.evaluate(
      (...tokens) => (globalThis as PageScope).desktopBridge.auth.setSession(...tokens),
      accessToken,
      refreshToken,
    );
    await application.quit();
    await start();
    await heading('Waiting for a connection');
    await see('Your saved sign-in has not been removed.');
    // The fault is lifted before the page hears that it is online; in the other order the new
    // attempt could be refused again.
    service.control.clearFailures();
    await page.evaluate(() => dispatchEvent(new Event('online')));
    await mainLayout();
  },
);

test('a password counts once its address is proven, and a forgotten one is replaced', async () => {
  const { email } = service.control.createAccount();
  // The code is looked up at the moment of typing, because signing up and resetting each send one
  // of their own.
  const typeCode = () => answer('6-digit verification code', service.control.lastCode(email)!);
  const typePassword = async (password: string) => {
    await page.locator('::-p-aria([name="Email address"])').fill(email);
    await press('Continue with password');
    await heading('Continue with password');
    await answer('Password', password);
  };
  await start();
  await press('Agree and continue');
  await typePassword('first password');
  // The right password alone does not open the account yet: the code sent to its address has to be
  // typed first.
  await heading('Check your inbox');
  await typeCode();
  await mainLayout();
  await press('Settings');
  await press('Sign out');

  await typePassword('wrong password');
  await page.waitForSelector('[role="alert"]');
  await press('Forgot password?');
  await heading('Reset password');
  await press('Send code');
  await heading('Check your inbox');
  await typeCode();
  await heading('Set a new password');
  await page.locator('::-p-aria([name="New password"])').fill('second password');
  // The Enter at the end of this answer submits both fields.
  await answer('Confirm password', 'second password');
  await mainLayout();
  // The output is read after all three passwords were typed, including the refused one, and none
  // of them may appear in it.
  expect(application.output()).not.toMatch(/(first|wrong|second) password/);
});

test('an account elsewhere signs in through the browser', async () => {
  const person = await startPerson();
  await start({ environment: person.environment });
  await press('Agree and continue');
  await press('Continue with Google');
  // The address meant for the browser is noted in person.asked and not opened, so the test can go
  // on in the browser's place.
  await expect.poll(() => person.asked).toHaveLength(1);
  person.close();

  // The parameters the application put into its address are kept and sent back with the sign-in,
  // so that the answer belongs to this very attempt. Sent as URLSearchParams, they arrive like an
  // ordinary form.
  const fields = new URL(person.asked[0]!.url!).searchParams;
  fields.set('email', 'cleo@kavu.example');
  fields.set('password', 'any password');
  await fetch(`${service.url}/auth/login`, { method: 'POST', body: fields });
  await heading('Confirm your profile');
});
