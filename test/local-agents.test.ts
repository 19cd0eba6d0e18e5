/** Agents at work on the user's own computer, followed and steered beside the conversation. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { accessibilityFaults } from './accessibility';
import { type Application, createDesk, type Desk, press, signIn, startApplication, startSession } from './application';
import { conversationPage, shows } from './conversation-page';

let service: LocalService;
let desk: Desk;
let application: Application;
let email: string;
let page: Page;

/**
 * Both later uses read the module variables, so a second call after `quit` swaps in the new window
 * for the helpers as well. The desk stays the same, which lets the restarted application find what
 * the earlier one left there.
 */
const open = async () => {
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
  await signIn(page, service, email);
};
const card = () => conversationPage(page).textOf('article[aria-label="helper"]');
const followUp = 'input[aria-label="Send local agent follow-up"]';
const tellLocalAgent = async (text: string) => {
  // Filling replaces what stands in the field, and Enter goes to the element with the focus.
  await page.locator(followUp).fill(text);
  await page.keyboard.press('Enter');
  // Empty and ready for the next line.
  await page.waitForSelector(`${followUp}:placeholder-shown:focus`);
};

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  email = service.control.createAccount().email;
  desk = createDesk();
  await open();
});
// The optional calls let the rest be cleared away when `beforeAll` failed halfway and left some of
// these unset.
afterAll(async () => {
  await application?.quit();
  await desk?.remove();
  await service?.close();
});

test('the user answers, writes to and steers a local agent', async () => {
  await startSession(page, 'Tidy up #local-agent:permission');
  await shows(card).toContain('Remove the folder "build"');
  await shows(card).toContain('"command": "rm -r build"');
  expect(await accessibilityFaults(page)).toEqual([]);

  // The failure holds for one request: the first Yes shows its detail, and the request must stay
  // open so that the second Yes can get through.
  service.control.fail({ path: '/api/local-agent/permission-response', status: 409, body: { detail: 'It sleeps.' } });
  await press(page, 'Yes');
  await shows(card).toContain('It sleeps.');
  await press(page, 'Yes');
  await shows(card).toContain('Removed the folder.');
  expect(await card()).not.toContain('Permission Request');

  await tellLocalAgent('Now the notes');
  // The `s` flag lets the dots run across line breaks, so the pattern checks the order of the
  // steps and not just their presence.
  await shows(card).toMatch(/Now the notes.*Plan.*Edit notes\/todo\.md\s*\(\+1 -2\).*one line less/s);

  await press(page, 'Session mode: Ask first');
  await page.locator('::-p-aria([role="menuitemcheckbox"]) ::-p-text(Accept edits)').click();
  await page.waitForSelector('::-p-aria([name="Session mode: Accept edits"])');
  await press(page, 'Mute local agent updates');
  await page.waitForSelector('::-p-aria([name="Unmute local agent updates"])');

  // An unanswered permission request keeps the turn running. That is why the next prompt is
  // queued, and why it runs once the turn is cancelled.
  await tellLocalAgent('Ask for permission again');
  await shows(card).toContain('Permission Request');
  await tellLocalAgent('And then go on');
  await shows(card).toContain('Queued prompt (1)');
  await press(page, 'Cancel turn');
  await shows(card).toMatch(/Turn cancelled.*And then go on.*one line less/s);
  expect(await card()).not.toContain('Permission Request');
});

test('after a restart it is there again with the first thing it does, and it can always be closed', async () => {
  // This builds on the test before it: "And then go on" and the muted updates both come from
  // there.
  await application.quit();
  await open();
  await page.waitForSelector('[data-message-key]');
  await conversationPage(page).write('Let it look again #local-agent-message');
  await shows(card).toMatch(/And then go on.*Look again.*one line less/s);
  await page.waitForSelector('::-p-aria([name="Unmute local agent updates"])');

  const detail = 'Unknown local agent session';
  // A session the service no longer knows must still leave the screen, so the card has to go
  // despite the 404.
  service.control.fail({ path: '/api/local-agent/stop', status: 404, body: { detail } });
  await press(page, 'Close session');
  await shows(card).toBe('');
});
