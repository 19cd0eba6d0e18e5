/*
 * Times the start of the application, once to its first text and once, for a user who is already
 * signed in, to a list and a composer that can be used. Both are held against bareWindow, a Node
 * process that opens the same browser on a nearly empty page. The start is read with Date.now here
 * and the end as a clock time in the page, so a duration includes launching the processes. Closing
 * and removing come after the end is read and don't count.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { defaultArgs, launch, type Page } from 'puppeteer-core';
import { afterAll, beforeAll, test } from 'vitest';
import { findBrowser } from '../desktop/src/platform/find-browser';
import { removeProfile } from '../desktop/src/platform/remove-profile';
import { type LocalService, startService } from '../service';
import { createDesk, type Desk, signIn, startApplication } from '../test/application';
import { compare } from './measure';

let service: LocalService;
beforeAll(async () => {
  service = await startService({ quiet: true });
});
afterAll(() => service.close());

/** When the page showed its first text, by the clock that this process reads, too. */
const firstPaint = (page: Page): Promise<number> =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // The text may be painted before this script runs; buffered hands over such earlier
        // entries, too. The first delivery may lack the contentful paint, so the promise waits for
        // one that has it.
        const observer = new PerformanceObserver((list) => {
          const paint = list.getEntriesByName('first-contentful-paint')[0];
          if (paint) resolve(performance.timeOrigin + paint.startTime);
        });
        observer.observe({ type: 'paint', buffered: true });
      }),
  );

/** Starts a program and hands over the pipe by which it is driven. */
const opener = `
  const [program, ...args] = process.argv.slice(1);
  require('node:child_process').spawn(program, args, { stdio: [0, 1, 2, 3, 4] });
`;

/** The least that such an application can be: a Node process that opens the same browser on an empty page. */
async function bareWindow(): Promise<number> {
  const profile = mkdtempSync(join(tmpdir(), 'kavu-bench-'));
  const start = Date.now();
  // Puppeteer takes Node for the browser here. Node runs opener, which starts the real browser and
  // passes on descriptors 3 and 4, the pipe by which puppeteer drives it. The default arguments
  // are left out and added by hand after the program's name, because Node would otherwise take
  // them for its own; the filter drops the blank start page among them.
  const browser = await launch({
    executablePath: process.execPath,
    pipe: true,
    ignoreDefaultArgs: true,
    args: [
      ...['-e', opener, '--', findBrowser()],
      ...defaultArgs({ userDataDir: profile }).filter((arg) => arg.startsWith('--')),
      '--app=data:text/html,<title>Empty</title><p>Empty',
      '--window-size=1200,800',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
  });
  const page = (await browser.pages())[0]!;
  await page.waitForFunction(() => document.title === 'Empty');
  const painted = await firstPaint(page);
  await browser.close();
  await removeProfile(profile);
  return painted - start;
}

/**
 * Takes a new desk each time and removes it, so that no round finds anything left by the one
 * before.
 */
async function firstStart(): Promise<number> {
  const desk = createDesk();
  const start = Date.now();
  const running = startApplication(desk, { backendUrl: service.url });
  const painted = await firstPaint(await running.page());
  await desk.remove();
  return painted - start;
}

test('start', () => compare('start to the first screen, against a bare window', 1.5, 9, firstStart, bareWindow));

/** When the list of conversations begins and the composer takes keys. */
const readyForWork = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const isReady = () =>
      document.activeElement instanceof HTMLTextAreaElement && document.querySelector('li[aria-posinset="1"]') !== null;
    // Looks once a frame, so the time found can be late by about a frame.
    while (!isReady()) await new Promise(requestAnimationFrame);
    return performance.timeOrigin + performance.now();
  });

/**
 * Starts again on the desk it is given and quits without removing it, so that the sign-in is still
 * there for the next round.
 */
async function nextStart(desk: Desk): Promise<number> {
  const start = Date.now();
  const running = startApplication(desk, { backendUrl: service.url });
  const ready = await readyForWork(await running.page());
  await running.quit();
  return ready - start;
}

test.runIf(process.env.KAVU_TEST_KEYRING)('start of a signed-in user', async () => {
  const desk = createDesk();
  const { userId, email } = service.control.createAccount({ name: 'Ada' });
  service.control.seedThreads(userId, 200, 4);
  const page = await startApplication(desk, { backendUrl: service.url }).page();
  await signIn(page, service, email);
  await readyForWork(page);
  // The application used for signing in has to be gone before the first timed start on the same
  // desk.
  await [...desk.running][0]!.quit();
  await compare('start to the list and a composer, against a bare window', 3, 9, () => nextStart(desk), bareWindow);
  await desk.remove();
});
