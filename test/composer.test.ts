/*
 * Drives the composer and the transcript through the application's own page, against a local
 * service that `service.control` steers. One service lasts for the whole run, while each test gets
 * a fresh desk, application, page and `talk`. A test seeds an account and a thread, signs in,
 * waits for the transcript and then acts by keyboard, mouse or DevTools. Results are read through
 * `talk`: `shows` polls until the text fits, while a plain `expect` looks once and therefore comes
 * only after something else has been waited for. Failures set on the control belong to the shared
 * service, so they are cleared after each test.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ElementHandle, Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { type Application, createDesk, type Desk, press as pressOn, signIn, startApplication } from './application';
import { conversationPage, isTaken, shows } from './conversation-page';

let service: LocalService;
let desk: Desk;
let application: Application;
let page: Page;
let talk: ReturnType<typeof conversationPage>;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});
afterAll(() => service.close());

// The order follows what each step needs: the application is started on the desk, the page comes
// from the application, and `talk` is bound to that one page and has to be made anew with it.
beforeEach(async () => {
  desk = createDesk();
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
  talk = conversationPage(page);
});
afterEach(async () => {
  // The service outlives the test. A failure set with endless `times` would still meet the next
  // test's requests if its own test broke off before clearing it.
  service.control.clearFailures();
  // The application runs on the desk, so it quits before the desk is removed.
  await application.quit();
  await desk.remove();
});

/**
 * Reads `page` when it is called, so it acts on the page of the test that is running.
 */
const press = (name: string) => pressOn(page, name);

test('files go with a prompt, and a refused one holds it back until it is removed', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const threadId = control.seedThread(userId, { title: 'Invoices', messages: 2 });
  await signIn(page, service, email);
  await shows(talk.transcript).toContain('Answer ');
  mkdirSync(desk.home, { recursive: true });
  const file = join(desk.home, 'march.pdf');
  writeFileSync(file, 'paid');
  // `uploadFile` needs a handle typed as an input, which `page.$` does not promise for this
  // selector. The handle is used again near the end of the test, so the same input element has to
  // stay in the page.
  const picker = (await page.$('input[type="file"]')) as ElementHandle<HTMLInputElement>;

  // Set without `times`, and spent by the next upload: the later ones in this test succeed
  // although nothing clears it.
  control.fail({ path: /attachments\/upload/, status: 413, body: 'Too large for this plan' });
  await picker.uploadFile(file);
  await shows(talk.attachments).toContain('Too large for this plan');
  // The Enter in `write` is refused, and the text stays in the composer. Nothing is typed again
  // before the Enter that finally sends it with two files.
  await talk.write('Sort these');
  await shows(talk.errors).toContain('Remove failed attachments before sending.');
  await press('Remove march.pdf');
  await shows(talk.errors).toBe('');
  // DevTools takes drag positions in page coordinates, so the drop is aimed at the clickable point
  // of the textarea.
  const { x, y } = await (await page.$('textarea'))!.clickablePoint();
  const devtools = await page.createCDPSession();
  // A drop counts only after the drag has entered and moved over the target, so the three events
  // go in this order.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files: [desk.home], dragOperationsMask: 1 };
    // DevTools takes paths from the disk, which lets a real folder be dropped. A `File` made by a
    // script, as used further down, cannot stand for a folder.
    await devtools.send('Input.dispatchDragEvent', { type, x, y, data });
  }
  await shows(talk.attachments).toContain('Folders cannot be attached.');
  // The refused folder is listed like the refused file before it, and would hold back the prompt
  // in the same way.
  await press('Remove home');

  // Runs inside the page, where `File` and `DataTransfer` exist. Both events bubble and can be
  // cancelled, as real ones do, so a handler on a surrounding element gets them too.
  await page.$eval('textarea', (field) => {
    const files = new DataTransfer();
    files.items.add(new File(['paid'], 'april.csv'));
    field.dispatchEvent(new DragEvent('drop', { dataTransfer: files, bubbles: true, cancelable: true }));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['paid'], 'may.png'));
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  // Matches entries without a spinner, which are no longer uploading. Both have to get there
  // first, since a prompt is refused while a file is on its way.
  const uploaded = 'ul[aria-label="Attachments"] li:not(:has(.animate-spin))';
  await expect.poll(() => page.$$eval(uploaded, ({ length }) => length)).toBe(2);
  await page.keyboard.press('Enter');
  await control.settled(threadId);
  // Rows are joined by line breaks and `.` does not match one, so both names must stand in the
  // same row, in the order in which they were added.
  await shows(talk.transcript).toMatch(/april\.csv.*may\.png/);
  await shows(talk.attachments).toBe('');

  // A file that is still on its way is no reason to stop the agent.
  await talk.write('#wait');
  await page.waitForSelector('::-p-aria([name="Stop session"])');
  // Keeps the upload waiting until the returned function is called, so the Enter below surely
  // falls into that time.
  const upload = control.hold({ path: /attachments\/upload/ });
  await picker.uploadFile(file);
  await page.waitForSelector('ul[aria-label="Attachments"]');
  // The composer has no text now, and Enter would stop the running turn if there were no
  // attachment. With one still uploading it has to complain instead.
  await page.keyboard.press('Enter');
  await shows(talk.errors).toContain('Wait for file uploads to finish before sending.');
  upload();
  control.release(threadId);

  // Alt is held by hand around the M and must be let go again, or it would apply to every later
  // key on this page.
  await page.keyboard.down('Alt');
  await page.keyboard.press('KeyM');
  await page.keyboard.up('Alt');
  await page.waitForSelector('::-p-aria([name="Change permission mode: Auto Approval"])');
});

