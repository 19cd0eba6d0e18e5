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

vi.mock('../../main-window', () => ({ pushToMainWindow: noteNow('push') }));
vi.mock('../channel-bridges/in-step', () => ({
  withBridgesInStep: (sync: () => Promise<boolean>) => sync(),
  logOutOfDeletedAgents: async () => undefined,
}));
vi.mock('../auth', () => ({
  initAuth: note('initAuth'),
  getToken: async () => answers.token,
  currentUserId: async () => answers.user,
  getSafeUserId: async () => answers.user,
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
vi.mock('../user-config', () => ({ ensureDefaultUserScopeMachineId: note('default machine') }));
vi.mock('../secure-storage-welcome', () => ({ markSecureStorageWelcomeSeen: noteNow('welcome seen') }));
vi.mock('../startup-sync', () => ({ listThread: note('list') }));
vi.mock('../user-work', () => ({
  startUserWork: noteNow('start work'),
  stopUserWork: noteNow('stop work'),
  reconnectUserWork: noteNow('reconnect'),
  tellAuthChange: ({ type }: { type: string }) => void calls.push(type),
  endUserWork: note('end work'),
  forgetUser: note('forget'),
}));
vi.mock('../background-bridge', () => ({ withBackgroundBridgeLifecycle: (work: () => Promise<void>) => work() }));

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
  expect(calls).toEqual(['initAuth', 'register', 'welcome seen', 'start work [startup]', ...AGENTS]);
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
  expect(calls).not.toContain('start work [startup]');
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
  await vi.waitFor(() => expect(calls).toContain('thread b'), 15_000);
  bootstrap.handleAuthStateChange(refreshed);
  await vi.waitFor(() => expect(calls.filter((call) => call.startsWith('reconnect'))).toHaveLength(2), 15_000);
  expect(calls.filter((call) => call.startsWith('start work'))).toHaveLength(1);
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
  await vi.waitFor(() => expect(calls).toContain('agents'), 15_000);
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
  [{ type: 'session-updated', reason: 'login', accessToken: 'T' }, ['register']],
  [
    { type: 'session-updated', reason: 'refresh', accessToken: 'T' },
    ['register', 'push auth-session-updated', 'reconnect auth-restart:token refresh'],
  ],
  [{ type: 'session-cleared', reason: 'refresh_failed' }, ['stop work auth-refresh-failed', 'push auth-expired']],
  [{ type: 'session-cleared', reason: 'logout' }, []],
] as const)('%o', async (event, effects) => {
  bootstrap.handleAuthStateChange(event);
  await vi.waitFor(() => expect(calls).toEqual([event.type, ...effects]), 15_000);
});

test('a user who leaves takes everything along, and background access unless only the session has expired', async () => {
  const ends = ['stop work account-disconnect', 'end work'];
  await bootstrap.disconnectAccount('ann', 'refresh_failed');
  expect(calls.splice(0)).toEqual(ends);
  await bootstrap.disconnectAccount('ann', 'account_switch');
  expect(calls.splice(0)).toEqual([...ends, 'forget ann']);
  failures.add('end work');
  await expect(bootstrap.disconnectAccount('ann', 'logout')).rejects.toThrow('end work failed');
  expect(calls).toEqual(ends);
});
