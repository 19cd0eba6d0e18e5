/** What the page's process keeps of a conversation that was read back to its beginning. */
import { readFileSync } from 'node:fs';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { createDesk, type Desk, signIn, startApplication } from '../test/application';
import { report } from './measure';

const desks: Desk[] = [];
let service: LocalService;
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});
afterAll(async () => {
  await Promise.all(desks.map((desk) => desk.remove()));
  await service.close();
});

/** Of the largest page process, in MB, once what can be collected is gone. */
async function memoryOf(page: Page): Promise<number> {
  // Collects in the page itself; the list of processes then comes from a session with the whole
  // browser, which knows the system's process ids.
  const session = await page.createCDPSession();
  await session.send('HeapProfiler.collectGarbage');
  const browser = await page.browser().target().createCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]));
  // Linux gives VmRSS in kB, so 204,800 becomes 200 MB. The figure comes from /proc, which is why
  // the test runs on Linux only.
  return Math.max(...sizes) / 1024;
}

/**
 * Uses a new account and a new application for each length, so that the second reading doesn't
 * include the first conversation.
 */
async function readBack(messages: number): Promise<number> {
  const { userId, email } = service.control.createAccount({ name: 'Ada' });
  service.control.seedThread(userId, { title: 'Long', messages });
  const desk = createDesk();
  desks.push(desk);
  const page = await startApplication(desk, { backendUrl: service.url }).page();
  await signIn(page, service, email);
  await page.locator('::-p-text(Long)').click();
  await page.waitForFunction(
    (last) => [...document.querySelectorAll('[data-message-key]')].at(-1)?.textContent?.includes(last),
    {},
    `Answer ${messages}`,
  );
  // Scrolls up for 60 frames and tells whether the first message in the page is now the very first
  // one. The comparison is exact, so "Prompt 10" doesn't pass for "Prompt 1".
  const isAtBeginning = () =>
    page.evaluate(async () => {
      const first = document.querySelector('[data-message-key]')!;
      let scroller = first.parentElement!;
      // The scroller has no name to go by; it is the nearest ancestor of a message that scrolls.
      while (getComputedStyle(scroller).overflowY !== 'auto') scroller = scroller.parentElement!;
      scroller.dispatchEvent(new WheelEvent('wheel', { deltaY: -1, bubbles: true }));
      for (let frame = 0; frame < 60; frame += 1) {
        // Set again every frame, because messages added above can move the view away from the top.
        scroller.scrollTop = 0;
        await new Promise(requestAnimationFrame);
      }
      return document.querySelector('[data-message-key]')?.textContent?.trim() === 'Prompt 1';
    });
  // Repeats until the beginning is reached; only the test's own timeout ends it otherwise.
  while (!(await isAtBeginning()));
  return memoryOf(page);
}

test.runIf(process.platform === 'linux')('reading back', async () => {
  const short = await readBack(5000);
  const long = await readBack(50_000);
  report('memory of the page after reading back 50,000, against 5,000', long, short, 1.5, 'MB');
});