test('a conversation gets access to folders, works in one of them and gives one back', async () => {
  const { control } = service;
  const { email, userId, accessToken } = control.createAccount();
  const other = control.seedThread(userId, { title: 'Elsewhere' });
  // Links the folder to the other thread, past the window. For "Garden" it is then a known folder
  // that can be offered but is not linked yet.
  await fetch(`${service.url}/api/chat/thread/${other}/workspaces`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ workspace_path: '/srv/plans', machine_id: 'shed', machine_name: 'Shed' }),
  });
  const threadId = control.seedThread(userId, { title: 'Garden', messages: 2 });
  await signIn(page, service, email);
  // The account has two threads, so the one under test is opened by name.
  await page.locator('ul[aria-label="Sessions"] ::-p-text(Garden)').click();
  await shows(talk.transcript).toContain('Answer ');
  const linked = () => talk.textOf('ul[aria-label="Available In This Conversation"] li');

  await press('Manage project access for this conversation');
  await press('Shed 1 project');
  // Only a POST fails, so reading the list of folders still works while the dialog is open.
  control.fail({ method: 'POST', path: /workspaces/, status: 409, body: { detail: 'Shed is being moved.' } });
  await press('/srv/plans offline');
  await shows(() => talk.textOf('[role="dialog"] [role="alert"]')).toBe('Shed is being moved.');
  // The same button is pressed again: the refusal was spent on the first press, and the folder
  // must still be on offer after it.
  await press('/srv/plans offline');
  await shows(linked).toContain('/srv/plans');
  expect(await talk.errors()).toBe('');
  // The count went from 1 to 0, because the machine's one folder has moved to the linked ones.
  await press('Shed 0 projects');
  await page.locator('input[placeholder="/path/to/folder"]').fill('/srv/seeds');
  await page.keyboard.press('Enter');
  await shows(linked).toContain('/srv/seeds');
  // The folder linked last stands last, so this is the button of `/srv/seeds`. Pressing it makes
  // that folder the one to work in, which `aria-current` then shows.
  await page.locator('ul[aria-label="Available In This Conversation"] li:last-child button').click();
  await page.waitForSelector('li:last-child [aria-current] ::-p-text(/srv/seeds)');
  await press('Remove project access from this conversation: /srv/plans');
  await shows(linked).not.toContain('/srv/plans');
  // The last choice of a folder must have been sent for "Garden" and not for the other thread,
  // which had a folder of its own.
  expect(control.requests('POST', /workspaces\/select/).at(-1)?.path).toContain(threadId);
});

