/** An agent works in a folder of this computer, through the program that the application starts for it. */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { type Application, createDesk, type Desk, press, signIn, startApplication, startSession } from './application';
import { type Person, startPerson } from './person';

let service: LocalService;
let desk: Desk;
let person: Person;
let application: Application;
let page: Page;
let account: AccountTokens;
let project: string;

/**
 * Also called again after the application was killed. It replaces the shared application and page,
 * so the helpers below follow to the new window, while desk and person stay the same and keep
 * their folders.
 */
const start = async () => {
  application = startApplication(desk, { backendUrl: service.url, environment: person.environment });
  page = await application.page();
};

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  account = service.control.createAccount();
  desk = createDesk();
  project = join(desk.folder, 'garden party');
  mkdirSync(project);
  person = await startPerson({ folder: { path: project } });
  await start();
  await signIn(page, service, account.email);
});
// When beforeAll fails halfway, the later variables are still unset; the optional calls let the
// rest be cleaned up anyway.
afterAll(async () => {
  await desk?.remove();
  person?.close();
  await service?.close();
});

const conversation = () => page.$eval('section[aria-label="Conversation"]', ({ textContent }) => textContent);
const prompt = async (text: string) => {
  await page.locator('section[aria-label="Conversation"] textarea').fill(text);
  await page.keyboard.press('Enter');
};

const request = async (path: string, { accessToken } = account) => {
  const answer = await fetch(service.url + path, { headers: { Authorization: `Bearer ${accessToken}` } });
  return { status: answer.status, body: await answer.json() };
};
const workspaces = async (of = account): Promise<{ workspaceId: string; path: string; online: boolean }[]> =>
  (await request('/api/workspaces', of)).body.workspaces;
const online = async (of = account) => (await workspaces(of)).filter((one) => one.online).map(({ path }) => path);

/** The clients of this desk that run, by their folders. */
const clients = (): { pid: number; workspaceId: string }[] => {
  // No file counts as no clients, so this can be polled before the application has written one.
  const file = join(desk.userData, 'remote-clients.json');
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : [];
};
/**
 * Reads the process table of Linux. A stopped process still has its command line and counts as
 * running; pid 0 has no entry and counts as ended.
 */
const isRunning = (pid: number): boolean => {
  try {
    // One that has ended but was not collected yet has no command line any more.
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8') !== '';
  } catch {
    return false;
  }
};
const clientOf = async (folder: string): Promise<number> => {
  const id = (await workspaces()).find(({ path }) => path === folder)?.workspaceId;
  // 0 stands for a folder without a client, whether the service does not know the folder or no
  // program is listed for it.
  return clients().find(({ workspaceId }) => workspaceId === id)?.pid ?? 0;
};

test('a chosen folder comes online, and what the agent writes there can be read beside the conversation', async () => {
  await page.locator('button[aria-label^="Choose folder: …"]').click();
  await page.locator('[role="menuitem"]::-p-text(Browse...)').click();
  await page.waitForSelector('button[aria-label^="Choose folder: "][aria-label*="garden party"]');
  await page.locator('textarea').click();
  await startSession(page, 'Write the plan, please #write #read #where');
  await expect.poll(conversation).toContain('That is done.');
  expect(readFileSync(join(project, 'notes/plan.md'), 'utf8')).toContain('Call the printer on Friday');
  expect(await online()).toContain(project);

  await page.locator('[data-message-key] button::-p-text(notes/plan.md)').click();
  const panel = () => page.$eval('#right-panel [role="tabpanel"]', ({ textContent }) => textContent);
  await expect.poll(panel).toContain('Call the printer on Friday');
  // The panel stays open from the step before, so the new text must reach a file that is already
  // on view.
  await prompt('#edit');
  await expect.poll(panel).toContain('Call the printer on Thursday');
});

test('a client that was killed comes back by itself', async () => {
  // Each round kills the replacement from the round before, so a client that comes back only once
  // does not pass.
  for (let time = 0; time < 3; time++) {
    const pid = await clientOf(project);
    expect(isRunning(pid)).toBe(true);
    process.kill(pid, 'SIGKILL');
    // The list may still hold the old pid or have a gap. After killing 4100, the answers 4100 and
    // 0 keep the wait going and 4102 ends it.
    await expect.poll(() => clientOf(project)).not.toSatisfy((now: number) => now === pid || now === 0);
    await expect.poll(online).toContain(project);
  }
});

test('closed access ends its program, and returns when the agent needs the folder', async () => {
  // Taken before access is closed, as the folder may have no entry to find it by afterwards.
  const pid = await clientOf(project);
  await press(page, 'Projects & Devices');
  const row = page.locator('section[aria-label="Projects & Devices"] li:has(button[title*="garden party"])');
  await row.hover();
  await page.locator('[aria-label^="Close access to"][aria-label*="garden party"]').click();
  await page.locator('[aria-label^="Confirm closing access to"]').click();
  await expect.poll(online).not.toContain(project);
  // Going offline at the service does not prove that the process has ended, so both are checked.
  await expect.poll(() => isRunning(pid)).toBe(false);
  await press(page, 'Projects');
  await prompt('#read');
  await expect.poll(online).toContain(project);
});

test('nothing is left of a back end that was killed, not even a client that hangs', async () => {
  const before = clients().map(({ pid }) => pid);
  // The tests of this file build on one another: this one expects the two clients that the earlier
  // ones leave running.
  expect(before).toHaveLength(2);
  const stuck = await clientOf(project);
  // A stopped process cannot react to the loss of its application. The other client ends by
  // itself, this one stays, and only the next start clears it away.
  process.kill(stuck, 'SIGSTOP');
  await application.kill();
  await expect.poll(() => before.filter(isRunning)).toEqual([stuck]);
  await expect.poll(async () => (await request('/api/agents/main/docs')).status).toBe(409);
  await start();
  await expect.poll(() => before.filter(isRunning)).toEqual([]);
  // Waiting for the folder comes first, because the request below is answered with 409 as long as
  // no client is there to serve it.
  await expect.poll(online).toHaveLength(1);
  expect((await request('/api/agents/main/docs')).body.soul_md).not.toBe('');
});

test('the next user has programs of their own, and the last one none', async () => {
  const before = clients().map(({ pid }) => pid);
  await press(page, 'Settings');
  await press(page, 'Sign out');
  await page.waitForSelector('nav[aria-label="Main"]', { hidden: true });
  await expect.poll(() => before.filter(isRunning)).toEqual([]);
  // Asks with the token of the first account, whose folders must all be offline although the
  // service still answers for it.
  expect(await online()).toEqual([]);
  const next = service.control.createAccount();
  await signIn(page, service, next.email);
  await expect.poll(() => online(next)).toHaveLength(1);
  expect(await online()).toEqual([]);
  // The part of the id before the slash is the user, so "u2/abc" gives "u2". Comparing the whole
  // list also proves that there is exactly one client and none of the former user.
  expect(clients().map(({ workspaceId }) => workspaceId.split('/')[0])).toEqual([next.userId]);
  const last = clients().map(({ pid }) => pid);
  expect(await application.quit()).toBe(0);
  // Checked at once and without polling: the clients must already be gone when quitting has
  // finished.
  expect(last.filter(isRunning)).toEqual([]);
});
