/** What the page learns through its bridge of agents, their extensions and their models. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { openWindow, type PageScope, signIn } from './application';

let service: LocalService;
let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  ({ service, page, close } = await openWindow());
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
