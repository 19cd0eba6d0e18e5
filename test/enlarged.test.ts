/** The main road by keyboard alone, at each size and in any colours: what has the focus is seen, what happens is said. */
import { expect, test } from 'vitest';
import { accessibilityFaults, listenerOf } from './accessibility';
import { openWindow, press, signIn, startSession } from './application';
import { conversationPage } from './conversation-page';

const WIDTH = 1200;
const HEIGHT = 800;

test.each([
  { size: 100, colours: 'light' },
  { size: 200, colours: 'dark' },
  { size: 400, colours: 'forced' },
])('from the first screen to an answered question and an edited file, at $size % in $colours colours', async (look) => {
  const { service, page, close } = await openWindow();
  try {
    const { control } = service;
    const { email } = control.createAccount();
    const { goTo, isAt, heard } = listenerOf(page);
    const { keyboard } = page;
    const zoom = look.size / 100;
    await page.setViewport({ width: WIDTH / zoom, height: HEIGHT / zoom, deviceScaleFactor: zoom });
    const media = await page.createCDPSession();
    await media.send('Emulation.setEmulatedMedia', {
      features: [
        { name: 'prefers-color-scheme', value: look.colours === 'light' ? 'light' : 'dark' },
        { name: 'forced-colors', value: look.colours === 'forced' ? 'active' : 'none' },
      ],
    });

    await page.waitForSelector('::-p-text(Welcome to Kavu)');
    await goTo('button "Agree and continue"');
    await keyboard.press('Enter');
    await isAt('textbox "Email address"');
    await keyboard.type(email);
    await keyboard.press('Enter');
    await isAt('textbox "6-digit verification code"');
    await keyboard.type(control.lastCode(email)!);
    await keyboard.press('Enter');

    await isAt('textbox "What the agent should do"');
    await page.waitForSelector('button[aria-label^="Choose folder: …"]');
    await keyboard.type('#write #read #edit-approval');
    await goTo('button "Send: Start"');
    await keyboard.press('Enter');
    // The question is told with what it is about, and each answer stands below it.
    await isAt('region "Edit file" notes/plan.md');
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
    await isAt('button "notes/plan.md"');
    // The name of the place, which has come with the focus, can be put away.
    await page.waitForSelector('[role="tooltip"]');
    await keyboard.press('Escape');
    await page.waitForSelector('[role="tooltip"]', { hidden: true });
    await media.detach();
    expect(await accessibilityFaults(page)).toEqual([]);
  } finally {
    await close();
  }
});

test('how a turn ends, and that a message waits, is said once', async () => {
  const { service, page, close } = await openWindow();
  try {
    const { email } = service.control.createAccount();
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
    await page.waitForSelector('::-p-aria([name="Stop session"])');
    await write('And the next one');
    await expect.poll(heard).toBe('Your message waits until the agent is ready.');
    expect(await page.$$eval('[role="log"] p', (all) => all.length)).toBe(3);
  } finally {
    await close();
  }
});
