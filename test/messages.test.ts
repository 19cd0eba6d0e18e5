/** Two people and their agents write to each other, each in a window of their own. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { createDesk, type Desk, press, signIn, startApplication } from './application';

let service: LocalService;
const desks: Desk[] = [];
const pages: Page[] = [];
const accounts: AccountTokens[] = [];
let ada: Page;
let sam: Page;

const request = async ({ accessToken }: AccountTokens, path: string, body?: object) => {
  const headers = { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' };
  const answer = await fetch(service.url + path, {
    headers,
    ...(body ? { method: 'POST', body: JSON.stringify(body) } : {}),
  });
  return answer.json();
};
const usernameOf = async (account: AccountTokens): Promise<string> =>
  (await request(account, '/api/user/profile')).username;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  await Promise.all(
    ['Ada Byron', 'Sam Reed'].map(async (name, index) => {
      accounts[index] = service.control.createAccount({ name });
      desks[index] = createDesk();
      const page = await startApplication(desks[index], { backendUrl: service.url }).page();
      await signIn(page, service, accounts[index].email);
      await page.waitForSelector('nav[aria-label="Main"]');
      await press(page, 'Messages');
      pages[index] = page;
    }),
  );
  [ada, sam] = pages as [Page, Page];
  service.control.connect(accounts[0]!.userId, accounts[1]!.userId);
});
afterAll(async () => {
  await Promise.all(desks.map((desk) => desk.remove()));
  await service?.close();
});

const open = (page: Page, text: string) =>
  page.locator(`ul[aria-label="Conversations"] button::-p-text(${text})`).click();
/** Who has said what, without the time. */
const messages = (page: Page) =>
  page.$$eval('[data-bubble]', (found) =>
    found.map((bubble) => {
      const text = bubble.textContent!;
      return text.slice(0, text.lastIndexOf(bubble.querySelector('time')!.textContent!)).trim();
    }),
  );
const list = (page: Page) => page.$eval('aside[aria-label="Sidebar"]', ({ textContent }) => textContent);
const draft = (page: Page) => page.$eval('textarea[aria-label="Reply message"]', ({ value }) => value);
const write = async (page: Page, text: string) => {
  await page.locator('textarea[aria-label="Reply message"]').click();
  await page.keyboard.type(text);
};

test('a first message waits for its word, and then both sides read the same', async () => {
  const to = `@${await usernameOf(accounts[0]!)}/main`;
  await request(accounts[1]!, '/api/a2a/conversations/initiate', { to, message: 'Is there <b>cake</b>? #text' });
  await open(ada, 'cake');
  await ada.waitForSelector('section[aria-label^="Request from"]');
  expect(await accessibilityFaults(ada)).toEqual([]);
  await press(ada, 'Accept');
  await expect.poll(() => messages(ada)).toHaveLength(2);
  await open(sam, 'plain answer');
  await write(ada, 'One word from me');
  await ada.keyboard.press('Enter');
  await write(ada, 'and another');
  await ada.keyboard.press('Enter');
  expect(await draft(ada)).toBe('');
  const whole = [
    'You: Is there <b>cake</b>? #text',
    'Mika: Here is a plain answer in a few words, written piece by piece so that you can read along.',
    'Ada Byron: One word from me',
    'Ada Byron: and another',
  ];
  await expect.poll(() => messages(sam)).toEqual(whole);
  expect((await messages(ada)).slice(2)).toEqual(['You: One word from me', 'You: and another']);
  expect(await accessibilityFaults(ada)).toEqual([]);
});

test('what is written stays with its conversation, also when it cannot be sent', async () => {
  service.control.writeTo(accounts[0]!.userId, `@${await usernameOf(accounts[1]!)}`, 'On Friday?');
  await open(ada, 'On Friday');
  const restore = service.control.fail({
    method: 'POST',
    path: /\/reply$/,
    status: 503,
    times: Number.POSITIVE_INFINITY,
  });
  await write(ada, 'At eight');
  await ada.keyboard.press('Enter');
  await ada.waitForSelector('main [role="alert"]');
  expect([await draft(ada), await messages(ada)]).toEqual(['At eight', ['You: On Friday?']]);
  await open(ada, 'and another');
  await expect.poll(() => draft(ada)).toBe('');
  await open(ada, 'On Friday');
  await expect.poll(() => draft(ada)).toBe('At eight');
  restore();
  await press(ada, 'Send reply');
  await expect.poll(() => messages(ada)).toEqual(['You: On Friday?', 'You: At eight']);
  await expect.poll(() => list(sam)).toContain('At eight');
});

test('whoever reads older messages stays there when a new one comes', async () => {
  const { userId } = accounts[0]!;
  const [id] = service.control.seedMessages(userId, 1, 200);
  await open(ada, 'Guest 1');
  await ada.waitForSelector('[data-bubble]::-p-text(Message 200)');
  const history = (await ada.waitForSelector('section[aria-label="Message history"]'))!;
  await history.focus();
  for (const oldest of [101, 51, 1]) {
    await ada.keyboard.press('Home');
    await ada.waitForFunction(
      (number) => document.querySelector('[data-bubble]')?.textContent?.includes(`Message ${number}`),
      {},
      oldest,
    );
  }
  await ada.keyboard.press('Home');
  const place = () => history.evaluate(({ scrollTop }) => Math.round(scrollTop));
  await expect.poll(place).toBe(0);
  await request(accounts[0]!, `/api/a2a/conversations/${id}/reply`, { content: 'From elsewhere', attachments: [] });
  await expect.poll(async () => (await messages(ada)).at(-1)).toBe('You: From elsewhere');
  await ada.waitForSelector('::-p-aria([name="New messages"][role="button"])', { timeout: 5000 });
  expect(await place()).toBe(0);
  await press(ada, 'New messages');
  await ada.waitForFunction(() => {
    const { scrollHeight, scrollTop, clientHeight } = document.querySelector('[aria-label="Message history"]')!;
    return scrollHeight - scrollTop - clientHeight < 2;
  });
});

test('a new chat says whom it is with, and without the service the list stays', async () => {
  const to = `@${await usernameOf(accounts[1]!)}/main`;
  service.control.writeTo(accounts[0]!.userId, to, 'Nobody has read this here');
  await expect.poll(() => list(ada)).toContain('Sam Reed · Mika');
  await press(ada, 'Start new A2A chat');
  await ada.locator('::-p-aria([name="To"][role="combobox"])').click();
  await ada.keyboard.type('sam');
  await ada.keyboard.press('Enter');
  await ada.waitForSelector('::-p-aria([name="To"][role="combobox"])::-p-text(Sam Reed · Mika)');
  expect(await accessibilityFaults(ada)).toEqual([]);

  await service.close();
  await open(ada, 'and another');
  await expect.poll(() => messages(ada)).toHaveLength(4);
  await open(ada, 'Sam Reed · Mika');
  await ada.waitForSelector('main ::-p-text(The messages could not be loaded)');
  expect(await list(ada)).toContain('Guest 1');
});
