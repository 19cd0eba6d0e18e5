/*
 * Runs the settings store, reached through its index, against a local service, while the platform,
 * the sign-in and the workspace spawner are mocked. What a call did is read from several places:
 * the store's own view, the service asked directly, the map of keys and, where it matters, the
 * settings file on disk. One service and one folder serve all tests, so each test begins with a
 * new sign-in and with keys, failures and the credential store reset. Within a test the steps
 * build on one another, so their order counts.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type LocalService, startService } from '../../../../../service';
import type { ProviderConfig } from '../../../shared/types';
import { startTestService } from '../backend-client/test-service';
import { ask, signIn, signInAnew } from '../test-sign-in';

/**
 * The mock factories are lifted above the imports, so the state they share with the tests must be
 * hoisted too. Tests change its fields and never replace the object, since the factories hold on
 * to it.
 */
const world = vi.hoisted(() => ({ folder: '', keys: new Map<string, string>(), hasStore: true }));
vi.mock('../../config', async () => (await import('../test-sign-in')).config);
vi.mock('../auth', async () => (await import('../test-sign-in')).auth);
vi.mock('../client-identity', () => ({}));
vi.mock('../system-info', () => ({}));
// The id contains slashes on purpose of the last test, which checks how they are encoded in a
// query.
vi.mock('../workspace-spawner', () => ({
  ensureUserRootWorkspaceSpawned: async () => ({ workspaceId: 'u/m/root' }),
}));
// Only the data folder and the credentials are simulated. The settings file is the real one, which
// lets tests read and write it on disk.
vi.mock('../../../platform', async () => {
  const { openSettingsFile } = await import('../../../platform/settings-file');
  // The flag is looked at on each call, so a test can lock the store halfway and open it again
  // with its keys still there. Being async, it turns the throw into a rejection.
  const inStore = async <Result>(use: () => Result): Promise<Result> => {
    if (!world.hasStore) throw new Error("The system's credential store cannot be used: none");
    return use();
  };
  return {
    openSettingsFile,
    app: {
      // A getter, because the folder is made in beforeAll: a plain property would keep the value
      // from when the factory ran.
      get userDataFolder() {
        return world.folder;
      },
    },
    credentials: {
      // Entries are named by service and account with a space between. A missing one gives null,
      // and deleting a missing one succeeds.
      get: (service: string, account: string) => inStore(() => world.keys.get(`${service} ${account}`) ?? null),
      set: (service: string, account: string, key: string) =>
        inStore(() => void world.keys.set(`${service} ${account}`, key)),
      delete: (service: string, account: string) => inStore(() => void world.keys.delete(`${service} ${account}`)),
    },
  };
});

/**
 * Loaded once, so whatever the module keeps in memory outlives a single test; the new user of each
 * test is what separates them.
 */
const store = await import('.');

let service: LocalService;

