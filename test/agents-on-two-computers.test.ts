/** One user's agents in two applications at once: what each of them changes stands, and nothing is lost on the way. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { agentsPage, otherDevice } from './agents-page';
import { createDesk, press, signIn, startApplication } from './application';

/**
 * Index 0 is the study and index 1 the laptop, here and in `pages`. Both sign in as Ada to the
 * same service.
 */
const desks = [createDesk(), createDesk()];
let service: LocalService;
let ada: AccountTokens;
let pages: Page[];

/**
 * The pages are handed over as functions because `pages` is filled only in beforeAll; reading it
 * here would throw. The cast is needed since map gives an array and not a pair.
 */
const [study, laptop] = [0, 1].map((at) => agentsPage(() => pages[at]!)) as [Agents, Agents];
type Agents = ReturnType<typeof agentsPage>;
const stored = otherDevice(
  () => service,
  () => ada,
);

// The tests build on each other and on this agent, so they only work in order: Scout becomes Scout
// II in the first, and its handle turns from scout to ranger in the third.
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  ada = service.control.createAccount({ name: 'Ada' });
  pages = await Promise.all(desks.map((desk) => startApplication(desk, { backendUrl: service.url }).page()));
  for (const page of pages) {
    await signIn(page, service, ada.email);
    await press(page, 'Agents');
  }
  await press(pages[0]!, 'New Agent');
  await study.field('Name').fill('Scout');
  await study.field('Slug').fill('scout');
  await press(pages[0]!, 'Create');
  // The tab shows that the agent has been created. Without this wait the laptop could look again
  // too early and find no Scout to open.
  await pages[0]!.waitForSelector('::-p-aria([name="Persona"][role="tab"])');
  await laptop.lookAgain();
  await laptop.open('Scout');
});
afterAll(async () => {
  await Promise.all(desks.map((desk) => desk.remove()));
  await service.close();
});

test('different things that both change stand beside each other', async () => {
  await laptop.field('Name').fill('Scout II');
  await press(pages[1]!, 'Save');
  await expect.poll(() => stored('/api/agents/scout')).toMatchObject({ name: 'Scout II' });
  // The study has not looked again since the laptop saved, so it may still hold the old name. Were
  // it to send its whole copy along with the switch, the name would fall back to Scout.
  await study.openTab('Publicity');
  await pages[0]!.locator('input[value="public"]').click();
  await expect.poll(() => stored('/api/agents/scout')).toMatchObject({ name: 'Scout II', is_public: true });
  expect(await study.text()).not.toContain('updated elsewhere');
});

test('who writes the same document is told before they replace it', async () => {
  // Both type before either saves, so both texts start from the same stored document and the
  // second save has to collide.
  for (const agents of [study, laptop]) {
    await agents.openTab('Persona');
    await agents.field('Soul').fill(agents === study ? 'From the study' : 'From the laptop');
  }
  await press(pages[1]!, 'Save');
  await expect.poll(laptop.text).toContain('Saved');
  // The study learns of the laptop's text while its own is still unsaved; its typed text has to
  // outlast this, as the last save shows.
  await study.lookAgain();
  await press(pages[0]!, 'Save');
  await expect.poll(study.text).toContain('This was changed elsewhere meanwhile to From the laptop');
  // The first press of Save only warned: the laptop's text is still the stored one. The second
  // press, with the warning in view, replaces it.
  expect(await stored('/api/agents/scout/docs')).toMatchObject({ soul_md: 'From the laptop' });
  await press(pages[0]!, 'Save');
  await expect.poll(() => stored('/api/agents/scout/docs')).toMatchObject({ soul_md: 'From the study' });
});

test('a handle that changes takes along what is typed elsewhere, and leaves nothing to its next agent', async () => {
  await laptop.openTab('General');
  // Left unsaved on purpose: this is the text that has to follow the agent to its new handle.
  await laptop.field('Description').fill('Finds things');
  await study.openTab('General');
  await study.field('Slug').fill('ranger');
  await press(pages[0]!, 'Rename');
  await expect.poll(study.text).toContain('@ranger');
  // Gives the freed handle to another agent, once the study shows that the rename is through. A
  // draft kept under `scout` would now turn up in the Stranger's description.
  await stored('/api/agents', 'POST', { slug: 'scout', name: 'Stranger', description: 'Another one' });
  await laptop.lookAgain();
  await expect.poll(laptop.text).toContain('@ranger');
  expect(await laptop.typed('Description')).toBe('Finds things');
  await laptop.open('Stranger');
  await expect.poll(() => laptop.typed('Description')).toBe('Another one');
  // The next test types into the laptop's description without opening an agent first, so Scout II
  // has to be open again.
  await laptop.open('Scout II');
});

