/** What someone has written is theirs until they send or save it, whatever becomes of the window. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import {
  type Application,
  createDesk,
  type Desk,
  type PageScope,
  press,
  signIn,
  startApplication,
} from './application';
import { conversationPage, shows } from './conversation-page';
import { connectOtherComputer } from './other-computer';

let service: LocalService;
let desk: Desk;
let application: Application;
let page: Page;
let talk: ReturnType<typeof conversationPage>;
let ann: AccountTokens;
let partyId: string;

/**
 * Starts the application on the same desk again and renews all three variables, because a page
 * from before a quit or a crash is of no use afterwards. Whatever is found again after open() was
 * therefore kept outside the old window.
 */
const open = async () => {
  application = startApplication(desk, { backendUrl: service.url });
  page = await application.page();
  talk = conversationPage(page);
};
const choose = (title: string) => page.locator(`ul[aria-label="Sessions"] ::-p-text(${title})`).click();
/**
 * Types into the field as it is, so new words join those already there. Where a test wants to
 * replace the text it uses fill() instead.
 */
const type = async (text: string) => {
  await page.locator('section[aria-label="Conversation"] textarea').click();
  await page.keyboard.type(text);
};

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  ann = service.control.createAccount();
  partyId = service.control.seedThread(ann.userId, { title: 'Party', messages: 2 });
  for (const title of ['Garden', 'Invoices']) service.control.seedThread(ann.userId, { title, messages: 2 });
  desk = createDesk();
  await open();
  await signIn(page, service, ann.email);
});
afterAll(async () => {
  await application?.quit();
  await desk?.remove();
  await service?.close();
});

test('prompts and their files are there again after a reload, a crash and another user', async () => {
  await choose('Garden');
  // A press on what is open already leads to its field, too.
  await choose('Garden');
  // There is no click into the field before this. The letters arrive there because the second
  // press on Garden has put the focus in it.
  await page.keyboard.type('Water the');
  const picker = (await page.waitForSelector('fieldset input[type="file"]'))!;
  // The file is made in the page, so nothing is needed on disk. Setting the files from a script
  // fires no event, so the change has to be announced by hand, and it bubbles to reach a listener
  // further up.
  await picker.evaluate((field) => {
    const files = new DataTransfer();
    files.items.add(new File(['roses'], 'beds.txt'));
    (field as HTMLInputElement).files = files.files;
    field.dispatchEvent(new Event('change', { bubbles: true }));
  });
  // An attachment without the spinner is ready. Leaving the session earlier would test an
  // unfinished one instead.
  await page.waitForSelector('ul[aria-label="Attachments"] li:not(:has(.animate-spin))');
  await choose('Invoices');
  await type('Pay the printer');
  await page.reload();
  await choose('Garden');
  await shows(talk.draft).toBe('Water the');
  await shows(talk.attachments).toContain('beds.txt');
  await type(' roses');
  const kept = () => page.evaluate(() => (globalThis as PageScope).desktopBridge.drafts.read());
  // A killed application can't save anything more, so the test first makes sure that the last word
  // has reached the store. The reload above gets no such wait: "Pay the printer" has to survive it
  // right after the last key.
  await expect.poll(async () => JSON.stringify(await kept())).toContain('roses');
  await application.kill();
  await open();
  await choose('Garden');
  await shows(talk.draft).toBe('Water the roses');
  await choose('Invoices');
  await shows(talk.draft).toBe('Pay the printer');
  // What has been sent doesn't come back.
  await page.keyboard.press('Enter');
  await shows(talk.transcript).toContain('Pay the printer');
  await press(page, 'New Project');
  await page.keyboard.type('Build a shed');
  await page.reload();
  await shows(talk.draft).toBe('Build a shed');

  // Without its session the reloaded page asks for a sign-in. The newcomer must find an empty
  // field, and Ann her own drafts once she is back, so drafts belong to an account and not to the
  // window.
  await page.evaluate(() => (globalThis as PageScope).desktopBridge.auth.clearSession());
  await page.reload();
  await signIn(page, service, service.control.createAccount().email);
  await page.waitForSelector('section[aria-label="Conversation"] textarea');
  expect(await talk.draft()).toBe('');
  await signIn(page, service, ann.email);
  await shows(talk.draft).toBe('Build a shed');
  await choose('Garden');
  await shows(talk.draft).toBe('Water the roses');
  // Invoices is found here by the prompt that was sent in it. Its field is empty because sending
  // has used up the draft.
  await choose('Pay the printer');
  await shows(talk.draft).toBe('');
});

