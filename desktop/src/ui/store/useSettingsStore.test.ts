/*
 * Runs the settings store against a replaced desktop bridge or, in the last test, a stubbed global
 * fetch. The store is one object for the whole module, so the hook after each test takes the
 * replacements back and resets the user's data. Several tests hold back or refuse an answer and
 * then compare the state with what was there before. The others count or record the requests, to
 * show when the store reads again and what it sends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { LlmSettingsView } from '../../shared/types';
import { overrideBridge } from '../services/desktop-bridge';
import { resetUserData } from './user-reset';
import { useSettingsStore } from './useSettingsStore';

/**
 * Called anew for each look, because every change puts a new state object in the store.
 */
const store = useSettingsStore.getState;
/**
 * Settings with a single provider that is active and has a key; the id tells the answers apart.
 */
const view = (id: string): LlmSettingsView => ({
  providers: { [id]: { id, provider: 'openai' } },
  activeProviderId: id,
  roleOverrides: {},
  providerApiKeyStatus: { [id]: true },
  platformProviders: [],
  providerModelDefaults: {},
});

/**
 * Does nothing until a test puts in its own bridge, so the hook can also run after a test that
 * never did.
 */
let undo = () => {};
afterEach(() => {
  undo();
  vi.unstubAllGlobals();
  // The chosen section isn't part of what is reset, so a test that depends on it has to set it
  // first.
  resetUserData();
});

test('what is refused says why and keeps what was shown; what is saved is read again', async () => {
  const getAll = vi.fn(async () => view('mine'));
  // Only the first call is refused; later ones give undefined, which is enough for a successful
  // save.
  const saveProvider = vi.fn().mockRejectedValueOnce(new Error('That key is not valid.'));
  undo = overrideBridge({ settings: { getAll, saveProvider } });
  await store().loadSettings();

  const config = { id: 'new', provider: 'anthropic' };
  expect(await store().saveProvider(config, 'k')).toBe(false);
  expect(store()).toMatchObject({ error: 'That key is not valid.', saving: false, activeProviderId: 'mine' });
  // The one call is that of loadSettings above: a refused change doesn't read again, which would
  // also clear the error.
  expect(getAll).toHaveBeenCalledTimes(1);

  getAll.mockResolvedValue(view('new'));
  expect(await store().saveProvider(config, 'k')).toBe(true);
  // The new id can only come from a second getAll, as the save itself returns nothing.
  expect(store()).toMatchObject({ error: null, activeProviderId: 'new' });
});

test('nothing of one user reaches the next, who stays at the same page', async () => {
  // Collects the resolvers, so that the test decides when getAll answers.
  const answers: ((settings: LlmSettingsView) => void)[] = [];
  const getUserContentTab = vi.fn(async () => ({
    tab: 'permissions' as const,
    permissions: { allow: ['Bash'] } as never,
  }));
  undo = overrideBridge({
    settings: { getAll: () => new Promise((resolve) => answers.push(resolve)), getUserContentTab },
  });
  store().setActiveSection('usage');
  await store().loadUserContentTab('permissions');
  // Not awaited: the request has to be open while the user changes.
  const late = store().loadSettings();
  resetUserData();
  // The answer arrives after the reset. `loading` is false below because of the reset, not because
  // of this answer, which is dropped.
  answers[0]!(view('of the former user'));
  await late;
  expect(store()).toMatchObject({ activeSection: 'usage', providers: {}, userContentTabs: {}, loading: false });
});

test('a tab is read once, and again after a failure, which keeps what it had', async () => {
  const content = { tab: 'skills' as const, workspaceId: 'w', skills: [], skillsScopeStatus: {}, disabledSkills: [] };
  const getUserContentTab = vi.fn(async () => content);
  undo = overrideBridge({ settings: { getUserContentTab } });
  await store().loadUserContentTab('skills');
  await store().loadUserContentTab('skills');
  expect(getUserContentTab).toHaveBeenCalledTimes(1);

  getUserContentTab.mockRejectedValueOnce(new Error('Away'));
  await store().reloadUserContentTab('skills');
  // `loaded` stays true although the reload failed; `error` is what makes the next plain load ask
  // again.
  expect(store().userContentTabs.skills).toEqual({ data: content, loaded: true, loading: false, error: 'Away' });
  await store().loadUserContentTab('skills');
  expect(store().userContentTabs.skills?.error).toBeNull();
});

