/*
 * Drives the real window and checks the panel beside the conversation: its tabs, its width, and
 * what it keeps when it is closed or the sidebar is folded. One window and one service serve all
 * the tests, which build on each other in order: only the first signs in, and the second returns
 * to the session the first one started. Small helpers turn the panel into plain strings, and
 * `expect.poll` reads them again until they match, because the window changes in its own time.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { accessibilityFaults } from './accessibility';
import { openWindow, press, signIn, startSession } from './application';

let service: LocalService;
let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  // Without the outer parentheses the line would be parsed as a block, not as an assignment to the
  // variables above.
  ({ service, page, close } = await openWindow());
});
// The arrow looks `close` up when it runs; handed over directly, it would still be undefined here.
afterAll(() => close());

/**
 * One string for each tab, with a star before the selected one. A badge runs into the label, so an
 * alert not yet read gives 'Alerts1 unread'.
 */
const tabs = () =>
  page.$$eval('#right-panel [role="tab"]', (found) =>
    found.map((tab) => `${tab.ariaSelected === 'true' ? '*' : ''}${tab.textContent}`),
  );
const choose = (tab: string) => page.locator(`#right-panel [role="tab"]::-p-text(${tab})`).click();
const body = () => page.$eval('#right-panel [role="tabpanel"]', ({ textContent }) => textContent);

test('what an agent shows stands beside its conversation, with the alerts of a failed run', async () => {
  const { email } = service.control.createAccount();
  await signIn(page, service, email);
  await page.waitForSelector('button[aria-label^="Choose folder: …"]');
  // Asked once, without polling; the wait for the folder button before it makes sure that the page
  // is drawn.
  expect(await page.$('::-p-aria([name="Open panel"])')).toBeNull();
  await startSession(page, 'Show me what you have #write #panel #read #notice');
  const extensions = ['Recipients', 'Skills', 'MCP', 'Permissions', 'Hooks', 'Plugins'];
  const known = ['Notes', 'Steps', 'Page', 'Sketch', 'plan.md', 'Project files', ...extensions];
  // `slice(1)` drops the plain 'Notes', since the starred one stands in its place.
  await expect.poll(tabs).toEqual(['*Notes', ...known.slice(1), 'Alerts1 unread']);
  await expect.poll(body).toContain('Written while we talk.');

  await choose('Steps');
  // Text of neighbouring elements joins without spaces: one step of three gives '1/3 completed'
  // and then '33%'.
  await expect.poll(body).toMatch('1/3 completed33%Read the briefWrite a draftWriting a draft...Ask for a review');
  await choose('Sketch');
  // The document's own script has run, out of reach of the page.
  const frame = await page.waitForFrame((one) => one.url() === 'about:srcdoc');
  await frame.waitForSelector('::-p-text(A first idea. It moves.)');
  await press(page, 'Code');
  // The drawn page lives in a frame, whose content `body` does not see; the tags turn up here only
  // once the source is shown as text.
  await expect.poll(body).toContain('<h1>Sketch</h1>');

  await page.locator('[data-message-key] button::-p-text(notes/plan.md)').click();
  await expect.poll(tabs).toEqual([...known, '*Opened files', 'Alerts1 unread']);
  await expect.poll(body).toContain('Call the printer');
  await press(page, 'Edit');
  // Keys go to whatever has the focus, so typing has to wait for the editor to take it.
  await page.waitForFunction(() => document.activeElement?.closest('#right-panel textarea'));
  await page.keyboard.type('Mine ');
  await press(page, 'Save');
  // The agent's tab of the same file shows it too.
  await choose('plan.md');
  await expect.poll(body).toContain('Mine');
  await choose('Opened files');
  await press(page, 'Close plan.md');

  await press(page, 'View alerts');
  // Looking at the alerts takes the count off their tab, and closing the only opened file has
  // taken its tab away.
  await expect.poll(tabs).toEqual([...known, '*Alerts']);
  expect(await body()).toContain('The project is offline; I work with what I know.');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press(page, 'Clear all');
  await expect.poll(tabs).toEqual(['*Notes', ...known.slice(1)]);
});

test('it is as wide as the user likes and the conversation allows, and as closed as they left it', async () => {
  await page.setViewport({ width: 1600, height: 800 });
  const handle = (await page.waitForSelector('::-p-aria([name="Panel width"])'))!;
  const width = () => page.$eval('#right-panel', (panel) => (panel as HTMLElement).offsetWidth);
  // The handle moves along with the edge of the panel, so its place is measured anew for each
  // drag. A negative distance goes left and widens the panel.
  const drag = async (distance: number) => {
    const { x, y } = await handle.clickablePoint();
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x + distance, y);
    await page.mouse.up();
  };
  expect(await width()).toBe(340);
  await drag(-1000);
  // 340 + 1000 would be 1340, but the panel stops at 800; dragged back by 1000 it stops at 280,
  // and one arrow key adds 16, giving 296.
  await expect.poll(width).toBe(800);
  await drag(1000);
  await expect.poll(width).toBe(280);
  await handle.press('ArrowLeft');
  await expect.poll(width).toBe(296);
  await drag(-1000);
  await page.setViewport({ width: 900, height: 600 });
  const conversation = () => page.$eval('section[aria-label="Conversation"]', ({ clientWidth }) => clientWidth);
  // The panel was left at its widest, so in a window of 900 it has to give way until the
  // conversation has 320.
  await expect.poll(conversation).toBe(320);

  await press(page, 'Close panel');
  await page.waitForSelector('#right-panel', { hidden: true });
  await press(page, 'New Project');
  await startSession(page, 'Another matter');
  await page.waitForSelector('[data-message-key] ::-p-text(Another matter)');
  await page.locator('ul[aria-label="Sessions"] ::-p-text(Show me what you have)').click();
  // The button has to be there after the change of session, which shows that the panel stayed
  // closed.
  await press(page, 'Open panel');
  await expect.poll(tabs).toContain('*Notes');
});

test('the files of an agent stay in view when the list of agents is folded away and back', async () => {
  await press(page, 'Agents');
  await page.locator('section[aria-label="Agents"] ::-p-text(Mika)').click();
  await page.locator('#right-panel ::-p-text(Agent files)').click();
  await page.locator('#right-panel ::-p-text(USER.md)').click();
  const file = () => page.$eval('#right-panel .bg-ground', ({ textContent }) => textContent);
  await expect.poll(file).toContain('About');
  await press(page, 'Collapse sidebar');
  await press(page, 'Expand sidebar');
  await page.waitForSelector('section[aria-label="Agents"] ::-p-text(Mika)');
  // Read once, without polling: the file has to be there still at the moment the list is back, not
  // to be loaded again later.
  expect(await file()).toContain('About');
});