test('an answer in own words waits with its question, and sends nothing by itself', async () => {
  const field = '[placeholder="Type your answer..."]';
  const answer = () => page.$$eval(field, (fields) => fields.map((one) => (one as HTMLInputElement).value));
  service.control.prompt(ann.userId, partyId, 'Party #freetext');
  await choose('Party');
  await page.locator('button[data-choice]::-p-text(Other)').click();
  await page.locator(field).fill('Late summer');
  await choose('Garden');
  await expect.poll(answer).toEqual([]);
  await page.reload();
  await choose('Party');
  await expect.poll(answer).toEqual(['Late summer']);
  // The words come back without the focus, so a key pressed after the reload doesn't end up in an
  // answer by accident.
  expect(await page.$(`${field}:focus`)).toBeNull();
  await press(page, 'Submit answers');
  await service.control.settled(partyId);
  expect(service.control.feedback().at(-1)).toMatchObject({ feedback: { answers: [{ message: 'Late summer' }] } });
  const kept = () => page.evaluate(() => (globalThis as PageScope).desktopBridge.drafts.read());
  await expect.poll(async () => JSON.stringify(await kept())).not.toContain('Late summer');
  expect(await talk.draft()).toBe('');

  // Another device answers while the user writes, and then while the answer is on its way.
  const answerElsewhere = async () => {
    const question = service.control.transcript(partyId).findLast((event) => event.type === 'interrupt');
    await fetch(`${service.url}/api/chat/respond`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${service.control.issueTokens(ann.userId).accessToken}` },
      body: JSON.stringify({ thread_id: partyId, interrupt_id: question?.data.id, feedback: { cancel: true } }),
    });
  };
  // Two rounds with the same question. In the first the other device answers while the words are
  // merely written, in the second after they have been submitted. Either way the question is gone,
  // and the words must move to the composer instead of being lost.
  for (const words of ['Early aut', 'Late summer, after all']) {
    service.control.prompt(ann.userId, partyId, 'Party #freetext');
    await page.locator('button[data-choice]::-p-text(Other)').click();
    await page.locator(field).fill(words);
    if (words.startsWith('Late')) {
      const requests = () => service.control.requests('POST', '/api/chat/respond').length;
      const before = requests();
      // Holds back one request, the window's own. The poll below makes sure that it is the one
      // being held before the other device answers, as that answer would otherwise be caught in
      // its place. Letting go then brings the window's answer in too late.
      const letGo = service.control.hold({ path: '/api/chat/respond', times: 1 });
      await press(page, 'Submit answers');
      await expect.poll(requests).toBe(before + 1);
      await answerElsewhere();
      letGo();
    } else await answerElsewhere();
    await shows(talk.draft).toContain(words);
    await service.control.settled(partyId);
  }
  // What came back last stands first, with an empty line between the two.
  expect(await talk.draft()).toBe('Late summer, after all\n\nEarly aut');
  await page.locator('section[aria-label="Conversation"] textarea').fill('');
});

test('a prompt that is sent right before the end arrives, or comes back where the service had no answer', async () => {
  // Looks for the beginning of the title, and the prompts below begin with "Garden" as well, so
  // the session is found even when it is named after what was sent last.
  const conversation = () => service.control.threads(ann.userId).find(({ title }) => title.startsWith('Garden'))!;
  const prompts = () => JSON.stringify(service.control.transcript(conversation().threadId));
  const send = async (text: string) => {
    await choose('Garden');
    await page.locator('section[aria-label="Conversation"] textarea').fill(text);
    await page.keyboard.press('Enter');
    // It has left.
    await expect.poll(() => JSON.stringify(service.control.requests('POST', '/api/chat/message'))).toContain(text);
    await application.quit();
  };
  // The delay is an hour, so the application quits without an answer. The function that comes back
  // ends this, and it is called before the restart so that the next prompt gets through.
  const silence = service.control.fail({ path: '/api/chat/message', delayMs: 3_600_000 });
  await send('Garden: feed the birds');
  silence();
  await open();
  await choose('Garden');
  await shows(talk.draft).toBe('Garden: feed the birds');
  expect(prompts()).not.toContain('birds');
  // This time the service answers as usual. Though the application quits as soon as the request is
  // seen, the prompt is in the transcript, and no copy of it may come back as a draft.
  await send('Garden: mow the lawn');
  expect(prompts()).toContain('lawn');
  await open();
  await choose('Garden');
  await shows(talk.transcript).toContain('lawn');
  expect(await talk.draft()).toBe('');
});

test('a file that is being edited keeps its field whatever agents do, and its text over a restart', async () => {
  const folder = join(desk.folder, 'party');
  const file = join(folder, 'summary.md');
  mkdirSync(folder);
  writeFileSync(file, '# Summary\n');
  const studio = await connectOtherComputer(service, ann, 'studio/party', folder);
  await fetch(`${service.url}/api/chat/thread/${partyId}/workspaces`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${ann.accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ workspace_id: `${ann.userId}/studio/party`, set_current: true }),
  });
  const editor = '#right-panel textarea';
  const typed = () => page.$eval(editor, ({ value }) => value);
  const isFocused = (selector: string) =>
    page.waitForFunction((at) => document.activeElement === document.querySelector(at), {}, selector);
  await choose('Party');
  // The turn stops at #wait until release() is called. That gives time to open the file and begin
  // to write before the other tabs appear in the panel.
  await type('#read:summary.md #wait #panel #local-agent');
  await page.keyboard.press('Enter');
  await page.locator('[data-message-key] button::-p-text(summary.md)').click();
  await press(page, 'Edit');
  await isFocused(editor);
  await page.keyboard.type('Mine');
  service.control.release(partyId);
  await page.waitForSelector('#right-panel [role="tab"]::-p-text(Local Agents)');
  await page.waitForSelector('#right-panel [role="tab"]::-p-text(Sketch)');
  // Typed after the new tabs have come, without another click. "Mine: # Summary" comes out in one
  // piece only if both the focus and the place of the cursor were kept.
  await page.keyboard.type(': ');
  await shows(typed).toMatch(/^Mine: # Summary/);
  // Where the field goes for a moment, the composer doesn't take the letters that follow.
  await page.$eval(editor, (field) => field.blur());
  await page.keyboard.type('x');
  expect(await talk.draft()).toBe('');

  writeFileSync(file, 'Theirs');
  await page.reload();
  await shows(typed).toMatch(/^Mine: # Summary/);
  await isFocused('section[aria-label="Conversation"] textarea');
  // The file has changed on disk since it was opened, so the first Save must fail and leave
  // "Theirs, too" alone. The second press comes after the user has been told, and it overwrites.
  writeFileSync(file, 'Theirs, too');
  await press(page, 'Save');
  await talk.see('Save failed: Somebody else has changed the file.');
  expect(readFileSync(file, 'utf8')).toBe('Theirs, too');
  await press(page, 'Save');
  await page.waitForSelector(editor, { hidden: true });
  expect(readFileSync(file, 'utf8')).toMatch(/^Mine: # Summary/);
  await studio.disconnect();
});
