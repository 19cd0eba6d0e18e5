/** What the page learns through its bridge of agents, their extensions and their models. */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { type Desk, openWindow, type PageScope, signIn } from './application';

let service: LocalService;
let desk: Desk;
let page: Page;
let close: () => Promise<void>;

// The tests share this one window and account, so a plugin or file that one of them adds is still
// there for those after it.
beforeAll(async () => {
  ({ service, desk, page, close } = await openWindow());
  await signIn(page, service, service.control.createAccount().email);
});
// The arrow looks `close` up only when the tests are over; passed by itself it would still be
// undefined here, as beforeAll has not run yet.
afterAll(() => close());

test('a plugin that is installed stands in the editor, beside the conversation and in the settings', async () => {
  const seen = await page.evaluate(async () => {
    const { api, agents, session, settings } = (globalThis as PageScope).desktopBridge;
    const install = { source_type: 'marketplace', plugin_name: 'tidy-notes', kind: 'plugin', scope: 'user' };
    // Awaited before the three reads begin, since they run at once and could otherwise overtake
    // the installation.
    await api.fetch({ path: '/api/install', method: 'POST', body: JSON.stringify(install) });
    return Promise.all([
      agents.getEditorTabContent('main', 'plugins'),
      session.getPanelContent('', 'main', '', 'plugins'),
      settings.getUserContentTab('plugins'),
    ]);
  });
  // An array in toMatchObject has to agree in length too, so each of the three places must list
  // exactly one plugin.
  for (const content of seen) expect(content).toMatchObject({ tab: 'plugins', plugins: [{ name: 'tidy-notes' }] });
});

test("what lies in the user's own folder is listed until it is deleted, and its file with it", async () => {
  // Takes the first folder of the listing, which fits as long as the signed-in account is the only
  // one on this desk. The folder must exist by now, or join throws on undefined.
  const folder = join(desk.home, '.kavu/users', readdirSync(join(desk.home, '.kavu/users'))[0]!);
  mkdirSync(join(folder, 'skills/lists'), { recursive: true });
  writeFileSync(join(folder, 'skills/lists/SKILL.md'), '---\nname: lists\ndescription: Writes lists\n---\n');
  const servers = { files: { command: 'files' }, notes: { command: 'notes' } };
  // `kept` is no server: it stands for whatever else the user wrote in the file, which the
  // deletion below has to leave alone.
  writeFileSync(join(folder, '.mcp.json'), JSON.stringify({ mcpServers: servers, kept: true }));
  const own = () =>
    page.evaluate(async () => {
      const { settings } = (globalThis as PageScope).desktopBridge;
      const [skills, mcp] = await Promise.all([
        settings.getUserContentTab('skills'),
        settings.getUserContentTab('mcp'),
      ]);
      // A reply for another tab gives false in place of the names, so the comparison fails
      // plainly. Skills are narrowed to the user's own scope, while the servers are compared as a
      // whole and in order.
      return [
        skills?.tab === 'skills' && skills.skills.filter(({ scope }) => scope === 'user').map(({ name }) => name),
        mcp?.tab === 'mcp' && mcp.mcpServers.map(({ name }) => name),
      ];
    });
  expect(await own()).toEqual([['lists'], ['files', 'notes']]);
  await page.evaluate(async () => {
    // Defined within the evaluated function because that runs in the page, where nothing from the
    // test's own scope can be reached.
    const remove = (path: string) => (globalThis as PageScope).desktopBridge.api.fetch({ path, method: 'DELETE' });
    await remove('/api/user/content?kind=skill&name=lists');
    await remove('/api/mcp/server/by-scope?name=files&scope=user');
  });
  expect(await own()).toEqual([[], ['notes']]);
  expect(existsSync(join(folder, 'skills/lists'))).toBe(false);
  const left = JSON.parse(readFileSync(join(folder, '.mcp.json'), 'utf8'));
  // toEqual allows no extra keys: `files` is gone, `notes` has its command unchanged and `kept` is
  // still there.
  expect(left).toEqual({ mcpServers: { notes: servers.notes }, kept: true });
});

test("a provider's key goes to the system's credential store, or nowhere", async () => {
  const save = page.evaluate(() =>
    (globalThis as PageScope).desktopBridge.settings.saveProvider({ id: 'mine', provider: 'openai' }, 'secret'),
  );
  // Both outcomes become a text, so that a refusal doesn't end the test and the settings are read
  // only after the attempt has settled.
  const saved = await save.then(
    () => 'saved',
    (error: Error) => error.message,
  );
  const view = await page.evaluate(() => (globalThis as PageScope).desktopBridge.settings.getAll());
  // The environment says whether this computer has a usable store; each branch expects the
  // opposite outcome.
  if (process.env.KAVU_TEST_KEYRING) {
    expect(saved).toBe('saved');
    expect(view).toMatchObject({ activeProviderId: 'mine', providerApiKeyStatus: { mine: true } });
    await page.evaluate(() => (globalThis as PageScope).desktopBridge.settings.removeProvider('mine'));
  } else {
    expect(saved).toContain("The system's credential store cannot be used");
    // A refused key must not leave its provider behind without one.
    expect(view.providers).toEqual({});
  }
});