beforeAll(async () => {
  // Set once for all tests: the folder is also hashed into the service name of the keys, so
  // another folder would make stored keys unfindable.
  world.folder = mkdtempSync(join(tmpdir(), 'kavu-settings-'));
  service = await startService({ pace: 0, quiet: true });
  // Many tests provoke failures that the store logs and survives; without this they would fill the
  // output.
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterAll(async () => {
  await service.close();
  rmSync(world.folder, { recursive: true });
});
// A new user has no providers here or at the service, which is why tests can use ids such as
// "mine" again and again.
beforeEach(() => {
  service.control.clearFailures();
  world.keys.clear();
  world.hasStore = true;
  signInAnew(service);
});

const provider = (id: string, type = 'openai', more: Partial<ProviderConfig> = {}): ProviderConfig => ({
  id,
  provider: type,
  ...more,
});
/**
 * Goes around the store, so looking does not trigger a takeover of the service's state. The reply
 * about models is spread, which puts active_provider_id and role_overrides beside credentials.
 */
const atService = async (): Promise<Record<string, unknown>> => ({
  credentials: (await ask('GET', '/api/user/credentials')).credentials,
  ...(await ask('GET', '/api/user/llm-settings')),
});

test('providers are saved on both sides, with their keys in the credential store alone', async () => {
  // Started together, yet expected in the order of the calls: changes have to run one after
  // another, or one would overwrite what another has just saved.
  await Promise.all([
    store.saveProvider(provider('search', 'tavily'), 'secret-1'),
    store.saveProvider(provider('azure', 'azure'), 'secret-2'),
    store.saveProvider(provider('mine', 'openai', { baseUrl: 'https://models.example' }), 'secret-3'),
  ]);
  const view = await store.getAll();
  expect(Object.keys(view.providers)).toEqual(['search', 'azure', 'mine']);
  expect(view).toMatchObject({
    // A service never is the active one, nor is a provider without a model.
    activeProviderId: 'mine',
    providerApiKeyStatus: { search: true, azure: true, mine: true },
    platformCatalog: { groups: [{ label: 'Kavu' }, {}] },
  });
  expect(await atService()).toMatchObject({
    credentials: [{}, {}, { provider_id: 'mine' }],
    active_provider_id: 'mine',
  });
  // Read as plain text, so a key would be found however deeply it is nested. All three keys
  // contain "secret", and the address proves that this is the file that was written.
  const file = readFileSync(join(world.folder, signIn.user!.userId, 'settings.json'), 'utf8');
  expect(file).toContain('https://models.example');
  expect(file).not.toContain('secret');

  // With "mine" gone the choice falls to "azure", although it has no model, and passes over
  // "search", which is no model provider.
  await store.removeProvider('mine');
  expect(await store.getAll()).toMatchObject({ activeProviderId: 'azure', providerApiKeyStatus: { azure: true } });
  expect(await atService()).toMatchObject({ credentials: [{}, { provider_id: 'azure' }], active_provider_id: 'azure' });
  expect([...world.keys.values()]).toEqual(['secret-1', 'secret-2']);

  // The keys of the first user are still in the map, but the status is built from the provider
  // list of the new one, which is empty.
  signInAnew(service);
  expect(await store.getAll()).toMatchObject({ providers: {}, activeProviderId: null, providerApiKeyStatus: {} });
});

test('what the service refuses, or never hears of, changes nothing', async () => {
  await store.saveProvider(provider('mine', 'openai', { label: 'Mine' }), 'old');
  // The keys are spread into an array because the map itself goes on changing and would be equal
  // to itself at the end.
  const before = [await store.getAll(), await atService(), [...world.keys]];
  // The cases differ in what must be undone. A refused "next" has its new key deleted, a refused
  // "mine" gets "old" back, and a refused DELETE comes after the new choice was sent, so the
  // former choice is sent again.
  const changes: [string, string, () => Promise<void>][] = [
    ['POST', 'credentials', () => store.saveProvider(provider('next'), 'new')],
    ['POST', 'credentials', () => store.saveProvider(provider('mine', 'openai', { label: 'Changed' }), 'new')],
    ['PATCH', 'credentials', () => store.saveProvider(provider('mine', 'openai', { label: 'Changed' }))],
    ['DELETE', 'credentials', () => store.removeProvider('mine')],
    ['POST', 'llm-settings', () => store.removeProvider('mine')],
    ['POST', 'llm-settings', () => store.setRoleOverride('fast', { providerId: 'mine', model: 'small' })],
  ];
  // Each change fails twice: once refused, where the service's own words must reach the caller,
  // and once with the service down, where the takeover before the change already fails. The state
  // is compared after both.
  for (const [method, what, change] of changes) {
    const path = `/api/user/${what}`;
    const undo = service.control.fail({ method, path, status: 422, body: { detail: 'Not like this' } });
    await expect(change()).rejects.toThrow('Not like this');
    undo();
    await service.control.goDown();
    await expect(change()).rejects.toThrow();
    await service.control.comeBack();
    expect([await store.getAll(), await atService(), [...world.keys]]).toEqual(before);
  }
});

test('without a credential store no key is kept, and the list still loads', async () => {
  await store.saveProvider(provider('mine'), 'secret');
  world.hasStore = false;
  // The credential store is used before anything is sent, so the service never hears of "next" and
  // still lists one credential.
  await expect(store.saveProvider(provider('next'), 'secret')).rejects.toThrow('credential store cannot be used');
  expect(await store.getAll()).toMatchObject({ providers: { mine: {} }, providerApiKeyStatus: { mine: false } });
  expect((await atService()).credentials).toHaveLength(1);
  // Removal succeeds although the key can't be deleted: its id is noted, to be tried again at a
  // later takeover.
  await store.removeProvider('mine');
  expect((await store.getAll()).providers).toEqual({});
});

test('a provider that offers no model by itself needs one before it works', async () => {
  await store.saveProvider(provider('home', 'ollama'), 'key');
  await expect(store.setActiveProvider('home')).rejects.toThrow('requires a model/deployment name');
  await expect(store.setRoleOverride('fast', { providerId: 'home' })).rejects.toThrow('Model is required');
  // The model given for coding now serves "home" as a whole, so the two calls that were refused
  // above go through, and "fast" is stored without a model of its own.
  await store.setRoleOverride('coding', { providerId: 'home', model: 'big' });
  await Promise.all([store.setRoleOverride('fast', { providerId: 'home' }), store.setActiveProvider('home')]);
  const roles = { coding: { providerId: 'home', model: 'big' }, fast: { providerId: 'home' } };
  expect(await store.getAll()).toMatchObject({ activeProviderId: 'home', roleOverrides: roles });
  await store.clearRoleOverride('fast');
  expect((await atService()).role_overrides).toEqual({ coding: roles.coding });
  await store.saveProvider(provider('search', 'tavily'), 'key');
  await expect(store.setActiveProvider('search')).rejects.toThrow('Only LLM providers can be set as active');
  // Plain objects inherit a property of this name, so a lookup that doesn't check for own
  // properties would find a provider here.
  await expect(store.setActiveProvider('constructor')).rejects.toThrow('Provider constructor not found');
});

test('coding works with the model of the active provider, also once that or the provider is another one', async () => {
  const coding = async () => ((await atService()).role_overrides as Record<string, unknown>).coding;
  await store.saveProvider(provider('mine'), 'key');
  await store.saveProvider(provider('home', 'ollama', { defaultModel: 'small' }), 'key');
  await store.setActiveProvider('home');
  expect(await coding()).toEqual({ providerId: 'home', model: 'small' });
  // Saved without a key, this changes the provider and, as coding follows its model, the choice as
  // well; both have to reach the service.
  await store.saveProvider(provider('home', 'ollama', { defaultModel: 'large' }));
  expect(await coding()).toEqual({ providerId: 'home', model: 'large' });
  // An earlier build left it behind.
  await store.setRoleOverride('coding', { providerId: 'home', model: 'small' });
  await store.saveProvider(provider('home', 'ollama', { defaultModel: 'huge' }));
  expect(await coding()).toEqual({ providerId: 'home', model: 'huge' });
  // "mine" has no model to offer, so the coding role that came with "home" is dropped and not left
  // pointing at the former provider.
  await store.setActiveProvider('mine');
  expect(await coding()).toBeUndefined();
  // What was assigned on purpose stays.
  await store.setRoleOverride('coding', { providerId: 'home', model: 'small' });
  // This time coding was assigned to "home" while "mine" was active. Going to "home" and back
  // leaves it alone, and its model stays "small" though the default is "huge".
  await store.setActiveProvider('home');
  await store.setActiveProvider('mine');
  expect(await coding()).toEqual({ providerId: 'home', model: 'small' });
});

test('what another device sets up, changes and chooses counts here too, and in what is changed next', async () => {
  await store.saveProvider(provider('mine', 'openai', { label: 'Here' }), 'key');
  // The id within extra_config is a trap: the provider must come out under its provider_id
  // "other", not as "x".
  const credential = { provider_type: 'openai', api_key: 'k', extra_config: { label: 'There', id: 'x' } };
  await ask('POST', '/api/user/credentials', { provider_id: 'mine', ...credential });
  await ask('POST', '/api/user/credentials', { provider_id: 'other', ...credential });
  const fast = { providerId: 'mine', model: 'small' };
  await ask('POST', '/api/user/llm-settings', { active_provider_id: 'other', role_overrides: { fast } });
  // Only the choice of models fails while the credentials are still answered. Nothing may be taken
  // over from half a reading, so the label stays "Here". The failure repeats without end because a
  // single one is overcome.
  const choice = { method: 'GET', path: '/api/user/llm-settings', status: 500 };
  const undo = service.control.fail({ ...choice, times: Number.POSITIVE_INFINITY });
  expect(await store.getAll()).toMatchObject({ activeProviderId: 'mine', providers: { mine: { label: 'Here' } } });
  undo();
  expect(await store.getAll()).toMatchObject({
    activeProviderId: 'other',
    providers: { mine: { label: 'There' }, other: { id: 'other', label: 'There' } },
    providerApiKeyStatus: { mine: true, other: false },
  });

  await ask('POST', '/api/user/llm-settings', { active_provider_id: 'mine', role_overrides: { fast } });
  // A single lost answer keeps nobody from changing something.
  service.control.fail(choice);
  const coding = { providerId: 'other', model: 'big' };
  // The role is sent together with the whole choice, so the change must first fetch what the other
  // device set: "mine" as active and the role "fast". Otherwise sending "coding" would wipe them
  // out.
  await store.setRoleOverride('coding', coding);
  expect(await atService()).toMatchObject({ active_provider_id: 'mine', role_overrides: { fast, coding } });
});

test('reads that come together wait for one answer, and the next one asks again', async () => {
  // The service counts requests over all tests, so only the difference to the start says anything.
  const asked = () => service.control.requests('GET', '/api/user/credentials').length;
  const before = asked();
  await Promise.all([store.loadFromBackend(), store.getAll(), store.getAll()]);
  expect(asked() - before).toBe(1);
  await store.getAll();
  expect(asked() - before).toBe(2);
});

test('the first provider of another device stays the active one', async () => {
  // Leaves the store with an empty list and no active provider. Saving "second" would then make it
  // the active one, unless the change first learns of "first".
  await store.getAll();
  await ask('POST', '/api/user/credentials', { provider_id: 'first', provider_type: 'openai', api_key: 'k' });
  await ask('POST', '/api/user/llm-settings', { active_provider_id: 'first', role_overrides: {} });
  await store.saveProvider(provider('second'), 'key');
  expect((await atService()).active_provider_id).toBe('first');
});

test('what was removed on another device goes here too, with its key; what the service never had stays', async () => {
  const credentials = '/api/user/credentials';
  await store.saveProvider(provider('mine'), 'key-1');
  await store.saveProvider(provider('gone'), 'key-2');
  await store.setActiveProvider('gone');
  // An earlier build kept a provider here that the service had not taken.
  const me = signIn.user;
  const file = join(world.folder, me!.userId, 'settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  settings.llmSettings.providers.early = provider('early');
  // Another user signs in and reads before the file is written, so that the store turns to the
  // file again when the first user returns and finds "early" in it.
  signInAnew(service);
  await store.getAll();
  writeFileSync(file, JSON.stringify(settings));
  signIn.user = me;

  await ask('DELETE', `${credentials}/gone`);
  await ask('POST', '/api/user/llm-settings', { active_provider_id: 'mine', role_overrides: {} });

  const known = async () => Object.keys((await store.getAll()).providers);
  // None of these replies proves a removal: an error, a reply without a list, and a list whose one
  // entry can't be read, so that one entry stands against no readable provider. "gone" has to
  // survive all three.
  for (const failure of [
    { status: 503 },
    { status: 200, body: {} },
    { status: 200, body: { credentials: [{ provider_id: 'mine' }] } },
  ]) {
    const undo = service.control.fail({ path: credentials, times: Number.POSITIVE_INFINITY, ...failure });
    await store.loadFromBackend();
    expect(await known()).toEqual(['mine', 'gone', 'early']);
    undo();
  }
  // Now the list is whole and lacks "gone", which goes even with the store locked. "early" was
  // never noted as being at the service, so its absence there means nothing.
  world.hasStore = false;
  expect((await store.getAll()).activeProviderId).toBe('mine');
  expect(await known()).toEqual(['mine', 'early']);
  // The locked store still has the key; it goes once that is open again.
  expect([...world.keys.values()]).toEqual(['key-1', 'key-2']);
  world.hasStore = true;
  // Nothing is newly removed here; the takeover alone goes through the ids noted earlier and
  // deletes "key-2".
  await store.loadFromBackend();
  expect([...world.keys.values()]).toEqual(['key-1']);
});

test('a key of an earlier build is found and moves to its new place', async () => {
  await store.saveProvider(provider('mine'), 'key');
  // Saving first shows where a key is put, so the test needn't repeat the hash. Cutting the dot
  // and eight hex digits before the space gives the earlier name, with the same account.
  const [place = ''] = world.keys.keys();
  world.keys.clear();
  const earlier = place.replace(/\.[0-9a-f]{8} /, ' ');
  world.keys.set(earlier, 'old key');
  // Asking for the status is enough to move the key, since it reads each one; afterwards a single
  // entry is left, at the new place.
  expect((await store.getAll()).providerApiKeyStatus).toEqual({ mine: true });
  expect([...world.keys]).toEqual([[place, 'old key']]);
});

test('a connection is tested with what stands in the form, saved or not', async () => {
  const server = await startTestService();
  server.answer(({ headers }) => ({ status: headers.authorization === 'Bearer right' ? 200 : 401 }));
  const form = { provider: 'custom', baseUrl: server.url, apiKey: 'right', model: 'big' };
  expect(await store.testConnection('new', form)).toEqual({ ok: true });
  expect(await store.testConnection('new', { ...form, apiKey: 'wrong' })).toMatchObject({
    ok: false,
    error: 'The provider refused: 401 Unauthorized',
  });
  // The address is one where no server is expected to answer. The first test thus fails with the
  // stored address, and the second passes with the one given, while the key comes from the store
  // both times.
  await store.saveProvider(provider('saved', 'openai', { baseUrl: 'http://127.0.0.1:1' }), 'right');
  expect((await store.testConnection('saved')).error).toContain("can't be reached");
  expect(await store.testConnection('saved', { baseUrl: server.url })).toEqual({ ok: true });
  await server.close();

  // Each case gets one check further than the one before: no provider, not a model provider, no
  // key, no model. They are decided before a request is made.
  const refusals = [
    [await store.testConnection('gone'), 'Provider not found'],
    [await store.testConnection('new', { provider: 'tavily' }), 'Test connection is not supported'],
    [await store.testConnection('new', { provider: 'openai' }), 'No API key stored'],
    [await store.testConnection('new', { provider: 'azure', apiKey: 'k' }), 'Model is required for this provider'],
  ] as const;
  for (const [{ ok, error }, text] of refusals) expect([ok, error]).toEqual([false, expect.stringContaining(text)]);
});

test('the configuration of MCP servers is passed on', async () => {
  const config = { mcpServers: { files: { command: 'files' } } };
  await store.putMcpConfig('user', config, { ensureUserRoot: true });
  // Asked without a workspace, the service still gives back what was put with one.
  expect(await store.getMcpConfig('user', {})).toEqual({ config });
  expect(service.control.requests('PUT', '/api/mcp')[0]?.path).toContain('?source=user&workspace_id=u%2Fm%2Froot');
  // Where the service explains itself, its words reach the caller in place of the fallback text
  // with the status.
  await expect(store.getEffectiveMcpConfig('gone')).rejects.toThrow('Conversation not found');
  await expect(store.probeMcpServerMetadata({ name: 'files' })).rejects.toThrow('does not connect to MCP servers');
});
