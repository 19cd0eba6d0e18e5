/** What a person waits for in the page, in the real window. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { createDesk, press, signIn, startApplication, startSession } from '../test/application';
import { compare, median, report, timed } from './measure';
import { readPlainly } from './plain-reader';

/** What the scripts below keep in the page. */
type Observed = typeof globalThis & { busy: number[]; strokes: number[] };

const ROUNDS = 7;
/**
 * Gives each seeded conversation a title of its own, such as "Of 50, 3", by which the opening test
 * finds it in the list.
 */
const titleOf = (messages: number, round: number) => `Of ${messages}, ${round}`;

const desk = createDesk();
let service: LocalService;
let account: { userId: string; email: string; accessToken: string };
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  account = service.control.createAccount({ name: 'Ada' });
  // One conversation of each size per round, so that every timed opening meets one that hasn't
  // been opened before.
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const messages of [50, 10_000]) {
      service.control.seedThread(account.userId, { title: titleOf(messages, round), messages });
    }
  }
  page = await startApplication(desk, { backendUrl: service.url }).page();
  await signIn(page, service, account.email);
  await page.waitForSelector('textarea');
  await page.evaluate(() => {
    const scope = globalThis as Observed;
    scope.busy = [];
    scope.strokes = [];
    // A frame cannot be shown while the page is busy with one piece of work.
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) scope.busy.push(duration);
    }).observe({ type: 'longtask' });
    // Measures from the key event to just after the next frame: the animation callback runs before
    // the page is drawn, and the timeout inside it afterwards. Listening in the capture phase gets
    // the key before the handlers of the elements below.
    addEventListener(
      'keydown',
      ({ timeStamp }) =>
        requestAnimationFrame(() => setTimeout(() => scope.strokes.push(performance.now() - timeStamp))),
      true,
    );
  });
});

afterAll(async () => {
  await desk.remove();
  await service.close();
});

/**
 * Waits until the last message in the page ends with the text, checking once a frame. A stream
 * that is still being written doesn't match yet.
 */
const showsLast = (text: string) =>
  page.waitForFunction(
    (end) => [...document.querySelectorAll('[data-message-key]')].at(-1)?.textContent?.trim().endsWith(end),
    { polling: 'raf' },
    text,
  );

test('a turn of 10,000 pieces in the transcript', async () => {
  const longest: number[] = [];
  const shown = async () => {
    await press(page, 'New Project');
    await page.waitForFunction(() => document.activeElement instanceof HTMLTextAreaElement);
    await page.keyboard.type('#stream:10000');
    // Cleared after the prompt is typed, so that long tasks from typing aren't put down to the
    // turn.
    await page.evaluate(() => {
      (globalThis as Observed).busy = [];
    });
    const send = await page.waitForSelector('button[aria-label="Send: Start"]:not(:disabled)');
    const time = await timed(async () => {
      await send!.evaluate((button) => (button as HTMLElement).click());
      await showsLast(' 9999 10000');
    });
    // Without a long task busy is empty, and the 0 keeps Math.max from returning -Infinity.
    longest.push(Math.max(0, ...(await page.evaluate(() => (globalThis as Observed).busy))));
    return time;
  };
  const read = () => timed(() => readPlainly(service, account.accessToken, '#stream:10000'));
  await compare('10,000 pieces in the transcript, against a plain reader', 2, 7, shown, read);
  // A round without long tasks counts as 0. The median of seven is the fourth value, so up to
  // three slow rounds don't fail the test.
  report('the longest time without a frame meanwhile, against 50 ms', median(longest), 50, 1);
});

test('opening a conversation', async () => {
  const open = (messages: number) => {
    let round = 0;
    return async () => {
      // The row is found before the clock starts, and the counter is raised only after that,
      // because the seeded titles count from 0. More rounds than ROUNDS would look for a title
      // that doesn't exist.
      const row = await page.waitForSelector(`::-p-text(${titleOf(messages, round)})`);
      round += 1;
      return timed(async () => {
        await row!.click();
        await showsLast(`Answer ${messages}`);
      });
    };
  };
  await compare('opening 10,000 messages, against 50', 1.5, ROUNDS, open(10_000), open(50));
});

test('typing while the agent writes', async () => {
  const letters: number[] = [];
  for (let round = 0; round < 3; round += 1) {
    await press(page, 'New Project');
    await startSession(page, '#stream:50000');
    // Typing starts only once the transcript has more than two messages, so the turn is already
    // under way.
    await page.waitForFunction(() => document.querySelectorAll('[data-message-key]').length > 2);
    // Drops the keys that were recorded before, so that strokes holds those of the sentence below.
    await page.evaluate(() => {
      (globalThis as Observed).strokes = [];
    });
    await page.keyboard.type('and what about the garden?', { delay: 15 });
    letters.push(...(await page.evaluate(() => (globalThis as Observed).strokes)));
  }
  // One frame is 1000 / 60, about 16.7 ms, so the median letter may take up to 25 ms. Three rounds
  // of 26 keys feed it, and a few slow ones hardly move it.
  report('a typed letter while the agent writes, against one frame', median(letters), 1000 / 60, 1.5);
});
