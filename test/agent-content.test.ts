/** What the page learns through its bridge of agents, their extensions and their models. */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { type Desk, openWindow, type PageScope, signIn } from './application';

let service: LocalService;
let desk: Desk;
let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  ({ service, desk, page, close } = await openWindow());
  await signIn(page, service, service.control.createAccount().email);
});
afterAll(() => close());

test('a plugin that is installed stands in the editor, beside the conversation and in the settings', async () => {
  const seen = await page.evaluate(async () => {
    const { api, agents, session, settings } = (globalThis as PageScope).desktopBridge;
    const install = { source_type: 'marketplace', plugin_name: 'tidy-notes', kind: 'plugin', scope: 'user' };
    await api.fetch({ path: '/api/install', method: 'POST', body: JSON.stringify(install) });
    return Promise.all([
      agents.getEditorTabContent('main', 'plugins'),
      session.getPanelContent('', 'main', '', 'plugins'),
      settings.getUserContentTab('plugins'),
    ]);
  });
  for (const content of seen) expect(content).toMatchObject({ tab: 'plugins', plugins: [{ name: 'tidy-notes' }] });
});

test('a skill that lies in the own folder is listed until it is deleted, and its file with it', async () => {
  const skill = join(desk.home, '.kavu/users', readdirSync(join(desk.home, '.kavu/users'))[0]!, 'skills/lists');
  mkdirSync(skill, { recursive: true });
  writeFileSync(join(skill, 'SKILL.md'), '---\nname: lists\ndescription: Writes lists\n---\n');
  const own = () =>
    page.evaluate(async () => {
      const content = await (globalThis as PageScope).desktopBridge.settings.getUserContentTab('skills');
      return content?.tab === 'skills' ? content.skills.filter(({ scope }) => scope === 'user') : [];
    });
  expect(await own()).toMatchObject([{ name: 'lists', description: 'Writes lists' }]);
  await page.evaluate(() => {
    const request = { path: '/api/user/content?kind=skill&name=lists', method: 'DELETE' };
    return (globalThis as PageScope).desktopBridge.api.fetch(request);
  });
  expect(await own()).toEqual([]);
  expect(existsSync(skill)).toBe(false);
});

test("a provider's key goes to the system's credential store, or nowhere", async () => {
  const save = page.evaluate(() =>
    (globalThis as PageScope).desktopBridge.settings.saveProvider({ id: 'mine', provider: 'openai' }, 'secret'),
  );
  const saved = await save.then(
    () => 'saved',
    (error: Error) => error.message,
  );
  const view = await page.evaluate(() => (globalThis as PageScope).desktopBridge.settings.getAll());
  if (process.env.KAVU_TEST_KEYRING) {
    expect(saved).toBe('saved');
    expect(view).toMatchObject({ activeProviderId: 'mine', providerApiKeyStatus: { mine: true } });
    await page.evaluate(() => (globalThis as PageScope).desktopBridge.settings.removeProvider('mine'));
  } else {
    expect(saved).toContain("The system's credential store cannot be used");
    expect(view.providers).toEqual({});
  }
});
