import { beforeEach, expect, test, vi } from 'vitest';

/** Every neighbour writes its name, and what matters of its arguments, into one list. */
const { calls, failures, answers } = vi.hoisted(() => ({
  calls: [] as string[],
  failures: new Set<string>(),
  answers: {} as Record<string, unknown>,
}));

const { note } = vi.hoisted(() => ({
  note:
    (name: string) =>
    async (...args: unknown[]) => {
      const call = [name, ...args.filter((arg) => ['string', 'boolean'].includes(typeof arg))].join(' ');
      calls.push(call);
      if (failures.has(call)) throw new Error(`${name} failed`);
      return answers[name];
    },
}));
const { noteNow } = vi.hoisted(() => ({
  noteNow: (name: string) => (arg?: unknown) => void calls.push(`${name} ${arg ?? ''}`.trim()),
}));

vi.mock('../../../platform', () => ({
  dialogs: { showWarning: async ({ message }: { message: string }) => void calls.push(message) },
}));
vi.mock('../../main-window', () => ({ pushToMainWindow: noteNow('push') }));
vi.mock('../auth', () => ({
  initAuth: note('initAuth'),
  getToken: async () => answers.token,
  currentUserId: async () => answers.user,
}));
vi.mock('../agent-store', () => ({
  ensureDefaultAgentMachineBound: note('bind'),
  getAll: note('agents'),
  ensureLocalAgentFilesReady: note('files'),
  syncLocalDesktopBridgeConfigs: note('configs'),
}));
vi.mock('../backend-client', () => ({
  fetchDefaultThread: note('thread'),
  deviceHeaders: () => ({ 'X-Kavu-Client': 'desktop', 'X-Kavu-Device-Model': 'm' }),
  backendFetch: async (path: string, options: object) => {
    calls.push('register');
    answers.registration = { path, ...options };
    return new Response(null, { status: (answers.registrationStatus as number) ?? 200 });
  },
}));
vi.mock('../user-root-workspace', () => ({
  ensureDefaultUserScopeMachineId: note('default machine'),
  ensureUserRootWorkspaceSpawned: note('user root'),
}));
vi.mock('../secure-storage-welcome', () => ({ markSecureStorageWelcomeSeen: noteNow('welcome seen') }));
vi.mock('../startup-sync', () => ({ runStartupSyncWithRetry: note('sync'), listThread: note('list') }));
vi.mock('../wechat-bridge-spawner', () => ({
  autoStartWeChatBridges: note('wechat'),
  stopAllWeChatBridges: note('stop wechat'),
}));
vi.mock('../whatsapp-bridge-spawner', () => ({
  autoStartBridges: note('whatsapp'),
  stopAllWhatsAppBridges: note('stop whatsapp'),
}));
vi.mock('../user-work', () => ({
  startUserWork: noteNow('start work'),
  stopUserWork: noteNow('stop work'),
  reopenUserStreams: noteNow('reopen'),
}));
vi.mock('../workspace-spawner', () => ({
  setWorkspaceSpawnerShuttingDown: noteNow('shutting down'),
  updateRemoteClientUserTokens: noteNow('client token'),
  killAllWorkspaces: note('stop workspaces'),
}));
vi.mock('../local-broker', () => ({ refreshLocalBrokerUser: noteNow('broker user') }));
vi.mock('../background-bridge', () => ({
  withBackgroundBridgeLifecycle: (work: () => Promise<void>) => work(),
  runBackgroundBridge: note('background'),
}));
vi.mock('../session-hub', () => ({
  getSessionStore: async () => ({
    listSessions: () => [
      { id: 's1', status: 'running' },
      { id: 's2', status: 'idle' },
    ],
  }),
}));
vi.mock('../subscriptions', () => ({
  buildExecutingSessionCallbacks: () => ({}),
  subscribeToExecutingSession: async (_store: unknown, id: string) => void calls.push(`follow ${id}`),
}));

let bootstrap: typeof import('.');

beforeEach(async () => {
  calls.length = 0;
  failures.clear();
  for (const key of Object.keys(answers)) delete answers[key];
  Object.assign(answers, {
    token: 'T',
    agents: [{ slug: 'a' }, { slug: 'b' }],
    thread: { thread_id: 'main' },
    background: {},
  });
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level)
      .mockReset()
      .mockImplementation(() => undefined);
  vi.resetModules();
  bootstrap = await import('.');
});

const BACKGROUND = ['start work desktop-control-start', 'user root', 'whatsapp', 'wechat', 'sync'];
const AGENTS = [
  'default machine',
  'bind',
  'agents',
  'files a',
  'files b',
  'configs a',
  'configs b',
  'thread a',
  'thread b',
  'list main',
  'list main',
];

