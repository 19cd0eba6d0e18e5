/** Two people and their agents write to each other, each in a window of their own. */
import { join } from 'node:path';
import type { ElementHandle, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { randomNumbers } from '../service/random-numbers';
import { accessibilityFaults } from './accessibility';
import { createDesk, type Desk, press, signIn, startApplication } from './application';

/**
 * The seed stands in the title of the test that uses it, so a failed run can be repeated with the
 * same number. Without the variable it is 1.
 */
const SEED = Number(process.env.KAVU_TEST_SEED ?? 1);

let service: LocalService;
/**
 * The three arrays share their index: 0 is Ada and 1 is Sam.
 */
const desks: Desk[] = [];
const pages: Page[] = [];
const accounts: AccountTokens[] = [];
let ada: Page;
let sam: Page;

/**
 * A body turns the request into a POST; without one it is a GET. The status is not looked at, so a
 * refusal comes back as its parsed body.
 */
const request = async ({ accessToken }: AccountTokens, path: string, body?: object) => {
  const headers = { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' };
  const answer = await fetch(service.url + path, {
    headers,
    ...(body ? { method: 'POST', body: JSON.stringify(body) } : {}),
  });
  return answer.json();
};
const usernameOf = async (account: AccountTokens): Promise<string> =>
  (await request(account, '/api/user/profile')).username;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  // Both windows are set up at the same time, and either may be ready first. Results are therefore
  // stored by index and not pushed, or Ada and Sam could change places.
  await Promise.all(
    ['Ada Byron', 'Sam Reed'].map(async (name, index) => {
      accounts[index] = service.control.createAccount({ name });
      desks[index] = createDesk();
      const page = await startApplication(desks[index], { backendUrl: service.url }).page();
      await signIn(page, service, accounts[index].email);
      await page.waitForSelector('nav[aria-label="Main"]');
      await press(page, 'Messages');
      pages[index] = page;
    }),
  );
  [ada, sam] = pages as [Page, Page];
  service.control.connect(accounts[0]!.userId, accounts[1]!.userId);
});
afterAll(async () => {
  await Promise.all(desks.map((desk) => desk.remove()));
  await service?.close();
});

const open = (page: Page, text: string) =>
  page.locator(`ul[aria-label="Conversations"] button::-p-text(${text})`).click();
/** Who has said what, without the time. */
const messages = (page: Page) =>
  page.$$eval('[data-bubble]', (found) =>
    found.map((bubble) => {
      // The text is cut at the last occurrence of the time, so a message that names the same time
      // keeps it: "You: See you at 12:30" followed by the time 12:30 loses just the final one.
      const text = bubble.textContent!;
      return text.slice(0, text.lastIndexOf(bubble.querySelector('time')!.textContent!)).trim();
    }),
  );
const list = (page: Page) => page.$eval('aside[aria-label="Sidebar"]', ({ textContent }) => textContent);
const draft = (page: Page) => page.$eval('textarea[aria-label="Reply message"]', ({ value }) => value);
/**
 * The keys are added to what the field already holds, as with a real keyboard. Nothing is cleared
 * first, and the tests about drafts depend on that.
 */
const write = async (page: Page, text: string) => {
  await page.locator('textarea[aria-label="Reply message"]').click();
  await page.keyboard.type(text);
};

