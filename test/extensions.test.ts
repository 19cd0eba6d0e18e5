/** Skills, hooks, rules and servers, changed in one place and seen in the others and at the service. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { LocalService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { type Desk, openWindow, press, signIn, startSession } from './application';
import { type Person, startPerson } from './person';

let service: LocalService;
let desk: Desk;
let page: Page;
let close: () => Promise<void>;
let account: AccountTokens;
let person: Person;

// The person comes first because the window is started in the environment made for them. All tests
// of this file then share this account and window in their order, so what one test adds is still
// there for the next.
beforeAll(async () => {
  person = await startPerson();
  ({ service, desk, page, close } = await openWindow(person.environment));
  account = service.control.createAccount();
  service.control.connect(account.userId, service.control.createAccount().userId);
  await signIn(page, service, account.email);
  await startSession(page, 'Hello');
});
afterAll(async () => {
  await close();
  person.close();
});
// A failure set with endless `times`, as for the unreadable rules below, would otherwise reach
// into the test after it.
beforeEach(() => service.control.clearFailures());

/**
 * Found by accessible name and role inside the dialog, so a control that lost its label would fail
 * here too. A locator waits until the element can be used.
 */
const field = (label: string) => page.locator(`[role="dialog"] ::-p-aria([name="${label}"][role="textbox"])`);
const submit = (name: string) => page.locator(`[role="dialog"] ::-p-aria([name="${name}"][role="button"])`).click();
/**
 * Throws while no alert is shown. Within `expect.poll` that counts as one more failed try, so
 * callers need not wait for the alert first.
 */
const problem = () => page.$eval('[role="dialog"] [role="alert"]', ({ textContent }) => textContent);
const isClosed = () => page.waitForSelector('[role="dialog"]', { hidden: true });

/**
 * Asks the service directly with the account's own token, past the window, so it tells what has
 * been stored and not what is being shown.
 */
const atService = async (path: string) => {
  const headers = { Authorization: `Bearer ${account.accessToken}` };
  return (await fetch(service.url + path, { headers })).json();
};
const choose = (tab: string) => page.locator(`main [role="tab"]::-p-text(${tab})`).click();
const openSettings = async (tab: string) => {
  await press(page, 'Settings');
  await press(page, 'Extensions');
  await choose(tab);
};
/**
 * The text of a row's parts runs together without spaces, hence expectations like "tidyUser". With
 * no rows at all it gives an empty list and does not throw.
 */
const rows = () => page.$$eval('main section > ul > li', (found) => found.map(({ textContent }) => textContent));
/** Beside the open conversation. */
const openPanel = async (tab: string) => {
  await press(page, 'Projects');
  // The label changes with the state of the panel and just its ending stays, so the button is
  // found by that ending.
  const toggle = (await page.waitForSelector('header button[aria-label$=" panel"]'))!;
  // The same button opens and closes the panel, so it is clicked only while its label says that
  // the panel is shut.
  if ((await toggle.evaluate(({ ariaLabel }) => ariaLabel)) === 'Open panel') await toggle.click();
  await choose(tab);
};