test('a switch that was refused says so until it stands, also after a restart', async () => {
  await study.openTab('Publicity');
  await service.control.goDown();
  // The first test made the agent public, so this is a real change, and it meets a service that is
  // down.
  await pages[0]!.locator('input[value="private"]').click();
  await expect.poll(study.text).toContain('Try again');
  // The notice belongs to one agent: it must be absent from Mika and back on returning to Scout
  // II.
  await study.open('Mika');
  await expect.poll(study.text).not.toContain('Try again');
  await study.open('Scout II');
  await expect.poll(study.text).toContain('Try again');
  await laptop.field('Description').fill('Finds things without a connection');
  await press(pages[1]!, 'Save');
  await expect.poll(laptop.text).toContain("We couldn't connect");
  // Looking again without a connection must not cost the typed description, which the next press
  // of Save sends without typing it anew.
  await laptop.lookAgain();
  await service.control.comeBack();
  await press(pages[1]!, 'Save');
  await expect
    .poll(() => stored('/api/agents/ranger'))
    .toMatchObject({ description: 'Finds things without a connection' });
  // Nobody has to open the agents again for it.
  await press(pages[0]!, 'Projects');
  // The switch isn't touched again, so the false that arrives has to come from the choice made
  // while the service was down.
  await pages[0]!.reload();
  await expect.poll(() => stored('/api/agents/ranger')).toMatchObject({ is_public: false });
});

test('a schedule whose answer is lost stands once, and one that is deleted elsewhere goes', async () => {
  const schedules = async () => (await stored('/api/schedule?agent_slug=ranger')).tasks;
  await laptop.openTab('Schedules');
  await press(pages[1]!, 'Create schedule');
  await laptop.field('Instruction').fill('Water the plants');
  await pages[1]!.locator('[role=dialog] label::-p-text(Recurring)').click();
  await laptop.choose('Timezone', 'Asia/Tokyo');
  // Tokyo is nine hours ahead of UTC all year, so 09:00 to 10:00 there is 00:00 to 01:00 UTC. That
  // is why the hour checked below has to be under 2.
  await laptop.field('From').fill('09:00');
  await laptop.field('Until').fill('10:00');
  // Limited to the dialog because the page has a button of the same name, and a function because
  // it is pressed twice.
  const create = () => pages[1]!.locator('[role=dialog] button::-p-text(Create schedule)').click();
  // The schedule is stored but its answer dropped, so the user sees a failure and presses again.
  // The second request must not add another, which the empty `more` proves.
  service.control.fail({ method: 'POST', path: '/api/schedule', dropAnswer: true });
  await create();
  await pages[1]!.waitForSelector("[role=dialog] ::-p-text(We couldn't connect)");
  await create();
  await pages[1]!.waitForSelector('[role=dialog]', { hidden: true });
  const [task, ...more] = await schedules();
  expect(more).toEqual([]);
  // Nine in Tokyo, wherever the user is.
  expect(new Date(task.next_run_at).getUTCHours()).toBeLessThan(2);
  await expect.poll(laptop.text).toContain('Water the plants');
  await press(pages[0]!, 'Agents');
  await study.open('Scout II');
  await study.openTab('Schedules');
  await expect.poll(study.text).toContain('Water the plants');
  // Deleted at the service, past both windows. The study looks again and sees it gone; the laptop
  // doesn't, and still offers it.
  await stored(`/api/schedule/${task.id}?agent_slug=ranger`, 'DELETE');
  await study.lookAgain();
  await expect.poll(study.text).toContain('No scheduled tasks yet.');
  // Deletes what no longer exists, which has to end in an empty list as well. The task is unnamed
  // because only its instruction was filled in.
  await press(pages[1]!, 'Delete Unnamed task');
  await press(pages[1]!, 'Confirm');
  await expect.poll(laptop.text).toContain('No scheduled tasks yet.');
});