test('a first message waits for its word, and then both sides read the same', async () => {
  const to = `@${await usernameOf(accounts[0]!)}/main`;
  // The markup in the question must reach both readers as plain characters. If a page rendered it,
  // the tags would be missing from the text compared below.
  await request(accounts[1]!, '/api/a2a/conversations/initiate', { to, message: 'Is there <b>cake</b>? #text' });
  await open(ada, 'cake');
  await ada.waitForSelector('section[aria-label^="Request from"]');
  expect(await accessibilityFaults(ada)).toEqual([]);
  await press(ada, 'Add instructions');
  await ada.keyboard.type('Only about cake');
  // The reload comes right after the typing, with no wait for saving, so the instructions must
  // already be kept by then.
  await ada.reload();
  await ada.locator('nav[aria-label="Main"] button[aria-label^="Messages"]').click();
  await open(ada, 'cake');
  // The instructions come back opened and filled, but the focus belongs to the reply field and not
  // to them.
  const instructions = await ada.waitForSelector('section[aria-label^="Request from"] textarea');
  expect(await instructions!.evaluate((field) => [field.value, document.activeElement?.ariaLabel])).toEqual([
    'Only about cake',
    'Reply message',
  ]);
  await press(ada, 'Hide instructions');
  await press(ada, 'Accept');
  // The two are the question and the agent's answer, which is written once the request is
  // accepted.
  await expect.poll(() => messages(ada)).toHaveLength(2);
  await open(sam, 'plain answer');
  await write(ada, 'One word from me');
  await ada.keyboard.press('Enter');
  // The second message is typed without waiting for the first to be delivered. Both must still
  // arrive in this order.
  await write(ada, 'and another');
  await ada.keyboard.press('Enter');
  expect(await draft(ada)).toBe('');
  const whole = [
    'You: Is there <b>cake</b>? #text',
    'Mika: Here is a plain answer in a few words, written piece by piece so that you can read along.',
    'Ada Byron: One word from me',
    'Ada Byron: and another',
  ];
  await expect.poll(() => messages(sam)).toEqual(whole);
  // Each side reads its own name as "You", so Ada's lines differ from those on Sam's page. The
  // first two belong to Sam and the agent and are skipped.
  expect((await messages(ada)).slice(2)).toEqual(['You: One word from me', 'You: and another']);
  expect(await accessibilityFaults(ada)).toEqual([]);
});

test('what is written stays with its conversation, also when it cannot be sent', async () => {
  service.control.writeTo(accounts[0]!.userId, `@${await usernameOf(accounts[1]!)}`, 'On Friday?');
  await open(ada, 'On Friday');
  // A promise runs its executor at once, so `refuse` is the real resolver before anything is
  // typed. The reply then hangs until it is called, which leaves time to write on.
  let refuse = () => {};
  const restore = service.control.fail({
    method: 'POST',
    path: /\/reply$/,
    until: new Promise((resolve) => {
      refuse = resolve;
    }),
    status: 503,
    times: Number.POSITIVE_INFINITY,
  });
  await write(ada, 'At eight');
  await ada.keyboard.press('Enter');
  await write(ada, 'or nine');
  // One step for each letter of "nine" puts the caret behind "or ". The refused text then returns
  // in front, and "at " typed there gives "or at nine".
  for (const _ of 'nine') await ada.keyboard.press('ArrowLeft');
  refuse();
  await ada.waitForSelector('main [role="alert"]');
  // It comes back in front of what is being written, and the caret stays there.
  await ada.keyboard.type('at ');
  const whole = 'At eight\nor at nine';
  expect([await draft(ada), await messages(ada)]).toEqual([whole, ['You: On Friday?']]);
  const picker = await ada.waitForSelector('main input[type="file"]');
  await (picker as ElementHandle<HTMLInputElement>).uploadFile(join(import.meta.dirname, '../icon.png'));
  const file = 'main [aria-label="Attachments"] ::-p-text(icon.png)';
  await ada.waitForSelector(file);
  // Another conversation must show neither the text nor the file, and both must be back on return.
  await open(ada, 'and another');
  await expect.poll(() => draft(ada)).toBe('');
  expect(await ada.$(file)).toBe(null);
  await open(ada, 'On Friday');
  await expect.poll(() => draft(ada)).toBe(whole);
  await ada.waitForSelector(file);
  restore();
  await press(ada, 'Send reply');
  // The text that came back and the text written after it go out as a single message of two lines.
  await expect.poll(() => messages(ada)).toEqual(['You: On Friday?', `You: ${whole}`]);
  await expect.poll(() => list(sam)).toContain('At eight');
});

