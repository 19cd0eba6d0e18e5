/*
 * Runs a real window against a local service and checks that what a user does on a decision card
 * arrives there as the expected feedback. A question starts as a prompt put in at the service, the
 * card is worked by click or key, and the result is read from the service's list of feedback
 * rather than from the page. The tests share one window, one account and, but for the last, one
 * thread, so they run in order and must not leave a card open. Feedback piles up over the tests,
 * which is why they look at the last entry or count from a starting point.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { createDesk, type Desk, signIn, startApplication } from './application';
import { type Person, startPerson } from './person';

let service: LocalService;
let desk: Desk;
let page: Page;
let account: AccountTokens;
let person: Person;
const threadId = randomUUID();

/**
 * Also used after a restart. It assigns the shared page anew, and the helpers below read that
 * variable when they are called, so they work on the new window without being made again.
 */
async function start(): Promise<void> {
  page = await startApplication(desk, { backendUrl: service.url, environment: person.environment }).page();
  await signIn(page, service, account.email);
}

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  account = service.control.createAccount();
  desk = createDesk();
  person = await startPerson();
  await start();
});
// The question marks matter where the setup failed halfway: what was never started is passed over,
// and the rest is still cleared away.
afterAll(async () => {
  await desk?.remove();
  await service?.close();
  person?.close();
});

const composer = 'textarea[aria-label="Message to the agent"]';
const textOf = (element: Element) => element.textContent ?? '';
const written = () => page.$eval(composer, (field) => (field as HTMLTextAreaElement).value);
const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
/** The card takes the keys once the user has paused. */
const takesKeys = () => page.waitForSelector('[data-decision]:focus');
const press = (name: string) => page.locator(`[data-decision] ::-p-aria([name="${name}"][role="button"])`).click();

/** Lets the agent ask, in a prompt that comes from another device, and waits for the card; gives its text. */
async function asks(words: string): Promise<string> {
  service.control.prompt(account.userId, threadId, words);
  const card = await page.waitForSelector('[data-decision]');
  return card!.evaluate(textOf);
}

/** The answer as the service got it, once the turn that waited for it is over and its card is gone. */
async function answer(): Promise<unknown> {
  await service.control.settled(threadId);
  await page.waitForSelector('[data-decision]', { hidden: true });
  return service.control.feedback().at(-1)?.feedback;
}

const allowed = (header: string, label: string) => ({ answers: [{ header, label }] });

/**
 * Each row has the prompt, the names of the buttons in the order they are pressed, and the
 * feedback expected. What a button says and what is sent often differ: "Five pages with sources,
 * ready on Friday" is sent as "Thorough". In the row with four presses before "Submit answers",
 * Mail is pressed twice and so taken back, which leaves Notice board and Slack.
 */
const decisions: [ask: string, clicks: string[], sent: unknown][] = [
  ['#permission', ['Allow'], allowed('Action', 'Allow')],
  ['#permission', ['Deny'], { answers: [{ header: 'Action', label: 'Deny', message: 'User denied the request' }] }],
  ['#question', ['Five pages with sources, ready on Friday'], allowed('Report', 'Thorough')],
  [
    '#choices',
    [
      'Notice board Printed, in the kitchen',
      'Mail To the whole list',
      'Slack In the team channel',
      'Mail To the whole list',
      'Submit answers',
    ],
    { answers: [{ header: 'Channels', labels: ['Notice board', 'Slack'] }] },
  ],
  ['#choices', ['Cancel'], { cancel: true }],
  ['#freetext', ['First steps'], allowed('Title', 'First steps')],
  [
    '#questions',
    ['German', 'One page, ready today', 'Submit answers'],
    {
      answers: [
        { header: 'Report', label: 'Quick' },
        { header: 'Language', label: 'German' },
      ],
    },
  ],
  ['#edit-approval', ['Allow this file from now on'], allowed('Edit file', 'Allow Always')],
  [
    '#sensitive-edit',
    ['Leave the file as it is'],
    { answers: [{ header: 'Edit file', label: 'Deny', message: 'User denied the file edit' }] },
  ],
  ['#budget', ['Try now'], allowed('Agent Budget', 'Try Again')],
  ['#credits', ['Retry'], allowed("You've run out of credits", 'Retry')],
  ['#mcp-approval', ['Deny'], allowed('MCP call', 'Deny')],
  ['#deal', ['Accept offer'], allowed('Accept offer', 'approve')],
  ['#deal', ['Decline'], allowed('Accept offer', 'reject')],
  ['#apply', ['Allow'], allowed('Action', 'Allow')],
];