test('whoever stands at the top can read on, however they came there', async () => {
  const { email, userId } = service.control.createAccount();
  service.control.seedThread(userId, { title: 'A long day', messages: 200 });
  await signIn(page, service, email);
  await shows(talk.transcript).toContain('Answer 200');
  const view = (await page.$('section[aria-label="Transcript"]'))!;
  // Not by the reader's hand, and right after the view was led to its end.
  await view.evaluate(async (area) => {
    dispatchEvent(new Event('resize'));
    // The resize may lead the view to its end over several frames, so the top is set again in each
    // of 20 frames instead of once.
    for (let frames = 0; frames < 20; frames++) {
      area.scrollTop = 0;
      await new Promise(requestAnimationFrame);
    }
  });
  // The wheel turns whatever lies under the mouse, so the mouse has to be over the transcript
  // first.
  await view.hover();
  // At the top a turn upwards cannot change `scrollTop`, so no scroll event follows. The older
  // messages have to be loaded all the same.
  await page.mouse.wheel({ deltaY: -100 });
  await shows(talk.transcript).toContain('Prompt 99\n');
});

test('a window that is taller than a page of messages loads the next one by itself', async () => {
  const { email, userId } = service.control.createAccount();
  service.control.seedThread(userId, { title: 'Short lines', messages: 120 });
  // Set before signing in, so the transcript is this tall from its first messages on and offers
  // nothing to scroll.
  await page.setViewport({ width: 900, height: 6000 });
  await signIn(page, service, email);
  // The line break matters: without it a transcript that begins with "Prompt 101" would match too.
  await shows(talk.transcript).toMatch(/^Prompt 1\n/);
});

test('older messages come in front of what is being read, which stays where it is', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const threadId = control.seedThread(userId, { title: 'A long story', messages: 400 });
  await signIn(page, service, email);
  await shows(talk.transcript).toContain('Answer ');
  const view = await page.$('section[aria-label="Transcript"]');
  // Pixels left below the visible part: with a height of 5000, 4400 scrolled and 600 visible, it
  // is 0. `scrollTop` can be a fraction, hence the rounding.
  const toEnd = () => view!.evaluate((area) => Math.round(area.scrollHeight - area.scrollTop - area.clientHeight));
  await expect.poll(toEnd).toBe(0);

  /** How far each row in sight has moved since it was last asked about. */
  const moved = () =>
    view!.evaluate((area) => {
      const { top, bottom } = area.getBoundingClientRect();
      // The last position is kept on the row's element itself, so it lasts from call to call as
      // long as the page keeps that element.
      const rows = [...area.querySelectorAll<HTMLElement & { lastTop?: number }>('[data-message-key]')];
      return rows.flatMap((row) => {
        const place = row.getBoundingClientRect();
        // Rows that are empty or only partly in sight are left out, and keep the position noted
        // for them earlier.
        if (place.height === 0 || place.top < top || place.bottom > bottom) return [];
        // A row noted at 120 and now found at 121 gives 1. The new position replaces the old one,
        // so every call measures from the call before.
        const distance = Math.abs(place.top - (row.lastTop ?? Number.POSITIVE_INFINITY));
        row.lastTop = place.top;
        return distance;
      });
    });
  // Less than 2 pixels passes, which leaves room for rounding in the layout.
  const expectNothingMoved = async () => expect(Math.max(...(await moved()))).toBeLessThan(2);
  const letGo = control.hold({ path: /events_page/ });
  await view!.hover();
  // How many turns lead to the top depends on the height of the rows, so the wheel goes on until
  // the notice appears. The held request keeps it there.
  while (!(await page.$('::-p-text(Loading older messages...)'))) await page.mouse.wheel({ deltaY: -600 });
  // The wheel's last turn may still have its effect.
  await expect.poll(async () => Math.max(...(await moved()))).toBe(0);
  letGo();
  await page.waitForSelector('::-p-text(Loading older messages...)', { hidden: true });
  await expectNothingMoved();

  // What the agent says meanwhile moves nothing; what the user says leads to the end.
  control.prompt(userId, threadId, 'Go on #text');
  await shows(talk.transcript).toContain('Here is a plain answer');
  await expectNothingMoved();
  // Written any sooner it would wait above the composer, and lead nowhere.
  await page.waitForSelector('::-p-aria([name="Stop session"])', { hidden: true });
  // `write` waits for a focused textarea, and the wheel has not given it the focus.
  await page.focus('textarea');
  await talk.write('And then?');
  await expect.poll(toEnd, { timeout: 10_000 }).toBeLessThan(3);
});

