/** Conversations with others: a long list and a long conversation open as quickly as short ones. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { createDesk, type Desk, press, signIn, startApplication } from '../test/application';
import { compare, report, timed } from './measure';

/** What the scripts below keep in the page. */
type Observed = typeof globalThis & { busy: number[] };

const ROUNDS = 7;
const desks: Desk[] = [];
let service: LocalService;
let usual: Page;
let longList: Page;
let longConversations: Page;
let owner: string;

const openMessages = (page: Page) => page.locator('nav [aria-label^="Messages"]').click();

/**
 * Opens an application for a new account with that many conversations, each of that many messages,
 * and leaves it showing the list.
 */
async function open(conversations: number, messages: number): Promise<Page> {
  const account = service.control.createAccount({ name: 'Ada' });
  service.control.seedMessages(account.userId, conversations, messages);
  const desk = createDesk();
  desks.push(desk);
  const page = await startApplication(desk, { backendUrl: service.url }).page();
  await signIn(page, service, account.email);
  await page.waitForSelector('nav[aria-label="Main"]');
  await openMessages(page);
  // The set size is the length of the whole list, so this waits until the page knows of all
  // conversations.
  await page.waitForSelector(`li[aria-setsize="${conversations}"]`, { timeout: 60_000 });
  // Each call overwrites it, so it names the account of the page opened last.
  owner = account.userId;
  return page;
}

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  usual = await open(50, 50);
  // One conversation for each round is enough, as openOf takes the next row every time.
  longConversations = await open(ROUNDS, 10_000);
  // Has to stay the last of the three: the scrolling test writes to owner and watches longList, so
  // both must belong to the same account.
  longList = await open(5000, 2);
});

afterAll(async () => {
  await Promise.all(desks.map((desk) => desk.remove()));
  await service.close();
});

test('opening a conversation with others', async () => {
  // Each call has its own counter and so walks down its page's list, one row a round. It is raised
  // before use because nth-child counts from 1. No conversation is opened twice, so none is shown
  // from an earlier visit.
  const openOf = (page: Page, messages: number) => {
    let round = 0;
    return async () => {
      round += 1;
      const row = await page.waitForSelector(`ul[aria-label="Conversations"] li:nth-child(${round}) button`);
      return timed(async () => {
        await row!.click();
        // Looks once a frame whether the last bubble holds the newest message, which is the one
        // numbered with the count of messages.
        await page.waitForFunction(
          (last) => [...document.querySelectorAll('[data-bubble]')].at(-1)?.textContent?.includes(last),
          { polling: 'raf' },
          `Message ${messages}`,
        );
      });
    };
  };
  const name = 'opening 10,000 messages with others, against 50';
  await compare(name, 1.5, ROUNDS, openOf(longConversations, 10_000), openOf(usual, 50));
});

test('the list of conversations with others', async () => {
  const openList = (page: Page) => async () => {
    // Leaves the list before the clock starts, so that each round opens it again.
    await press(page, 'Agents');
    await page.waitForSelector('section[aria-label="Agents"]');
    return timed(async () => {
      await openMessages(page);
      await page.waitForSelector('ul[aria-label="Conversations"] li');
    });
  };
  await compare('opening 5,000 conversations, against 50', 2, ROUNDS, openList(longList), openList(usual));
});

test('scrolling the list while messages come in', async () => {
  const { control } = service;
  await longList.evaluate(() => {
    const scope = globalThis as Observed;
    scope.busy = [];
    // The browser reports a task as long from 50 ms on; shorter ones add nothing to busy. The
    // observer stays in the page after this call returns, and the sum is read from there at the
    // end.
    new PerformanceObserver((entries) => {
      for (const { duration } of entries.getEntries()) scope.busy.push(duration);
    }).observe({ type: 'longtask' });
  });
  const list = (await longList.waitForSelector('ul[aria-label="Conversations"]'))!;
  let scrolled = 0;
  for (let round = 0; round < 2 * ROUNDS; round += 1) {
    control.writeTo(owner, '@robin', `Are you there? ${round}`);
    // A round moves the list by up to 90 × 400 = 36,000 pixels, one step a frame, just after a
    // message was sent to its owner. At 60 frames a second the 14 rounds take about 21 s, of which
    // long tasks may fill a fifth, about 4.2 s.
    scrolled += await timed(() =>
      list.evaluate(async (element) => {
        for (let frame = 0; frame < 90; frame += 1) {
          element.parentElement!.scrollTop += 400;
          await new Promise(requestAnimationFrame);
        }
      }),
    );
  }
  const held = await longList.evaluate(() => (globalThis as Observed).busy.reduce((sum, time) => sum + time, 0));
  // The service tells of a change with the whole list, which is 9 MB here.
  report('time without frames while 5,000 scroll, against all of it', held, scrolled, 0.2);
});
