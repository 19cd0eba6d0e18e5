import { randomUUID } from 'node:crypto';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { type Application, createDesk, type Desk, signIn, startApplication } from './application';

let service: LocalService;
let desk: Desk;
let application: Application;
let page: Page;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  desk = createDesk();
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
});
afterAll(async () => {
  await application?.quit();
  await desk?.remove();
  await service?.close();
});

const cards = () =>
  page.$$eval('[data-message-key] button[aria-expanded]', (buttons) => buttons.map((button) => button.ariaLabel));
const transcript = () => page.$$eval('[data-message-key]', (rows) => rows.map((row) => row.textContent).join('\n'));

test('a turn shows each tool in a line that opens from the keyboard', async () => {
  const { email, userId } = service.control.createAccount();
  await signIn(page, service, email);
  service.control.prompt(userId, randomUUID(), 'Get the plan ready #tools #permission');

  await expect
    .poll(cards, { timeout: 20_000 })
    .toEqual([
      'Run command (npm test)',
      'Read file (notes/plan.md)',
      'Write file (notes/summary.md)',
      'Edit file (notes/plan.md)',
      'Search (invitation)',
      'Search the web (opening hours of the city library)',
      'Run Python (print(sum(range(1, 11))))',
      'Send message (Robin on Slack)',
      'MCP (calendar / list_events)',
      'Run command (cat notes/missing.md)',
    ]);
  await expect.poll(transcript).toContain('Waiting for approval');

  const opened: [card: string, shows: string][] = [
    ['Run command (npm test)', '48 passed, 0 failed'],
    ['Edit file (notes/plan.md)', '- Call the printer on Thursday'],
    ['Run command (cat notes/missing.md)', 'No such file or directory'],
  ];
  for (const [card, shows] of opened) {
    expect(await transcript()).not.toContain(shows);
    await page.focus(`[aria-label="${card}"]`);
    await page.keyboard.press('Enter');
    await expect.poll(transcript).toContain(shows);
  }
  await page.keyboard.press('Space');
  await expect.poll(transcript).not.toContain('No such file or directory');
});