test('whoever reads older messages stays there when a new one comes', async () => {
  const { userId } = accounts[0]!;
  const [id] = service.control.seedMessages(userId, 1, 200);
  await open(ada, 'Guest 1');
  await ada.waitForSelector('[data-bubble]::-p-text(Message 200)');
  const history = (await ada.waitForSelector('section[aria-label="Message history"]'))!;
  await history.focus();
  // Each press of Home brings in 50 older messages, so the first bubble goes from 101 to 51 to 1.
  // Waiting for each is needed before the next press. "Message 51" does not contain "Message 1",
  // so the last wait cannot end early.
  for (const oldest of [101, 51, 1]) {
    await ada.keyboard.press('Home');
    await ada.waitForFunction(
      (number) => document.querySelector('[data-bubble]')?.textContent?.includes(`Message ${number}`),
      {},
      oldest,
    );
  }
  // Older messages are added above the reader, which can leave the view below the top. One more
  // press makes sure that the position compared later is 0.
  await ada.keyboard.press('Home');
  const place = () => history.evaluate(({ scrollTop }) => Math.round(scrollTop));
  await expect.poll(place).toBe(0);
  // The reply goes straight to the service in Ada's name, so her page learns of it as if she had
  // written on another device.
  await request(accounts[0]!, `/api/a2a/conversations/${id}/reply`, { content: 'From elsewhere', attachments: [] });
  await expect.poll(async () => (await messages(ada)).at(-1)).toBe('You: From elsewhere');
  await ada.waitForSelector('::-p-aria([name="New messages"][role="button"])', { timeout: 5000 });
  // The position is read after the message and its button have appeared, when a jump to the end
  // would already show.
  expect(await place()).toBe(0);
  await press(ada, 'New messages');
  await ada.waitForFunction(() => {
    const { scrollHeight, scrollTop, clientHeight } = document.querySelector('[aria-label="Message history"]')!;
    // Scroll positions can be fractions of a pixel, so the end counts as reached within 2 pixels.
    return scrollHeight - scrollTop - clientHeight < 2;
  });
});

test('a new chat says whom it is with, and what was written before is for them', async () => {
  const to = `@${await usernameOf(accounts[1]!)}/main`;
  service.control.writeTo(accounts[0]!.userId, to, 'Nobody has read this here');
  await expect.poll(() => list(ada)).toContain('Sam Reed · Mika');
  // Holding the contacts keeps the loading state on screen long enough to be seen. "sam" is typed
  // before there is anything to search and must still apply when the list comes.
  const letGo = service.control.hold({ path: '/api/contacts' });
  await press(ada, 'Start new A2A chat');
  await ada.waitForSelector('textarea[aria-label="Message"]:focus');
  await ada.keyboard.type('Shall we?');
  await ada.locator('::-p-aria([name="To"][role="combobox"])').click();
  await ada.keyboard.type('sam');
  await ada.waitForSelector('[role="status"]::-p-text(Loading agents...)');
  letGo();
  await ada.waitForSelector('[role="option"]::-p-text(Sam Reed · Mika)');
  await ada.keyboard.press('Enter');
  await ada.waitForSelector('::-p-aria([name="To"][role="combobox"])::-p-text(Sam Reed · Mika)');
  expect(await ada.$eval('textarea[aria-label="Message"]', ({ value }) => value)).toBe('Shall we?');
  expect(await accessibilityFaults(ada)).toEqual([]);
  await ada.locator('::-p-aria([name="To"][role="combobox"])').click();
  // The picker is open while this contact is added, and the option must appear without it being
  // opened again.
  service.control.connect(accounts[0]!.userId, service.control.createAccount({ name: 'Bo' }).userId);
  await ada.waitForSelector('[role="option"]::-p-text(Bo · Mika)');
  await ada.keyboard.press('Escape');
});