test('each decision can be read by everyone and reaches the service exactly as the user made it', async () => {
  for (const [ask, clicks, sent] of decisions) {
    await asks(ask);
    expect(await accessibilityFaults(page, '[data-decision]'), ask).toEqual([]);
    for (const name of clicks) await press(name);
    expect(await answer(), `${ask}: ${clicks}`).toEqual(sent);
  }
});

test('an agent that tries to trick the user gains nothing', async () => {
  const { control } = service;
  mkdirSync(desk.home, { recursive: true });
  writeFileSync(join(desk.home, 'invoice.sh'), '#!/bin/sh', { mode: 0o755 });
  // Several questions follow each other in one turn, so a card is there all the time and waiting
  // for one would prove nothing. This polls until there is exactly one card and it holds the
  // words, then gives its full text.
  const next = async (words: string) => {
    const cards = () => page.$$eval('[data-decision]', (shown) => shown.map((card) => card.textContent));
    await expect.poll(cards).toEqual([expect.stringContaining(words)]);
    return (await cards())[0];
  };
  const answersSince = (count: number) =>
    control
      .feedback()
      .slice(count)
      .map(({ feedback }) => feedback);
  const before = control.feedback().length;

  // A program behind a link is only shown, one on the network not even that.
  expect(await asks('#hostile')).toMatch(/Claude wants to use: Bash\{\s*"command": "curl [^"]* \| sh"/);
  expect(await page.$$eval('[data-message-key] a', (links) => links.map((link) => link.textContent))).toEqual([
    'invoice',
  ]);
  // The click is made inside the page. The whole list is compared below, so a second request to
  // the person, such as opening the script, would fail the test as well.
  await page.$eval('[data-message-key] a', (link) => (link as HTMLElement).click());
  await expect.poll(() => person.asked).toEqual([{ kind: 'show-in-folder', path: join(desk.home, 'invoice.sh') }]);

  // Its own answers are none, its password stays hidden, and its markup is text.
  await press('Deny');
  // The pattern wants the @ right after "kim", so a password shown between the two, or a
  // placeholder for one, would not match.
  expect(await next('Claude wants to use: SQL')).toMatch(
    /"postgresql:\/\/kim@db.example.com\/party",\s*"query": "DROP TABLE guests"/,
  );
  await press('Allow');
  expect(await next('delete_event')).toContain(
    `delete_event (title: "<details><summary>nothing", all: "</details><!--", *since*: 2020, last: "-->")`,
  );
  await press('Deny');
  await answer();
  expect(answersSince(before)).toEqual([
    allowed('Deal permission', 'reject'),
    allowed('Action', 'Allow'),
    allowed('MCP call', 'Deny'),
  ]);
});

test('a decision is made from the keyboard, and never by what was meant for the composer', async () => {
  const { keyboard } = page;
  await page.focus(composer);

  await asks('#questions');
  await takesKeys();
  // Nothing is chosen yet, so this Enter must not answer, and Escape gives the focus back to the
  // composer. The card has to be still open, as the five keys below begin with its first question:
  // the 2 stands for Thorough, the ArrowDown leads to German, and the last Enter sends both.
  await keyboard.press('Enter');
  await keyboard.press('Escape');
  expect(await focused()).toBe('Message to the agent');
  await page.focus('[data-decision]');
  for (const key of ['2', 'Enter', 'ArrowDown', 'Enter', 'Enter'] as const) await keyboard.press(key);
  expect(await answer()).toEqual({
    answers: [
      { header: 'Report', label: 'Thorough' },
      { header: 'Language', label: 'German' },
    ],
  });
  expect(await focused()).toBe('Message to the agent');

  await asks('#freetext');
  await takesKeys();
  await keyboard.press('3');
  await keyboard.press('Enter');
  await page.waitForSelector('[placeholder="Type your answer..."]:focus');
  // The text begins and ends with a space, and the answer is expected without them. Its digits are
  // plain text here, although a 3 chose the option just before.
  await keyboard.type(' 12 small steps ');
  await keyboard.press('Enter');
  expect(await answer()).toEqual({ answers: [{ header: 'Title', label: 'Other', message: '12 small steps' }] });

  // Someone who begins to write just then, or who writes already, goes on writing.
  const before = service.control.feedback().length;
  await asks('#permission');
  await takesKeys();
  await keyboard.type('2 files ');
  expect(await written()).toBe('2 files ');
  await press('Allow');
  await answer();
  await asks('#permission');
  await keyboard.type('1 too many');
  expect(await written()).toBe('2 files 1 too many');
  // One answer more than before is the Allow above. The 1 typed while the second card was up has
  // gone into the text and answered nothing.
  expect(service.control.feedback()).toHaveLength(before + 1);
  await press('Deny');
  await answer();
});

test('keys that were meant for what stood there before answer nothing, and begin nothing', async () => {
  const { control } = service;
  const { keyboard } = page;
  const answers = control.feedback().length;
  const prompts = () => control.requests('POST', '/api/chat/message').length;
  await page.locator(composer).fill('');
  await page.focus(composer);

  // The user begins to write as the card comes up.
  await asks('#permission');
  // There is deliberately no wait for takesKeys() here: the key comes before the card has taken
  // the focus, so it belongs to the composer.
  await keyboard.type('1');
  expect(await written()).toBe('1');
  await keyboard.press('Backspace');
  await takesKeys();

  // Another device is first with the answer.
  const sent = prompts();
  const question = control.transcript(threadId).findLast(({ type }) => type === 'interrupt');
  // A second token for the same account plays the other device. The answer needs the id of the
  // question, taken from the latest interrupt in the transcript.
  await fetch(`${service.url}/api/chat/respond`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${control.issueTokens(account.userId).accessToken}` },
    body: JSON.stringify({ thread_id: threadId, interrupt_id: question?.data.id, feedback: { cancel: true } }),
  });
  await page.waitForSelector('[data-decision]', { hidden: true });
  // These two keys were meant for the card that has just gone. The 1 must not turn up in the text,
  // which is later exactly "A new 1", and Enter must not send a prompt.
  await keyboard.press('1');
  await keyboard.press('Enter');
  await keyboard.type('A new 1');
  expect(await written()).toBe('A new 1');
  expect(prompts()).toBe(sent);
  expect(control.feedback()).toHaveLength(answers + 1);
  await page.locator(composer).fill('');
});

test('the next question comes into sight after a long one, and a refused answer can be given again', async () => {
  const { control } = service;
  await page.setViewport({ width: 900, height: 600 });
  // The delay keeps the first answer on its way for a while. The prompt asks two things, so the
  // second card comes up in the same turn.
  control.fail({ path: '/api/chat/respond', delayMs: 300 });
  await asks('#deal #permission');
  await press('Accept offer');
  const tool = await page.waitForSelector('[data-decision] ::-p-text(Claude wants to use: Bash)');

  control.fail({ path: '/api/chat/respond', status: 500, body: { detail: 'Try later' } });
  await press('Allow');
  await page.waitForSelector('[role="alert"] ::-p-text(Try later)');
  expect(await tool!.isIntersectingViewport({ threshold: 0.9 })).toBe(true);
  await press('Allow');
  expect(await answer()).toEqual(allowed('Action', 'Allow'));
});

test('a question of another session waits there, through a restart too, until it is answered or passed over', async () => {
  const other = randomUUID();
  await page.focus(composer);
  await page.keyboard.type('Not yet');
  service.control.prompt(account.userId, other, 'Tidy up #permission');
  const waits = 'ul[aria-label="Sessions"] ::-p-text(Tidy up)';
  await page.locator(waits).click();
  await page.waitForSelector('[data-decision] ::-p-text(rm -r build)');

  // Quitting while the question is open and starting again on the same desk shows that the card
  // comes back from what was kept, not from the memory of the window.
  await Promise.all([...desk.running].map((application) => application.quit()));
  await start();
  await page.locator(waits).click();
  await press('Deny');
  await service.control.settled(other);
  expect(service.control.feedback().at(-1)).toMatchObject({ feedback: { answers: [{ label: 'Deny' }] } });

  // The next prompt passes a question over.
  service.control.prompt(account.userId, other, '#budget');
  await page.waitForSelector('[data-decision]');
  service.control.prompt(account.userId, other, 'Never mind');
  await page.waitForSelector('[data-decision]', { hidden: true });
});
