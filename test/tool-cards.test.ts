/*
 * Plays one turn that uses many tools and compares the page with a table of card lines and their
 * contents. The lines must first match the table in full; then each card is opened by keyboard and
 * its text is looked up by its line. The last part relies on the focus that this loop leaves on
 * the final card, whose live output gives way to a result once the service releases the running
 * thread.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { accessibilityFaults } from './accessibility';
import { openWindow, signIn, startSession } from './application';

let service: LocalService;
let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  ({ service, page, close } = await openWindow());
});
// The arrow function reads close only when the tests are over; while this line runs, beforeAll has
// not assigned it yet.
afterAll(() => close());

const transcript = () => page.$$eval('[data-message-key]', (rows) => rows.map((row) => row.textContent).join('\n'));

/** Each line of the turn, and what it shows once it is opened. */
const cards: [line: string, shows: string][] = [
  ['Run command (npm test)', '48 passed, 0 failed'],
  ['Write file (notes/plan.md)', 'Wrote 5 lines'],
  ['Read file (notes/plan.md)', 'Show 2 more lines'],
  ['Edit file (notes/plan.md)', '- Call the printer on Thursday'],
  ['Search (invitation)', 'notes/guests.md:1'],
  ['Search the web (opening hours of the city library)', 'open Tuesday to Saturday'],
  ['Run Python (print(sum(range(1, 11))))', '55'],
  ['Send message (Robin on Slack)', 'Message sent'],
  ['MCP (calendar / list_events)', 'Server: calendarTool: list_eventsArgs:'],
  ['Run command (cat notes/missing.md)', 'No such file or directory'],
  ['Search (pattern: "**/*.md", path: "notes")', 'Show 1 more lines'],
  ['Search (query: "Where is the number of guests decided?")', 'We expect forty guests.'],
  ['Task (Compare three printers)', 'The second is cheapest.'],
  [
    'Update to-do list (1 pending, 1 in progress, 1 completed · Collect the figures; Write the summary)',
    '[x] Collect the figures[~] Write the summary[ ] Ask Robin',
  ],
  ['Switch project (garden-party)', 'Default project updated'],
  ['Schedule task (add:main)', 'Next run: tomorrow'],
  ['Skill (letters: An invitation for the neighbou…)', 'The skill is loaded.'],
  ['WebFetch (domain:example.com)', 'Open Tuesday to Saturday'],
  ['Run SQL (postgresql://kim@db.example.com/part… · UPDATE guests)', '1 row changed'],
  ['KillShell (shell_7)', 'Stopped shell_7'],
  ['TaskOutput (shell_8 · non-blocking)', '[More output available.'],
  ['CompressContext (preserve key context)', 'was summed up'],
  ['AgentMessaging (mika:send)', 'Sent'],
  ['Control UI (screenshot · panel)', 'Size: 480 × 900'],
  ['Update panel (add_tab)', 'Added "Guest list" to the right panel'],
  ['Git (who changed the guest list?)', 'History search'],
  ['Load change context (4f2a91c)', 'Change context'],
  ['Open message (message_12)', 'Message details'],
  ['Search messages (neighbours)', 'Message search'],
  ['Query local history (SELECT title FROM conversations)', 'Local conversation query'],
  ['weather (place: Porto, days: 3)', 'Sunny, 24 degrees'],
  ['Bash (npm run *)', 'Live output8 lines4 repeated1 error-like'],
];

test('a turn shows each tool in a line that opens from the keyboard', async () => {
  const { email, userId } = service.control.createAccount();
  // Only what is near the view is drawn.
  await page.setViewport({ width: 1200, height: 4000 });
  await signIn(page, service, email);
  await page.waitForSelector('button[aria-label^="Choose folder: …"]');
  await startSession(page, 'Get the plan ready #tools #own-tools #output');

  const toggles = '[data-message-key] button[aria-expanded]';
  const lines = () => page.$$eval(toggles, (buttons) => buttons.map((button) => button.ariaLabel));
  // Equality covers order and number as well, so a missing, extra or moved card fails here. The
  // wait also makes sure that the whole turn is drawn before the handles are collected below.
  await expect.poll(lines, { timeout: 20_000 }).toEqual(cards.map(([line]) => line));

  for (const toggle of await page.$$(toggles)) {
    const name = await toggle.evaluate((button) => button.ariaLabel);
    // The lookup cannot miss, because the lines were just found equal to the table. It goes by
    // line and takes the first match, so two cards with the same line would both be checked
    // against the first entry.
    const shows = cards.find(([line]) => line === name)![1];
    // Text content joins neighbouring elements without a space, which is why the table holds runs
    // such as "Server: calendarTool: list_eventsArgs:".
    const shown = () =>
      toggle.evaluate((button) => document.getElementById(button.getAttribute('aria-controls') ?? '')?.textContent);
    // A closed card has no content element in the page at all, not merely a hidden one, so the
    // lookup gives undefined.
    expect(await shown()).toBeUndefined();
    await toggle.focus();
    await page.keyboard.press('Enter');
    await expect.poll(shown, { message: name! }).toContain(shows);
  }
  // This runs while the cards are open, so their contents are examined too and not just the row of
  // buttons.
  expect(await accessibilityFaults(page, '[data-message-key]')).toEqual([]);

  // The result takes the place of the live output; a card stays as open as the user left it.
  service.control.release(service.control.threads(userId).find(({ isExecuting }) => isExecuting)!.threadId);
  await expect.poll(transcript).toContain('The server answered only at the second try.');
  expect(await transcript()).not.toContain('Live output');
  // The focus is still on the last toggle, so Space closes that card. This shows that it survived
  // the change from live output to result.
  await page.keyboard.press('Space');
  await expect.poll(transcript).not.toContain('The server answered');
});