test('a skill from a repository is installed once what was typed is right, and switched off for all agents', async () => {
  const repository = join(desk.folder, 'repository');
  for (const name of ['tidy', 'sort']) {
    mkdirSync(join(repository, name), { recursive: true });
    writeFileSync(join(repository, name, 'SKILL.md'), `---\nname: ${name}\ndescription: Keeps order\n---\n`);
  }
  // Name and address go along with every call, so that the commit also works where git has no user
  // set up. A git command that fails throws and ends the test.
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', repository, '-c', 'user.name=Kim', '-c', 'user.email=kim@example.com', ...args]);
  git('init', '--quiet');
  // Git hands over commits and not loose files, so both skills must be committed before the
  // address is given to the dialog.
  git('add', '.');
  git('commit', '--quiet', '-m', 'All');

  await openSettings('Skills');
  await press(page, 'Install');
  await field('Repository URL or GitHub shorthand').fill(pathToFileURL(repository).href);
  // No such folder was made, so the first attempt is refused and the dialog stays open with its
  // message.
  await field('Subdirectory (optional)').fill('untidy');
  await submit('Install Skill');
  await expect.poll(problem).toContain('There is no SKILL.md');
  // The first round corrects the folder in the dialog that is still open; the second opens it
  // again and fills in nothing but the folder.
  for (const name of ['tidy', 'sort']) {
    await field('Subdirectory (optional)').fill(name);
    await submit('Install Skill');
    await isClosed();
    // The address is still there for the next one.
    if (name === 'tidy') await press(page, 'Install');
  }
  const checkbox = (name: string) => page.waitForSelector(`::-p-aria([name="${name}"][role="checkbox"])`);
  const [tidy, sort] = [await checkbox('tidy'), await checkbox('sort')];
  expect(await accessibilityFaults(page)).toEqual([]);

  // The second comes before the first has been saved, and both count.
  service.control.fail({ method: 'PUT', path: '/api/user/extensions/state', delayMs: 300 });
  // The first save is held up for 300 ms and the second click falls into that time. If the second
  // save started from the list as it was before the first, "tidy" would be missing from the
  // result.
  await tidy!.click();
  await sort!.click();
  await expect
    .poll(async () => (await atService('/api/user/extensions/state')).disabled_skills)
    .toEqual(['tidy', 'sort']);

  service.control.fail({
    method: 'PUT',
    path: '/api/user/extensions/state',
    status: 403,
    body: { detail: 'Not now.' },
  });
  // This click would switch "tidy" on again, but the service refuses it once. The box has to go
  // back to unchecked, which is what the service still holds.
  await tidy!.click();
  await page.waitForSelector('main [role="alert"]::-p-text(Not now.)');
  expect(await tidy!.evaluate((box) => (box as HTMLInputElement).checked)).toBe(false);

  // Beside a conversation stands what counts there.
  const system = [expect.stringContaining('summarize'), expect.stringContaining('plan-week')];
  // Both installed skills are switched off by now, so just the two that come with the system are
  // listed.
  await openPanel('Skills');
  await expect.poll(rows).toEqual(system);
  await openSettings('Skills');
  // The box is looked up afresh, since the settings page was left in between. "sort" stays off, so
  // one row is added and not two.
  await (await checkbox('tidy'))!.click();
  await openPanel('Skills');
  await expect.poll(rows).toEqual([...system, expect.stringContaining('tidyUser')]);
});

test('a hook and a server that were added in the settings count in the conversation until they are removed', async () => {
  await openSettings('Hooks');
  await press(page, 'Add');
  await field('Command').fill('guard.sh');
  // A failure without `times` answers a single request, so the second submit below gets through
  // with the command that is still in the form.
  service.control.fail({ method: 'POST', path: '/api/hooks', status: 422, body: { detail: 'No such program.' } });
  await submit('Add Hook');
  await expect.poll(problem).toBe('No such program.');
  await submit('Add Hook');
  await isClosed();

  await choose('MCP');
  await press(page, 'Add');
  await field('Server Name').fill('files');
  await field('Command').fill('node');
  // Three spaces stand between the arguments on purpose: they must arrive as two entries, with no
  // empty ones between them.
  await field('Arguments (space-separated)').fill('files.js   --read-only');
  expect(await accessibilityFaults(page, '[role="dialog"]')).toEqual([]);
  // Here the service does not refuse but cannot be reached at all. The wording is left open; there
  // just has to be some message, and the form must keep its values for the second attempt.
  await service.control.goDown();
  await submit('Add Server');
  await expect.poll(problem).not.toBe('');
  await service.control.comeBack();
  await submit('Add Server');
  await isClosed();
  expect((await atService('/api/mcp/config/by-scope?scope=user')).config.mcpServers).toEqual({
    files: { transport: 'stdio', command: 'node', args: ['files.js', '--read-only'] },
  });

  await openPanel('Hooks');
  // Only the command was typed. The event "PreToolUse" and the matcher "*" are what the form
  // starts with.
  await expect.poll(rows).toEqual(['PreToolUse* (all tools)guard.sh']);
  await press(page, 'Agents');
  // A hook of the user counts for an agent as well, so the agent's own page must list the same
  // row.
  await page.locator('section[aria-label="Agents"] ::-p-text(Mika)').click();
  await choose('Hooks');
  await expect.poll(rows).toEqual(['PreToolUse* (all tools)guard.sh']);
  await openPanel('MCP');
  await expect.poll(rows).toEqual(['filesnode files.js --read-onlystdio']);

  await openSettings('Hooks');
  // Removed, but nobody hears of it: the next press finds it gone, if the list doesn't before.
  service.control.fail({ method: 'DELETE', path: '/api/hooks', dropAnswer: true });
  // The service removes the hook but its answer is lost, so the window reports an error for
  // something that has in fact happened.
  await press(page, 'Remove hook for PreToolUse: *');
  await page.waitForSelector('main section [role="alert"]');
  // Clicks if the button is still there and does nothing otherwise. A locator would wait for a
  // button that a refreshed list may already have taken away, and time out.
  await page.evaluate(() =>
    document.querySelector<HTMLElement>('[aria-label="Remove hook for PreToolUse: *"]')?.click(),
  );
  await expect.poll(rows).toEqual([]);
  await choose('MCP');
  await press(page, 'Remove server files');
  await expect.poll(rows).toEqual([]);
  await openPanel('MCP');
  await page.waitForSelector('#right-panel ::-p-text(No MCP servers configured.)');
  await choose('Hooks');
  await page.waitForSelector('#right-panel ::-p-text(No hooks active.)');
});