test('what was said before can still be loaded once the user has written on without it', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const threadId = control.seedThread(userId, { title: 'Garden', messages: 4 });
  await signIn(page, service, email);
  await shows(talk.transcript).toContain('Prompt 1');
  // The page has read it by now, and asks again when it starts anew.
  control.fail({ path: `/api/conversations/${threadId}/events_page`, status: 500, times: Number.POSITIVE_INFINITY });
  await page.reload();
  await page.locator('::-p-text(Garden)').click();
  await talk.see('This conversation could not be loaded');
  control.clearFailures();
  await page.focus('textarea');
  // Sent while the history is still missing, so the transcript holds the new prompt before it
  // holds the old ones.
  await talk.write('Water it');
  await control.settled(threadId);
  await page.locator('section[aria-label="Transcript"] ::-p-text(Try again)').click();
  // The `s` flag lets `.` run across rows: the history must begin at its first prompt and stand
  // before what was written without it.
  await shows(talk.transcript).toMatch(/^Prompt 1\n.*Water it/s);
});

test('a prompt that is taken back on its way never reaches the agent', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const threadId = control.seedThread(userId, { title: 'Cake', messages: 2 });
  await signIn(page, service, email);
  await shows(talk.transcript).toContain('Answer ');
  await talk.write('#wait');
  await page.waitForSelector('::-p-aria([name="Stop session"])');
  // Set only once the first turn is running, because the prompt of that turn goes to the same
  // path.
  const letGo = control.hold({ path: '/api/chat/message' });
  await talk.write('Order the cake');
  await press('Cancel queued message: Order the cake');
  // The cancelling has reached the service while the prompt itself is still held, so it has
  // overtaken what it cancels.
  await expect.poll(() => control.requests('POST', /cancel-queued/)).toHaveLength(1);
  expect(await talk.queue()).toContain('Order the cake');
  letGo();
  await shows(talk.queue).toBe('');
  control.release(threadId);
  // Once the running turn has ended, a prompt that had slipped through would have had its chance.
  // The service's own transcript is then searched, not the page.
  await control.settled(threadId);
  expect(JSON.stringify(control.transcript(threadId))).not.toContain('Order the cake');
});

test('what fails says so, and nothing that was written is lost', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const threadId = control.seedThread(userId, { title: 'Letters', messages: 2 });
  await signIn(page, service, email);
  await shows(talk.transcript).toContain('Answer ');
  const picker = (await page.$('input[type="file"]')) as ElementHandle<HTMLInputElement>;
  mkdirSync(desk.home, { recursive: true });
  writeFileSync(join(desk.home, 'letter.txt'), 'Dear Ben');
  await picker.uploadFile(join(desk.home, 'letter.txt'));
  await page.waitForSelector('ul[aria-label="Attachments"] li:not(:has(.animate-spin))');

  control.fail({ path: '/api/chat/message', status: 422, body: { detail: 'This is too long for your plan.' } });
  await talk.write('Answer this letter');
  await talk.see('This is too long for your plan.');
  expect(await talk.draft()).toBe('Answer this letter');
  expect(await talk.attachments()).toContain('letter.txt');
  // Enter alone sends the kept text and file again; nothing is typed or attached anew.
  await page.keyboard.press('Enter');
  await control.settled(threadId);
  await shows(talk.transcript).toMatch(/Answer this letter.*letter\.txt/);

  // The agent works on while nobody can hear it.
  await talk.write('#markdown #wait #text');
  // The service must have the prompt before it goes down, or there would be no turn to work on
  // unheard.
  await isTaken(control, '#markdown #wait #text');
  // The stream of the turn before may still be open, and its end not yet heard.
  await shows(talk.transcript).toContain('A week of small experiments');
  await control.goDown();
  await shows(() => talk.textOf('[role="status"]')).toContain('Connection lost. Reconnecting…');
  await talk.write('And the next one');
  await talk.see("We couldn't connect to Kavu. Check your connection and try again.");
  await shows(talk.draft).toBe('And the next one');
  await control.comeBack();
  // The turn is released only when the application is listening again, so the answer comes over
  // the new stream.
  await control.streamOpened(threadId);
  control.release(threadId);
  await shows(talk.transcript).toContain('Here is a plain answer');

  control.revokeTokens(userId);
  await page.focus('textarea');
  await page.keyboard.press('Enter');
  await talk.see('Your sign-in has ended.');
  await signIn(page, service, email);
  await page.waitForSelector('textarea');
  // The draft has to outlast both the lost connection and signing in again.
  await shows(talk.draft).toBe('And the next one');
  await page.keyboard.press('Enter');
  await shows(talk.transcript).toContain('And the next one');
});
