/** Agents are made, shaped and removed. What somebody types of them is theirs until it is saved, whatever comes between. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { agentsPage, otherDevice } from './agents-page';
import { createDesk, press, signIn, startApplication } from './application';

/**
 * The tests share one service, one account and one window, and each goes on from where the one
 * before it stopped: `myscout` is made in the first, becomes `ranger` in the sixth and is removed
 * in the last. None of them can be moved or run alone.
 */
const desk = createDesk();
let service: LocalService;
let page: Page;
let ada: AccountTokens;

const { field, typed, text, openTab, open, choose, lookAgain } = agentsPage(() => page);
const elsewhere = otherDevice(
  () => service,
  () => ada,
);
/**
 * Goes past the window straight to the service, so it tells what was really saved, not what a form
 * shows. The status is not looked at: for a missing agent the body of the error comes back like
 * any other answer.
 */
const stored = (slug: string) => elsewhere(`/api/agents/${slug}`);

// The service has to be up before the application, which gets its address at the start. Lisbon is
// set so that the clock of the computer differs from the Tokyo time chosen in the schedule test.
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  ada = service.control.createAccount({ name: 'Ada' });
  page = await startApplication(desk, { backendUrl: service.url, environment: { TZ: 'Europe/Lisbon' } }).page();
  await signIn(page, service, ada.email);
  await press(page, 'Agents');
});
afterAll(async () => {
  await desk.remove();
  await service.close();
});

/**
 * Has to be called right before the press it is meant for. The tests count on a single refusal:
 * the same press, made again, goes through.
 */
const refuseNext = (method: string, path: RegExp | string) =>
  service.control.fail({ method, path, status: 503, body: { detail: 'Not now.' } });

test('a new agent waits in its form until it could be made', async () => {
  await press(page, 'New Agent');
  await field('Name').fill('Scout');
  await field('Slug').fill('Main');
  await expect.poll(text).toContain('@main is already used by one of your agents.');
  // Capitals are lowered, and what a handle cannot hold is dropped: "My Scout!" loses its space
  // and its exclamation mark and becomes "myscout".
  await field('Slug').fill('My Scout!');
  expect(await typed('Slug')).toBe('myscout');
  expect(await accessibilityFaults(page)).toEqual([]);
  refuseNext('POST', '/api/agents');
  await press(page, 'Create');
  await expect.poll(text).toContain('Not now.');
  // A reload throws away all that the page holds in memory. The name has to come back from
  // somewhere else, and so does the slug, which is not typed again and yet is the one the agent is
  // stored under.
  await page.reload();
  await press(page, 'Agents');
  await press(page, 'New Agent');
  await expect.poll(() => typed('Name')).toBe('Scout');
  await press(page, 'Create');
  await page.waitForSelector('::-p-aria([name="Persona"][role="tab"])');
  expect(await stored('myscout')).toMatchObject({ name: 'Scout' });
});

