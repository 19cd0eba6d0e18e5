/** How a new user comes to talk with an agent, in the real window. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ElementHandle, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import { createDesk, type Desk, press as pressOn, signIn, startApplication, startSession } from './application';
import { conversationPage, isTaken, shows } from './conversation-page';

let service: LocalService;
let desk: Desk;
// One desk serves both applications of the test, so the second one finds what the first has left
// there.
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  desk = createDesk();
});
afterAll(async () => {
  await desk.remove();
  await service.close();
});

test('one line is enough to begin, and everything is there again the next day', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount({ name: 'Ada' });
  const evening = startApplication(desk, { backendUrl: service.url });
  let page: Page = await evening.page();
  let talk = conversationPage(page);
  // `page` is read at each call, while `talk` is bound to the page it was made with. That is why
  // `talk` is made again after the restart.
  const press = (name: string) => pressOn(page, name);
  const isWorking = (hidden = false) => page.waitForSelector('::-p-aria([name="Stop session"])', { hidden });

  // An agent and a folder are chosen already.
  await signIn(page, service, email);
  await page.waitForSelector('::-p-aria([name="Choose agent: Mika"])');
  await page.waitForSelector('button[aria-label^="Choose folder: …"]');
  const first = 'Find a name for the boat #think #wait #text';
  await startSession(page, first);
  await shows(talk.transcript).toContain('Find a name for the boat');
  await isWorking();
  // Once the prompt is taken, the service has a thread for it. It is the one that is executing,
  // and its id is needed to release the turn.
  await isTaken(control, first);
  const { threadId } = control.threads(userId).find(({ isExecuting }) => isExecuting)!;

  // What waits stands in one place, can be taken back, and joins the transcript in its turn.
  mkdirSync(desk.home, { recursive: true });
  writeFileSync(join(desk.home, 'boat.png'), 'a boat');
  await ((await page.$('input[type="file"]')) as ElementHandle<HTMLInputElement>).uploadFile(
    join(desk.home, 'boat.png'),
  );
  await page.waitForSelector('ul[aria-label="Attachments"] li:not(:has(.animate-spin))');
  await talk.write('Paint it like this');
  await talk.write('Paint it green');
  // Entries are joined by line breaks, and the first one carries its number of files. The exact
  // match also fixes their order.
  await shows(talk.queue).toBe('Paint it like this· 1 file\nPaint it green');
  // Looked at once, without polling: the queue is already shown, so a prompt put in both places
  // would be seen here.
  expect(await talk.transcript()).not.toContain('Paint');
  await press('Cancel queued message: Paint it green');
  await shows(talk.queue).toBe('Paint it like this· 1 file');
  control.release(threadId);
  await shows(talk.transcript).toMatch(/Here is a plain answer.*Paint it like this.*boat\.png/s);
  await control.settled(threadId);
  await shows(talk.queue).toBe('');

  // A failed turn leaves the next prompt waiting until the user tries again.
  await talk.write('#wait #error');
  await isWorking();
  await talk.write('And the sails?');
  await shows(talk.queue).toBe('And the sails?');
  // The waiting prompt must have reached the service before the turn is let go to fail. Otherwise
  // it could arrive after the failure and would not be waiting through it.
  await isTaken(control, 'And the sails?');
  control.release(threadId);
  await press('Try queued messages again: And the sails?');
  await isWorking();
  control.release(threadId);
  await control.settled(threadId);
  await shows(talk.transcript).toContain('And the sails?');

  await talk.write('Ask the harbour too #wait');
  // Comes right after the Enter in `write`, as in a double press, and must not stop the turn that
  // has just begun.
  await page.keyboard.press('Enter');
  // `release` returns nothing, so `??` goes on to the transcript. Each look releases again,
  // because the turn may not have been waiting yet at the first one. "That is done" directly below
  // the prompt shows that the turn ran to its end.
  await expect.poll(() => control.release(threadId) ?? talk.transcript()).toMatch(/harbour too #wait\n+That is done/);
  await talk.write('And the weather #wait');
  await isWorking();
  // Enter alone stops, but not as the second half of a double press.
  await expect
    .poll(() => page.keyboard.press('Enter').then(() => page.$('::-p-aria([name="Stop session"])')))
    .toBeNull();

  await press('Change permission mode: Auto Approval');
  await page.locator('::-p-aria([role="menuitemcheckbox"]) ::-p-text(Ask Permission)').click();
  await page.waitForSelector('::-p-aria([name="Change permission mode: Ask Permission"])');
  // Kept to be compared word for word with what the next application shows.
  const before = await talk.transcript();
  control.seedThread(userId, { title: 'A long story', messages: 300 });
  expect(await evening.quit()).toBe(0);

  const morning = startApplication(desk, { backendUrl: service.url });
  page = await morning.page();
  talk = conversationPage(page);
  // Without a keyring in the environment the sign-in is not expected to last, so it is repeated.
  if (!process.env.KAVU_TEST_KEYRING) await signIn(page, service, email);
  const open = (title: string) => page.locator(`ul[aria-label="Sessions"] ::-p-text(${title})`).click();
  await open('A long story');
  await talk.see('Answer 300');
  await page.focus('section[aria-label="Transcript"]');
  // Home leads to the top of what is loaded so far, and older messages then come in above it. The
  // key is pressed at each look until the first prompt is there.
  await expect.poll(() => page.keyboard.press('Home').then(talk.transcript)).toMatch(/^Prompt 1\n/);
  // A session is called after what was asked last.
  await open('And the weather');
  await shows(talk.transcript).toBe(before);
  await page.waitForSelector('::-p-aria([name="Change permission mode: Ask Permission"])');
});