test('switches pressed quickly are written in turn, and one that is refused takes nothing back', async () => {
  // Plays the list that the service holds; the stubbed fetch reads and replaces it.
  let saved = ['lint'];
  const sent: string[][] = [];
  const content = { tab: 'hooks' as const, workspaceId: 'w/1', hooks: [], hooksScopeStatus: {} };
  const getUserContentTab = async () => ({ ...content, disabledHooks: saved });
  const fetch = async ({ path, body }: { path: string; body?: string }) => {
    // The slash in 'w/1' shows that the workspace id is escaped in the address.
    expect(path).toBe('/api/user/extensions/state?workspace_id=w%2F1');
    const headers = { 'content-type': 'application/json' };
    // A request without a body reads the list, one with a body writes it.
    if (!body) return { status: 200, statusText: '', headers, body: JSON.stringify({ disabled_hooks: saved }) };
    const { disabled_hooks } = JSON.parse(body);
    sent.push(disabled_hooks);
    // The second write is the one for 'log'. It is recorded in `sent` but leaves `saved` alone.
    const isRefused = sent.length === 2;
    if (!isRefused) saved = disabled_hooks;
    return { status: isRefused ? 403 : 200, statusText: '', headers: {}, body: '' };
  };
  undo = overrideBridge({ settings: { getUserContentTab }, api: { fetch } });
  await store().loadUserContentTab('hooks');
  // On another device.
  saved = ['lint', 'sort'];
  // All three start without waiting for each other. The list is ['lint', 'sort'] at first; 'guard'
  // is added, 'log' is refused, and the last change takes 'lint' out of ['lint', 'sort', 'guard'],
  // which leaves ['sort', 'guard'].
  const changes = [
    { key: 'guard', isOn: false },
    { key: 'log', isOn: false },
    { key: 'lint', isOn: true },
  ].map((change) => store().switchExtension('hooks', change));
  // Promise.all would reject with the second change and hide how the third one ended.
  const outcomes = await Promise.allSettled(changes);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(sent).toEqual([
    ['lint', 'sort', 'guard'],
    ['lint', 'sort', 'guard', 'log'],
    ['sort', 'guard'],
  ]);
  expect(store().userContentTabs.hooks?.data?.disabledHooks).toEqual(['sort', 'guard']);
});

test('without the desktop the service keeps the providers, and its refusal counts', async () => {
  // Holds method, path and body of each request in one string.
  const sent: string[] = [];
  const credential = { provider_id: 'a', provider_type: 'azure', extra_config: { defaultModel: 'm' }, hasApiKey: true };
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit) => {
    sent.push(`${method} ${new URL(url).pathname}${body ? ` ${body}` : ''}`);
    const reply =
      method === 'DELETE'
        ? { detail: 'This credential is in use.' }
        : { credentials: [credential], active_provider_id: null, role_overrides: {} };
    return Response.json(reply, { status: method === 'DELETE' ? 409 : 200 });
  });
  await store().loadSettings();
  expect(store()).toMatchObject({ providers: { a: { defaultModel: 'm' } }, providerApiKeyStatus: { a: true } });

  // Drops what loadSettings has sent, so that index 0 is the write; the reading after it follows
  // in the list.
  sent.length = 0;
  expect(await store().setActiveProvider('a')).toBe(true);
  // The model 'm' is the provider's defaultModel from the credential above; the call itself names
  // only the provider.
  expect(sent[0]).toBe(
    'POST /api/user/llm-settings {"active_provider_id":"a","role_overrides":{"coding":{"providerId":"a","model":"m"}}}',
  );
  // The status 409 makes this a failure, and the text shown is the `detail` of the reply.
  expect(await store().removeProvider('a')).toBe(false);
  expect(store().error).toBe('This credential is in use.');
});
