/** The main road by keyboard alone, at each size and in any colours: what has the focus is seen, what happens is said. */
import { randomUUID } from 'node:crypto';
import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults, listenerOf } from './accessibility';
import { openWindow, press, signIn, startSession } from './application';
import { conversationPage } from './conversation-page';

const WIDTH = 1200;
const HEIGHT = 800;

interface Look {
  /** In per cent. */
  size: number;
  colours: string;
}

/** Shows the page as somebody has set it up; gives the way back to how it was. */
async function show(page: Page, { size, colours }: Look): Promise<() => Promise<void>> {
  const zoom = size / 100;
  await page.setViewport({ width: WIDTH / zoom, height: HEIGHT / zoom, deviceScaleFactor: zoom });
  const media = await page.createCDPSession();
  await media.send('Emulation.setEmulatedMedia', {
    features: [
      { name: 'prefers-color-scheme', value: colours === 'light' ? 'light' : 'dark' },
      { name: 'forced-colors', value: colours === 'forced' ? 'active' : 'none' },
    ],
  });
  return () => media.detach();
}

test.each([
  { size: 100, colours: 'light' },
  { size: 200, colours: 'dark' },
  { size: 400, colours: 'forced' },
])('from the first screen to an answered question and an edited file, at $size % in $colours colours', async (look) => {
  // Each look gets a window and a service of its own, since the way begins at the first screen
  // with a new account. The finally block closes them even if a step fails.
  const { service, page, close } = await openWindow();
  try {
    const { control } = service;
    const { email } = control.createAccount();
    const { goTo, isAt, heard } = listenerOf(page);
    const { keyboard } = page;
    const endLook = await show(page, look);

    await page.waitForSelector('::-p-text(Welcome to Kavu)');
    await goTo('button "Agree and continue"');
    await keyboard.press('Enter');
    // Nothing is pressed to get here: after Enter the focus has to move to the next field by
    // itself. The same holds wherever isAt() follows an Enter without a goTo() between them.
    await isAt('textbox "Email address"');
    await keyboard.type(email);
    await keyboard.press('Enter');
    await isAt('textbox "6-digit verification code"');
    // The code is taken from the service, which keeps the last one for an address, so no mail has
    // to be read.
    await keyboard.type(control.lastCode(email)!);
    await keyboard.press('Enter');

    await isAt('textbox "What the agent should do"');
    await page.waitForSelector('button[aria-label^="Choose folder: …"]');
    await keyboard.type('#write #read #edit-approval');
    await goTo('button "Send: Start"');
    await keyboard.press('Enter');
    // The question is told with what it is about, and each answer stands below it.
    await isAt('region "Edit file" notes/plan.md');
    // The digit leads to the answer without giving it. Enter on the button is what decides.
    await keyboard.press('1');
    await isAt('button "Allow once"');
    await keyboard.press('Enter');
    await expect.poll(heard).toBe('Mika has answered.');
    await isAt('textbox "Message to the agent"');

    await goTo('button "notes/plan.md"', true);
    await keyboard.press('Enter');
    await page.waitForSelector('#right-panel ::-p-text(Call the printer)');
    await goTo('button "Edit"');
    await keyboard.press('Enter');
    await isAt('textbox "Text of plan.md"');
    await keyboard.type('Mine ');
    await goTo('button "Save"');
    await keyboard.press('Enter');
    await expect.poll(heard).toBe('plan.md is saved.');
    await isAt('button "Edit"');
    await goTo('button "Close panel"', true);
    await keyboard.press('Enter');
    // Closing the panel takes away the button that had the focus, so the focus goes back to the
    // one that opened the file.
    await isAt('button "notes/plan.md"');
    // The name of the place, which has come with the focus, can be put away.
    await page.waitForSelector('[role="tooltip"]');
    await keyboard.press('Escape');
    await page.waitForSelector('[role="tooltip"]', { hidden: true });
    // The colours are reset before the check, so it looks at the page without the emulated scheme.
    // The enlarged size still applies.
    await endLook();
    expect(await accessibilityFaults(page)).toEqual([]);
  } finally {
    await close();
  }
});