test('a stored session starts everything once, in order', async () => {
  await Promise.all([
    bootstrap.ensureStartupAuthenticatedBootstrap('ready'),
    bootstrap.ensureStartupAuthenticatedBootstrap('again'),
  ]);
  expect(calls).toEqual(['initAuth', 'register', 'welcome seen', ...BACKGROUND, ...AGENTS]);
  expect(answers.registration).toEqual({
    path: '/api/user/devices/register',
    method: 'POST',
    headers: { 'X-Kavu-Client': 'desktop' },
    authorization: { Authorization: 'Bearer T' },
  });
});

test('without a session nothing starts', async () => {
  answers.token = null;
  await bootstrap.ensureStartupAuthenticatedBootstrap('ready');
  bootstrap.handleAuthStateChange({ type: 'session-updated', reason: 'refresh', accessToken: 'T' });
  expect(calls).not.toContain('sync');
  expect(console.info).toHaveBeenCalledWith(
    '[startup] No auth token; skipping startup sync and desktop-control until sign-in.',
  );
});

test('a start without network is made up for after the first refresh, once', async () => {
  failures.add('initAuth');
  await bootstrap.ensureStartupAuthenticatedBootstrap('ready');
  expect(calls).toEqual(['initAuth']);
  const refreshed = { type: 'session-updated', reason: 'refresh', accessToken: 'T' } as const;
  bootstrap.handleAuthStateChange(refreshed);
  await vi.waitFor(() => expect(calls).toContain('thread b'));
  bootstrap.handleAuthStateChange(refreshed);
  await vi.waitFor(() => expect(calls.filter((call) => call === 'follow s1')).toHaveLength(2));
  expect(calls.filter((call) => call === 'sync')).toHaveLength(1);
});

test('one failure does not keep the other agents and steps from their turn', async () => {
  for (const call of ['bind', 'files a', 'configs b']) failures.add(call);
  answers.agents = [
    { slug: 'a' },
    { slug: 'b' },
    { slug: 'x', execution_mode: 'external_runtime' },
    { slug: 'y', external_runtime: {} },
  ];
  await bootstrap.runAuthenticatedDesktopBootstrap('[auth:password]');
  expect(calls).toEqual(AGENTS);
  expect(vi.mocked(console.error).mock.calls.map(([text]) => text)).toEqual([
    '[auth:password] Failed to bind unbound agents:',
    '[auth:password] Failed to seed local files for a:',
    '[auth:password] Failed to sync local desktop bridge configs for b:',
  ]);
});

test("a list of agents that comes after its user has gone makes nothing in the next user's name", async () => {
  let answer = (_: object[]) => {};
  answers.agents = new Promise((resolve) => {
    answer = resolve;
  });
  answers.user = 'ann';
  const done = bootstrap.runAuthenticatedDesktopBootstrap('[startup]');
  await vi.waitFor(() => expect(calls).toContain('agents'));
  answers.user = 'bob';
  answer([{ slug: 'a' }]);
  await done;
  expect(calls.at(-1)).toBe('agents');
});

test('a refused registration is an error', async () => {
  answers.registrationStatus = 503;
  await expect(bootstrap.registerCurrentDesktopDevice()).rejects.toThrow('Device registration failed (503)');
});

test.each([
  [
    { type: 'session-updated', reason: 'login', accessToken: 'T' },
    ['broker user', 'shutting down false', 'register', 'client token T'],
  ],
  [
    { type: 'session-updated', reason: 'refresh', accessToken: 'T' },
    [
      'broker user',
      'shutting down false',
      'register',
      'client token T',
      'push auth-session-updated',
      'reopen auth-restart:token refresh',
      'follow s1',
    ],
  ],
  [
    { type: 'session-cleared', reason: 'refresh_failed' },
    ['broker user', 'shutting down true', 'stop work auth-refresh-failed', 'push auth-expired'],
  ],
  [{ type: 'session-cleared', reason: 'logout' }, ['broker user']],
] as const)('%o', async (event, effects) => {
  bootstrap.handleAuthStateChange(event);
  await vi.waitFor(() => expect(calls).toEqual(effects));
});

const STOPS = ['shutting down true', 'stop work account-disconnect', 'stop workspaces', 'stop whatsapp', 'stop wechat'];

test('a user who leaves takes everything along, background access too', async () => {
  await bootstrap.disconnectAccount('ann', 'refresh_failed');
  expect(calls.splice(0)).toEqual(STOPS);
  answers.background = { warning: 'Still running' };
  await bootstrap.disconnectAccount('ann', 'account_switch');
  expect(calls.splice(0)).toEqual([...STOPS, 'background logout ann', 'Still running']);
  failures.add('background logout ann');
  await bootstrap.disconnectAccount('ann', 'logout');
  expect(calls.at(-1)).toBe(
    'Could not confirm background bridge shutdown. Check Settings > Devices or run kavu bridge stop. background failed',
  );
  failures.add('stop workspaces');
  await expect(bootstrap.disconnectAccount('ann', 'logout')).rejects.toThrow('stop workspaces failed');
});