test('what a project has is seen beside its conversations, and whom the agent may write to is decided there', async () => {
  await press(page, 'Projects & Devices');
  await page.locator('section[aria-label="Projects & Devices"] li button').click();
  await choose('MCP');
  await press(page, 'Add');
  await field('Server Name').fill('plans');
  // This choice exchanges the command field for the one that takes an address, so it has to come
  // before "Server URL" is filled.
  await page.locator('[role="dialog"] label::-p-text(HTTP)').click();
  await field('Server URL').fill('https://plans.example.com/mcp');
  await submit('Add Server');
  await expect.poll(rows).toEqual(['planshttps://plans.example.com/mcphttp']);
  expect(await accessibilityFaults(page)).toEqual([]);
  await choose('Plugins');
  await press(page, 'Install');
  await press(page, 'Search');
  await press(page, 'Install careful-edits');
  await isClosed();

  await openPanel('MCP');
  await expect.poll(rows).toEqual(['planshttps://plans.example.com/mcphttp']);
  // What the plugin brings along counts in the project's conversations.
  await choose('Hooks');
  await expect.poll(rows).toEqual([expect.stringContaining('check-links.sh')]);
  await choose('Recipients');
  await press(page, 'Never');
  // The button shows as pressed before the permissions are read, because the rule below results
  // from this choice.
  await page.waitForSelector('#right-panel [aria-pressed="true"]::-p-text(Never)');
  expect(await accessibilityFaults(page, '#right-panel')).toEqual([]);
  await choose('Permissions');
  // The choice "Never" is kept as an ordinary deny rule. What stands before "/main" depends on the
  // account, so the pattern leaves it open.
  await expect.poll(rows).toEqual([expect.stringMatching(/^DenyAgentMessaging\(.+\/main:send\)$/)]);
});

test('rules that cannot be read are not taken for none', async () => {
  // Every request for a scope fails for the rest of the test, so neither a retry nor the refresh
  // below can succeed by chance.
  service.control.fail({
    path: /by-scope/,
    status: 503,
    body: { detail: 'Not now.' },
    times: Number.POSITIVE_INFINITY,
  });
  const said = () => page.$eval('main', ({ textContent }) => textContent);
  await openSettings('Permissions');
  await expect.poll(said).toContain('Extensions could not be loaded. Not now.');
  expect(await said()).not.toContain('No user-level permissions');
  // The panel read its rules in the test before this one, where "Never" left one deny rule. The
  // count of one row at the end rests on that.
  await openPanel('Permissions');
  await press(page, 'Refresh tab');
  await expect.poll(said).toContain('Failed to load permissions. Not now.');
  // What was known before stays in view.
  expect(await rows()).toHaveLength(1);
});

test('the help page leads to the support pages', async () => {
  await press(page, 'Settings');
  await press(page, 'Help');
  await press(page, 'Open support');
  // The address leaves the window and reaches the person's side, where it is noted down. It
  // arrives some time after the click, hence the polling.
  await expect
    .poll(() => person.asked)
    .toContainEqual(expect.objectContaining({ url: expect.stringMatching(/\/support$/) }));
  expect(await accessibilityFaults(page)).toEqual([]);
});