test(`connections break anywhere, and each message stands once and in one order on both sides (seed ${SEED})`, async () => {
  // The seed fixes which breaks are drawn and how often they strike, but not how they fall in time
  // against the two writers.
  const random = randomNumbers(SEED);
  const { control } = service;
  const { userId } = accounts[0]!;
  const { conversations } = await request(accounts[0]!, '/api/a2a/conversations');
  // The conversation is found by the last message of the first test, so that test must have run.
  const { id } = conversations.find((one: { last_message: string }) => one.last_message === 'and another');
  const kept = () => control.messages(userId, id).map(({ content }) => content);
  // It starts with what the service already holds and then grows by each message that should
  // exist. It is the expectation for the comparison at the end.
  const written = kept();
  await Promise.all([ada, sam].map((page) => open(page, 'and another')));

  /** The other side has it, and the page knows. */
  const isSettled = (page: Page, text: string) =>
    page.$$eval(
      '[data-bubble]',
      (found, end) =>
        found.some(
          (bubble) => bubble.textContent?.includes(end) && !bubble.querySelector('[role="img"][aria-label="Sending"]'),
        ),
      text,
    );
  /** As people do it: what stands in the field again is sent again. */
  const say = async (page: Page, text: string) => {
    // The text is noted once, however often Enter is pressed below. A message delivered twice
    // would therefore show up as one too many.
    written.push(text);
    await write(page, text);
    // Right after Enter the field is empty and the message is not settled, so the poll waits for
    // one of two ends: it is delivered, or its text is back in the field. In the second case Enter
    // sends it again.
    do {
      await page.keyboard.press('Enter');
      await expect.poll(async () => (await isSettled(page, text)) || (await draft(page)) !== '').toBe(true);
    } while ((await draft(page)) !== '');
  };
  const path = `/api/a2a/conversations/${id}`;
  // These are functions so that nothing breaks, and no number is drawn, before one is picked.
  // `random(n)` also serves as an index and stays below n, so `1 + random(3)` means one to three
  // failures. One break answers 200 with a page instead of data, which must not count as sent.
  const breaks = [
    () => control.fail({ path, dropAnswer: true, times: 1 + random(3) }),
    () => control.fail({ path, status: 502, body: '<html>Bad gateway</html>', times: 1 + random(3) }),
    () => control.fail({ method: 'POST', path, status: 200, body: '<html>Sign in to this network</html>' }),
    () => control.fail({ path: '/api/a2a/conversations', answerDelayMs: 300, times: 3 }),
    () => control.cutStreams(),
    () => control.goDown().then(() => control.comeBack()),
  ];
  for (let round = 0; round < 8; round++) {
    // Her agent answers him with what follows the word.
    written.push(`Answer ${round}`);
    // Neither message is awaited yet, so the break falls while both are under way. The `#repeat`
    // part makes the agent give the answer noted above.
    const talk = [say(ada, `Ada ${round}`), say(sam, `Sam ${round} #repeat Answer ${round}`)];
    await breaks[random(breaks.length)]!();
    await Promise.all(talk);
  }
  // A break may have failures left that no request has used up. They would otherwise disturb the
  // comparison below.
  control.clearFailures();

  // Which writer came first in a round is not known, so this compares sorted lists: nothing lost,
  // nothing doubled. The order itself is checked afterwards, against the service's own.
  await expect.poll(() => kept().sort()).toEqual(written.sort());
  // The cut is at the first colon and space, so "You: Ada 3" and "Ada Byron: Ada 3" both become
  // "Ada 3", and later colons stay.
  const shown = async (page: Page) => (await messages(page)).map((line) => line.slice(line.indexOf(': ') + 2));
  for (const page of [ada, sam]) await expect.poll(() => shown(page)).toEqual(kept());
});

test('the next user of the window sees nothing of it', async () => {
  // This is left unsent on purpose: the draft, too, must be gone for the next user.
  await write(sam, 'For nobody else');
  await press(sam, 'Settings');
  await press(sam, 'Sign out');
  await signIn(sam, service, service.control.createAccount({ name: 'Eve' }).email);
  await sam.waitForSelector('nav[aria-label="Main"]');
  await press(sam, 'Messages');
  await sam.waitForSelector('aside ::-p-text(No conversations yet)');
  await press(sam, 'Start new A2A chat');
  await sam.waitForSelector('textarea');
  expect(await sam.$eval('body', ({ textContent }) => textContent)).not.toMatch(/Ada|Answer|For nobody/);
});

test('without the service the list stays', async () => {
  // The service is gone from here on, so no test that needs it can follow. The conversation opened
  // before still shows its two messages, while one not opened from the list until now can only
  // report the failure.
  await service.close();
  await open(ada, 'At eight');
  await expect.poll(() => messages(ada)).toHaveLength(2);
  await open(ada, 'Sam Reed · Mika');
  await ada.waitForSelector('main ::-p-text(The messages could not be loaded)');
  expect(await list(ada)).toContain('Guest 1');
});
