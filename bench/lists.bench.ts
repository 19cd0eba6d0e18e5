/** Lists open as quickly with 5,000 entries as with 50. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { createDesk, type Desk, press, signIn, startApplication } from '../test/application';
import { compare, timed } from './measure';

const ROUNDS = 7;
const desks: Desk[] = [];
let service: LocalService;
let few: Page;
let many: Page;

/**
 * Starts an application of its own, on its own desk, for a new account that has count agents,
 * devices and contacts. The service is shared by both pages, and each contact is a further account
 * on it.
 */
async function open(count: number): Promise<Page> {
  const { control } = service;
  const { userId, email } = control.createAccount({ name: 'Ada' });
  control.seedThreads(userId, 3);
  // The last seven days fill a page on both sides.
  control.seedUsage(userId, count + 300);
  control.seedAgents(userId, count);
  for (let index = 0; index < count; index += 1) {
    control.connectDevice(userId, `Assistant ${index}`);
    control.connect(userId, control.createAccount({ name: `Friend ${index}` }).userId);
  }
  const desk = createDesk();
  desks.push(desk);
  const page = await startApplication(desk, { backendUrl: service.url }).page();
  await signIn(page, service, email);
  await page.waitForSelector('nav[aria-label="Main"]');
  return page;
}

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  few = await open(50);
  many = await open(5000);
});

afterAll(async () => {
  await Promise.all(desks.map((desk) => desk.remove()));
  await service.close();
});

/**
 * An entry with only a tab is reached from the main navigation. With page, the tab is opened first
 * and page is a section inside it; view names one more tab within that section.
 */
const LISTS = [
  { name: 'agents', tab: 'Agents', row: 'ul[aria-label="Your agents"] li' },
  { name: 'contacts', tab: 'Contacts', row: 'ul[aria-label="Contacts"] li' },
  // They are asked for anew each time, and come all at once: 1 MB here.
  { name: 'devices', tab: 'Settings', page: 'Devices', row: '[aria-label="Connected devices"] tbody tr', limit: 6 },
  { name: 'model calls', tab: 'Settings', page: 'Usage', view: 'API calls', row: '[aria-label="API calls"] tbody tr' },
];

test.each(LISTS)('opening the list of $name', async ({ name, tab, page: section, view, row, limit = 2 }) => {
  // Returns a function that can be run once a round: it goes back to Projects first, so that the
  // list has to be opened anew each time.
  const openIn = (page: Page) => async () => {
    await press(page, 'Projects');
    await page.waitForSelector('textarea');
    // The way into a section isn't timed. For devices, Settings and Account are pressed before the
    // clock starts and Devices after; for agents, the one timed press is Agents itself.
    if (section) {
      await press(page, tab);
      await press(page, 'Account');
    }
    return timed(async () => {
      await press(page, section ?? tab);
      if (view) await page.locator(`::-p-aria([name="${view}"][role="tab"])`).click();
      // Resolves with the first row that matches, so the time runs to the start of the list and
      // not to its 5,000th entry.
      await page.waitForSelector(row);
    });
  };
  // The first time fetches what the page keeps.
  await openIn(many)();
  await openIn(few)();
  await compare(`opening 5,000 ${name}, against 50`, limit, ROUNDS, openIn(many), openIn(few));
});
