/** What someone has written is theirs until they send or save it, whatever becomes of the window. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import {
  type Application,
  createDesk,
  type Desk,
  type PageScope,
  press,
  signIn,
  startApplication,
} from './application';
import { conversationPage, shows } from './conversation-page';

let service: LocalService;
let desk: Desk;
let application: Application;
let page: Page;
let talk: ReturnType<typeof conversationPage>;
let ann: AccountTokens;

const open = async () => {
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
  talk = conversationPage(page);
};
const choose = (title: string) => page.locator(`ul[aria-label="Sessions"] ::-p-text(${title})`).click();
const type = async (text: string) => {
  await page.locator('section[aria-label="Conversation"] textarea').click();
  await page.keyboard.type(text);
};

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  ann = service.control.createAccount();
  for (const title of ['Garden', 'Invoices']) service.control.seedThread(ann.userId, { title, messages: 2 });
  desk = createDesk();
  await open();
  await signIn(page, service, ann.email);
});
afterAll(async () => {
  await application?.quit();
  await desk?.remove();
  await service?.close();
});

test('prompts and their files are there again after a reload, a crash and another user', async () => {
  await choose('Garden');
  await type('Water the');
  const picker = (await page.waitForSelector('fieldset input[type="file"]'))!;
  await picker.evaluate((field) => {
    const files = new DataTransfer();
    files.items.add(new File(['roses'], 'beds.txt'));
    (field as HTMLInputElement).files = files.files;
    field.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await page.waitForSelector('ul[aria-label="Attachments"] li:not(:has(.animate-spin))');
  await choose('Invoices');
  await type('Pay the printer');
  await page.reload();
  await choose('Garden');
  await shows(talk.draft).toBe('Water the');
  await shows(talk.attachments).toContain('beds.txt');
  await type(' roses');
  const kept = () => page.evaluate(() => (globalThis as PageScope).desktopBridge.drafts.read());
  await expect.poll(async () => JSON.stringify(await kept())).toContain('roses');
  await application.kill();
  await open();
  await choose('Garden');
  await shows(talk.draft).toBe('Water the roses');
  await choose('Invoices');
  await shows(talk.draft).toBe('Pay the printer');
  // What has been sent doesn't come back.
  await page.keyboard.press('Enter');
  await shows(talk.transcript).toContain('Pay the printer');
  await press(page, 'New Project');
  await page.keyboard.type('Build a shed');
  await page.reload();
  await shows(talk.draft).toBe('Build a shed');

  await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.clearSession());
  await page.reload();
  await signIn(page, service, service.control.createAccount().email);
  await page.waitForSelector('section[aria-label="Conversation"] textarea');
  expect(await talk.draft()).toBe('');
  await signIn(page, service, ann.email);
  await shows(talk.draft).toBe('Build a shed');
  await choose('Garden');
  await shows(talk.draft).toBe('Water the roses');
  await choose('Pay the printer');
  await shows(talk.draft).toBe('');
});