test.each([
  { size: 100, colours: 'dark' },
  { size: 400, colours: 'light' },
])('whoever answers, adds or removes something goes on from there and hears of it, at $size %', async (look) => {
  const { service, page, close } = await openWindow();
  try {
    const { control } = service;
    const [ada, sam] = ['Ada Byron', 'Sam Reed'].map((name) => control.createAccount({ name }));
    const request = async ({ accessToken }: AccountTokens, path: string, body?: object) => {
      const headers = { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' };
      const method = body ? 'POST' : 'GET';
      // Without a body the method is GET, and JSON.stringify(undefined) gives undefined, so no
      // body is sent. That matters because fetch refuses a GET that has one.
      return (await fetch(service.url + path, { method, headers, body: JSON.stringify(body) })).json();
    };
    const { username } = await request(ada!, '/api/user/profile');
    // Sent before Ada signs in, so the request is waiting when her window opens and is told as "1
    // pending".
    await request(sam!, '/api/connections/request', { username, message: 'May I?' });
    await signIn(page, service, ada!.email);
    await page.waitForSelector('nav[aria-label="Main"]');
    await show(page, look);
    const { goTo, isAt } = listenerOf(page);
    // Gives all that the log holds, not just the latest words. Several messages can come close
    // together, so the tests look for theirs anywhere in it.
    const log = () => page.$eval('[role="log"][aria-live]', ({ textContent }) => textContent);
    const choose = async (...way: string[]) => {
      for (const what of way) {
        await goTo(what);
        await page.keyboard.press('Enter');
      }
    };
    await expect.poll(log).toContain('Contacts: 1 pending.');
    await choose('button "Contacts');
    await goTo('tab "Contacts"');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    await choose('button "Accept Sam Reed"');
    // The accepted request leaves the list together with its button, so the focus needs a place
    // that stays, which is the tab.
    await isAt('tab "Requests"');
    await expect.poll(log).toContain('Sam Reed is your contact now.');
    await page.keyboard.press('ArrowLeft');
    await page.keyboard.press('Enter');
    await page.waitForSelector('::-p-aria([name="More options for Sam Reed"])');
    await goTo('button "Ada Byron');
    await page.keyboard.press('End');
    await choose('button "More options for Sam Reed"');
    await isAt('menuitem "Disconnect"');
    // End finds nothing further down, so the focus stays on "Disconnect". Enter there first asks,
    // with the focus on "Cancel", and Escape leads back to the menu's button with the contact
    // still there.
    await page.keyboard.press('End');
    await isAt('menuitem "Disconnect"');
    await page.keyboard.press('Enter');
    await isAt('button "Cancel"');
    await page.keyboard.press('Escape');
    await isAt('button "More options for Sam Reed"');

    await request(sam!, '/api/a2a/conversations/initiate', { to: `@${username}/main`, message: 'Is there cake?' });
    await choose('button "Messages', 'button "Sam Reed');
    await isAt('textbox "Reply message"');
    await goTo('region "Message history"', true);
    await choose('button "Accept"');
    await isAt('textbox "Reply message"');
    await expect.poll(log).toContain('Accepted.');
    await page.keyboard.type('Plenty');
    await page.keyboard.press('Enter');
    await expect.poll(log).toContain('Sent.');
    control.writeTo(sam!.userId, `@${username}/main`, 'Then I am on my way');
    await expect.poll(log).toContain('Sam Reed: Then I am on my way');
    // A message is read as it was written, and its menu is told too.
    await expect.poll(log).toContain('Mika: Let');
    await goTo('article "Mika: Let', true);
    await page.keyboard.press('ArrowUp');
    await isAt('article "Sam Reed: Then I am on my way');
    await page.keyboard.press('ContextMenu');
    await expect.poll(async () => JSON.stringify(await page.accessibility.snapshot())).toContain('Menu: Copy');
    await page.keyboard.press('Escape');

    await choose('button "Agents"', 'button "Mika');
    await goTo('tab "General"');
    await page.keyboard.press('End');
    // The names are the tabs passed on the way back from the last one. The loop uses just their
    // number: two steps to the left end at Permissions.
    for (const _ of ['Plugins', 'Permissions']) await page.keyboard.press('ArrowLeft');
    await page.keyboard.press('Enter');
    await choose('button "Add"');
    await isAt('radio "Allow"');
    await goTo('textbox "Rule"');
    await page.keyboard.type('WebSearch');
    await page.keyboard.press('Enter');
    await isAt('button "Add"');
    await choose('button "Remove rule WebSearch"');
    // The rule's own button has gone with the rule, so the focus falls back to "Add".
    await isAt('button "Add"');
    await expect.poll(log).toMatch(/Added\..*Removed\.$/);
  } finally {
    await close();
  }
});

test('how a turn ends, and that a message waits, is said once', async () => {
  const { service, page, close } = await openWindow();
  try {
    const { email, userId } = service.control.createAccount();
    await signIn(page, service, email);
    await page.waitForSelector('button[aria-label^="Choose folder: …"]');
    const { heard } = listenerOf(page);
    await startSession(page, '#error-always');
    await expect.poll(heard).toBe('Mika could not answer.');

    const { write } = conversationPage(page);
    await write('#wait');
    await press(page, 'Stop session');
    await expect.poll(heard).toBe('Mika has stopped.');
    await write('#wait');
    // The button shows that the turn is running. A message written before that might be sent at
    // once instead of having to wait.
    await page.waitForSelector('::-p-aria([name="Stop session"])');
    await write('And the next one');
    await expect.poll(heard).toBe('Your message waits until the agent is ready.');
    // Three paragraphs for three events: the failed answer, the stop and the waiting message.
    // Anything said twice would make it more.
    expect(await page.$$eval('[role="log"] p', (all) => all.length)).toBe(3);

    // So is what begins to wait in another session.
    service.control.prompt(userId, randomUUID(), 'Garden #question');
    await expect.poll(heard).toMatch(/^Garden.* waits for your decision\.$/);
  } finally {
    await close();
  }
});