test('what is typed outlasts a refused save, another agent, and news from another device', async () => {
  await field('Description').fill('Finds things');
  refuseNext('PATCH', /\/api\/agents\//);
  await press(page, 'Save');
  await expect.poll(text).toContain('Not now.');
  // The other device sends along the `updated_at` it has just read, so its change is accepted. The
  // form in the window still builds on the state before that, and the next save runs into it.
  const { updated_at } = await stored('myscout');
  await elsewhere('/api/agents/myscout', 'PATCH', { name: 'Scout II', description: 'Theirs', updated_at });
  await open('Mika');
  await expect.poll(() => typed('Name')).toBe('Mika');
  // The focus event is what lets the window learn of the change. The agent can then be opened by
  // its new name, and the click waits until the list has it.
  await lookAgain();
  await open('Scout II');
  // Field by field: the name was not touched here, so the other device's "Scout II" is taken over.
  // The description was typed here, so "Finds things" stays, and "Theirs" is just mentioned beside
  // it.
  expect(await typed('Name')).toBe('Scout II');
  expect(await typed('Description')).toBe('Finds things');
  expect(await text()).toContain('This was changed elsewhere meanwhile to Theirs');
  // Once the service says so, too; then it is the user's wish.
  await press(page, 'Save');
  await expect.poll(text).toContain('updated elsewhere');
  // The second press overrides the conflict, yet it may not bring back the old name: the stored
  // agent ends with the name of the other device and the description of this one.
  await press(page, 'Save');
  await expect.poll(text).toContain('Saved');
  expect(await stored('myscout')).toMatchObject({ name: 'Scout II', description: 'Finds things' });
});

test('the persona is saved with the agent, and only where it was changed', async () => {
  await openTab('Persona');
  await field('Soul').fill('Look twice.');
  // Changing tabs takes the Soul field off the screen before anything is saved. Coming back shows
  // that its text does not live in the field alone.
  await openTab('General');
  await openTab('Persona');
  expect(await typed('Soul')).toBe('Look twice.');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press(page, 'Save');
  await expect.poll(text).toContain('Saved');
  const documents = await elsewhere('/api/agents/myscout/docs');
  expect(documents.soul_md.trim()).toBe('Look twice.');
  // Nothing was typed into this document, so it must still have the words it came with. A save
  // that sent all documents, with blanks for those not opened, would fail here.
  expect(documents.identity_md).toContain('Who you are');
});

test('switches take effect by themselves, and the rest of the form does not with them', async () => {
  await openTab('General');
  // Changed but not saved. The budget has to stay at 10 on the service while the two choices on
  // the other tab are stored without a press on Save.
  await press(page, 'Unlimited');
  await openTab('Publicity');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.locator('input[value="public"]').click();
  await page.locator('input[value="per_contact"]').click();
  await openTab('General');
  await expect.poll(() => stored('myscout')).toMatchObject({ is_public: true, thread_mode: 'per_contact' });
  // Read after both switches have arrived, so a budget sent along with them would already show.
  expect((await stored('myscout')).daily_budget_usd).toBe(10);
  await press(page, 'Cancel');
});

test('a schedule keeps the time of its zone, and goes to the agent that is shown', async () => {
  // A handle that is typed but not saved, and that belongs to another agent. The schedule must go
  // to `myscout` all the same, which is why the tasks are asked for under that slug at the end.
  await field('Slug').fill('main');
  await openTab('Schedules');
  await press(page, 'Create schedule');
  await field('Instruction').fill('Say good morning');
  await choose('Timezone', 'Asia/Tokyo');
  // Next year, so that the chosen moment lies ahead on whatever day the test runs.
  const year = String(new Date().getFullYear() + 1);
  await choose('Year', year);
  await choose('Month', '02');
  await choose('Day', '28');
  await choose('Hour', '09');
  await choose('Minute', '00');
  expect(await accessibilityFaults(page)).toEqual([]);
  refuseNext('POST', '/api/schedule');
  // Looked for inside the dialog, since the button that opened it has the same name.
  await page.locator('[role=dialog] button::-p-text(Create schedule)').click();
  await expect.poll(() => page.$eval('[role=dialog]', ({ textContent }) => textContent)).toContain('Not now.');
  await page.locator('[role=dialog] button::-p-text(Create schedule)').click();
  await expect.poll(text).toContain('Say good morning');
  expect(await text()).toMatch(/Execute at .*9:00.*\(Asia\/Tokyo\)/);
  expect(await accessibilityFaults(page)).toEqual([]);
  const { tasks } = await elsewhere('/api/schedule?agent_slug=myscout');
  // Tokyo is nine hours ahead of UTC all year, so 09:00 there is midnight UTC on the same day.
  // Lisbon keeps UTC in February: had the zone been ignored, this would read 09:00.
  expect(new Date(tasks[0].execute_at).toISOString()).toBe(`${year}-02-28T00:00:00.000Z`);
});

test('an agent gets another handle, a copy, and is removed with all that was typed of it', async () => {
  await openTab('General');
  await field('Slug').fill('ranger');
  refuseNext('PATCH', /\/api\/agents\//);
  await press(page, 'Rename');
  await expect.poll(text).toContain('Not now.');
  await press(page, 'Rename');
  // Until the rename is through, this slug answers with an error that has no name in it, so the
  // poll goes on.
  await expect.poll(() => stored('ranger')).toMatchObject({ name: 'Scout II' });
  await expect.poll(text).toContain('@ranger');
  await press(page, 'Agent actions for Scout II');
  await page.locator('::-p-aria([name="Duplicate"][role="menuitem"])').click();
  await expect.poll(() => typed('Slug')).toBe('ranger-copy');
  await press(page, 'Create');
  await expect.poll(() => elsewhere('/api/agents/ranger-copy/docs')).toMatchObject({ soul_md: 'Look twice.' });
  refuseNext('POST', /avatar/);
  await press(page, 'Try a random avatar');
  await expect.poll(text).toContain('Not now.');
  await press(page, 'Try a random avatar');
  await expect.poll(text).not.toContain('Not now.');
  await openTab('Advanced');
  refuseNext('DELETE', /\/api\/agents\//);
  // The refusal is set once, before the loop. The first round meets it and the agent stays, so the
  // second has to press and confirm again; then the view has no agent left to show.
  for (const outcome of ['Not now.', 'Select an agent or create a new one.']) {
    await press(page, 'Delete Agent');
    await press(page, 'Confirm Delete');
    await expect.poll(text).toContain(outcome);
  }
  expect(await stored('ranger-copy')).toMatchObject({ detail: 'Agent not found' });
});

test('whoever opens another agent while a new one is made stays with it', async () => {
  await press(page, 'New Agent');
  await field('Name').fill('Rover');
  await field('Slug').fill('rover');
  // The answer comes a second late, which leaves time to open Mika while the new agent is still
  // being made.
  service.control.fail({ method: 'POST', path: '/api/agents', answerDelayMs: 1000 });
  await press(page, 'Create');
  await open('Mika');
  // Once Rover is in the list, the late answer has arrived. Checking the name earlier would prove
  // nothing.
  await page.waitForSelector('[aria-label="Agents"] li ::-p-text(Rover)');
  expect(await typed('Name')).toBe('Mika');
});

test('an agent that another device removed does not stay chosen for a new session', async () => {
  await elsewhere('/api/agents', 'POST', { slug: 'pim', name: 'Pim' });
  await lookAgain();
  await page.waitForSelector('[aria-label="Agents"] li ::-p-text(Pim)');
  await press(page, 'Projects');
  await press(page, 'New Project');
  await page.locator('button[aria-label^="Choose agent"]').click();
  await page.locator('[role^="menuitem"]::-p-text(Pim)').click();
  await page.waitForSelector('button[aria-label="Choose agent: Pim"]');
  // No focus event follows this time, so the window still has Pim chosen when Send is pressed and
  // finds out by the refusal.
  await elsewhere('/api/agents/pim', 'DELETE');
  await page.locator('textarea[aria-label="What the agent should do"]').fill('Tidy up');
  await press(page, 'Send: Start');
  // Matches as soon as the label no longer ends in Pim, whichever agent or none has taken its
  // place. The prompt must still be there.
  await page.waitForSelector('button[aria-label^="Choose agent"]:not([aria-label$="Pim"])');
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('Tidy up');
  await press(page, 'Agents');
});

test('who removes the last agent can make another one at once', async () => {
  // These are all the agents that the tests before have left: the copy and Pim are gone already.
  // Each has to vanish from the list before the next is removed.
  for (const name of ['Rover', 'Scout II', 'Mika']) {
    await press(page, `Agent actions for ${name}`);
    await page.locator('[role="menuitem"]::-p-text(Remove)').click();
    await press(page, 'Delete Agent');
    await expect.poll(() => page.$eval('[aria-label="Agents"]', ({ textContent }) => textContent)).not.toContain(name);
  }
  await press(page, 'Projects');
  await press(page, 'New Project');
  await page.locator('button::-p-text(New Agent)').click();
  await page.waitForSelector('::-p-aria([name="Create"][role="button"])');
});
