import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';

const world = vi.hoisted(() => ({
  folder: '',
  user: 'ada' as string | null,
  online: new Set<string>(),
  workspaces: [] as object[],
  /** Those of a second and more, which last a moment here. */
  pauses: [] as number[],
  spawnToken: async (workspaceId: string) => `token of ${workspaceId}`,
}));
vi.mock('../../../platform', async () => ({
  app: {
    isPackaged: false,
    get appFolder() {
      return world.folder;
    },
    get userDataFolder() {
      return world.folder;
    },
  },
  processes: (await import('../../../platform/processes')).processes,
}));
vi.mock('node:timers/promises', async (original) => {
  const { setTimeout } = await original<typeof import('node:timers/promises')>();
  return {
    setTimeout: (milliseconds: number, ...rest: []) => {
      if (milliseconds >= 1000) world.pauses.push(milliseconds);
      return setTimeout(milliseconds >= 1000 ? 1 : milliseconds, ...rest);
    },
  };
});
vi.mock('../../config', () => ({ BACKEND_URL: 'https://service.test' }));
vi.mock('../auth', () => ({
  getToken: async () => world.user && `access ${world.user}`,
  parseTokenPayload: (token: string) => {
    const id = token.split(' ')[1];
    return { user_id: id, safe_user_id: id };
  },
}));
vi.mock('../system-info', () => ({
  getMachineId: () => 'desk',
  getMachineName: () => 'mac-1',
  getMachineDisplayName: () => 'MacBook (mac-1)',
  getHomePath: () => world.folder,
}));
vi.mock('../backend-client', async () => ({
  ...(await import('../backend-client/repeated-reads')),
  createWorkspaceSpawnToken: vi.fn((workspaceId: string) => world.spawnToken(workspaceId)),
  fetchWorkspaceStatusOnServer: async (id: string) => ({ online: world.online.has(id) }),
  fetchServerWorkspaces: async () => world.workspaces,
  notifySpawnPhase: vi.fn(async () => undefined),
  notifySpawnFailed: vi.fn(async () => undefined),
  waitForWorkspaceOnlineOnServer: async (id: string) => ({ online: world.online.has(id) }),
}));
for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => undefined);

world.folder = mkdtempSync(join(tmpdir(), 'kavu-spawner-'));
afterAll(() => rmSync(world.folder, { recursive: true, force: true }));
const project = join(world.folder, 'project');
mkdirSync(project);

/** Writes down how it was started and what it is told; a file in its folder says with which code it ends at once. */
const clientFolder = join(world.folder, 'companions/remote-client/dist');
mkdirSync(clientFolder, { recursive: true });
writeFileSync(join(clientFolder, 'package.json'), '{"type":"module"}');
writeFileSync(
  join(clientFolder, 'cli.js'),
  `import { appendFileSync, existsSync, readFileSync } from 'node:fs';
  const [, , , server, , workspace, , folder, , clientId] = process.argv;
  const note = (text) => appendFileSync(folder + '/notes', text + '\\n');
  note(['started', process.pid, server, workspace, process.env.CORVESSA_TOKEN, process.env.CORVESSA_PARENT_PID].join(' '));
  if (existsSync(folder + '/exit')) process.exit(Number(readFileSync(folder + '/exit', 'utf8')));
  process.stdin.setEncoding('utf8').on('data', (text) => note(text.trim()));`,
);

let spawner: typeof import('.');
let client: typeof import('../backend-client');

const notes = (folder = project): string[] => {
  try {
    return readFileSync(join(folder, 'notes'), 'utf8').trim().split('\n');
  } catch {
    return [];
  }
};
const starts = (folder = project) => notes(folder).filter((line) => line.startsWith('started'));
const userRoot = join(world.folder, '.kavu/users/ada');

beforeEach(async () => {
  vi.resetModules();
  vi.clearAllMocks();
  spawner = await import('.');
  client = await import('../backend-client');
  world.user = 'ada';
  world.online.clear();
  world.spawnToken = async (workspaceId) => `token of ${workspaceId}`;
});
afterEach(async () => {
  spawner.setWorkspaceSpawnerShuttingDown(true);
  await spawner.killAllWorkspaces();
  for (const folder of [project, userRoot]) {
    for (const name of ['notes', 'exit']) rmSync(join(folder, name), { force: true });
  }
});

test('a folder gets one client however often it is asked for, and only the own folder learns who the user is', async () => {
  const id = 'ada/desk/w1';
  await Promise.all([spawner.spawnWorkspace(id, project), spawner.spawnWorkspace(id, project)]);
  await expect.poll(starts).toHaveLength(1);
  const parent = `${process.pid}`;
  expect(starts()[0]).toMatch(/^started \d+ wss:\/\/service.test desk\/w1 token of ada\/desk\/w1 \d+$/);
  expect(starts()[0]).toContain(parent);
  // It was not online yet, so it was told to connect, but it is too young to be replaced.
  await expect.poll(notes).toContain('reconnect-now');

  const root = await spawner.ensureUserRootWorkspaceSpawned();
  expect(root).toEqual({ workspaceId: 'ada/desk/user-root', path: userRoot, status: 'spawned' });
  spawner.updateRemoteClientUserTokens('access later');
  await expect
    .poll(() => notes(userRoot).slice(1))
    .toEqual(['{"type":"user-token","token":"access ada"}', '{"type":"user-token","token":"access later"}']);
  expect((await spawner.ensureUserRootWorkspaceSpawned()).status).toBe('already_local');
  expect(notes().join()).not.toContain('user-token');
  const gone = join(world.folder, 'gone');
  await expect(spawner.spawnWorkspace('ada/desk/w2', gone)).rejects.toThrow(`There is no folder "${gone}"`);
});

test('nothing starts for a user who has left, and nobody waits for it', async () => {
  let answer = (_token: string) => {};
  world.spawnToken = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  const start = spawner.spawnWorkspace('ada/desk/w1', project);
  await expect.poll(() => vi.mocked(client.createWorkspaceSpawnToken).mock.calls.length).toBe(1);
  spawner.setWorkspaceSpawnerShuttingDown(true);
  await spawner.killAllWorkspaces();
  // The next user is there before the answer.
  spawner.setWorkspaceSpawnerShuttingDown(false);
  world.user = 'bob';
  answer('late');
  await start;
  world.workspaces = [];
  expect(await spawner.getWorkspaceListSnapshot()).toEqual({ workspaces: [], error: null });

  spawner.setUserRootRuntimeOwner(() => new Promise(() => {}));
  const ensured = spawner.spawnWorkspace('bob/desk/user-root', '');
  await new Promise((resolve) => setTimeout(resolve, 20));
  spawner.setWorkspaceSpawnerShuttingDown(true);
  await Promise.all([spawner.killAllWorkspaces(), ensured]);
  expect(starts()).toEqual([]);
});

test('a client that dies at once comes back after growing pauses; one that is stopped stays away', async () => {
  world.pauses.length = 0;
  let isAway = true;
  world.spawnToken = async (workspaceId) => {
    if (starts().length < 2 || !isAway) return `token of ${workspaceId}`;
    isAway = false;
    throw new client.RequestFailedError('The service has a problem.', 503, true);
  };
  writeFileSync(join(project, 'exit'), '1');
  await spawner.spawnWorkspace('ada/desk/w1', project);
  await expect.poll(() => starts().length).toBeGreaterThan(3);
  await spawner.killWorkspace('ada/desk/w1');
  expect(world.pauses.slice(0, 2)).toEqual([1000, 2000]);
  rmSync(join(project, 'exit'));
  const count = starts().length;
  await spawner.spawnWorkspace('ada/desk/w1', project);
  await expect.poll(() => starts().length).toBe(count + 1);
  await spawner.killWorkspace('ada/desk/w1');
  expect(spawner.getWorkspaceRecoveryState()).toMatchObject([
    { workspaceId: 'ada/desk/w1', lastExitReason: 'crash', inProgress: false, spawned: false },
  ]);
  expect(client.notifySpawnFailed).not.toHaveBeenCalled();
});

test('a client that cannot be ended stays listed, and whoever closes its access is told so', async () => {
  await spawner.spawnWorkspace('ada/desk/w1', project);
  const kill = vi.spyOn(process, 'kill').mockImplementation((_pid, signal) => {
    if (signal === 0) return true;
    throw new Error('EPERM');
  });
  await expect(spawner.killWorkspace('ada/desk/w1')).rejects.toThrow(`Agents still have access to "${project}"`);
  expect((await spawner.getWorkspaceListSnapshot()).workspaces).toMatchObject([{ workspaceId: 'ada/desk/w1' }]);
  kill.mockRestore();
  await spawner.killWorkspace('ada/desk/w1');
  expect((await spawner.getWorkspaceListSnapshot()).workspaces).toEqual([]);
});

test('a client that is too old is not started again by itself, but when it is asked for', async () => {
  mkdirSync(userRoot, { recursive: true });
  writeFileSync(join(userRoot, 'exit'), '80');
  spawner.startWorkspaceReconciliationLoop('test');
  await spawner.runWorkspaceReconciliationNow();
  const told = ['ada/desk/user-root', 'Kavu needs to be updated before this workspace can reconnect.'];
  await expect.poll(() => vi.mocked(client.notifySpawnFailed).mock.calls).toEqual([told]);
  await spawner.runWorkspaceReconciliationNow();
  expect(starts(userRoot)).toHaveLength(1);
  rmSync(join(userRoot, 'exit'));
  expect((await spawner.ensureUserRootWorkspaceSpawned()).status).toBe('spawned');
  await spawner.killWorkspace('ada/desk/user-root');
  await spawner.runWorkspaceReconciliationNow();
  spawner.stopWorkspaceReconciliationLoop('test');
  expect(starts(userRoot).length).toBeLessThanOrEqual(2);
  expect((await spawner.getWorkspaceListSnapshot()).workspaces).toEqual([]);
});

test('a runtime that another program runs is left to it', async () => {
  // On a busy computer its answer may take longer than anybody would wait for it.
  const limits = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => new AbortController().signal);
  let status = 500;
  const secrets: unknown[] = [];
  const server = createServer((request, response) => {
    secrets.push(request.headers['x-kavu-broker-secret']);
    response.writeHead(status).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.stubEnv('HOME', world.folder);
  const record = { origin, secret: 's', pid: process.pid, user_id: 'ada', backend_url: 'https://service.test' };
  const brokers = join(world.folder, '.kavu/runtime-brokers');
  mkdirSync(brokers, { recursive: true });
  const write = (name: string, fields: object) =>
    writeFileSync(
      join(brokers, name),
      JSON.stringify({ ...record, machine_id: 'desk', capabilities: ['local-agent.runtime'], ...fields }),
    );
  write('elsewhere.json', { origin: 'http://stranger.test:80' });
  write('tokens-only.json', { capabilities: ['auth.token'] });
  write('ended.json', { pid: 2 ** 22 + 1 });
  write('runtime.json', {});
  appendFileSync(join(brokers, 'broken.json'), '{');
  expect((await spawner.ensureUserRootWorkspaceSpawned()).status).toBe('already_online');
  expect(secrets).toEqual(['s']);
  status = 403;
  expect((await spawner.ensureUserRootWorkspaceSpawned()).status).toBe('spawned');
  spawner.setUserRootRuntimeOwner(async () => true);
  expect((await spawner.ensureUserRootWorkspaceSpawned()).status).toBe('already_online');
  await spawner.withUserRootRuntimeHandover(async () => {
    await expect(spawner.ensureUserRootWorkspaceSpawned()).rejects.toThrow('The local connection is switching');
  });
  limits.mockRestore();
  vi.unstubAllEnvs();
  server.close();
});

test('the list has each folder once, also when it was served under another id before', async () => {
  await spawner.spawnWorkspace('ada/desk/new', project);
  const record = { machine: 'mac-1', deviceDisplayName: 'MacBook', path: `${project}/`, online: false };
  world.workspaces = [
    { ...record, workspaceId: 'ada/desk/old' },
    { ...record, workspaceId: 'ada/desk/other', path: '/other', lastActive: '2020-01-01T00:00:00Z' },
    { ...record, workspaceId: 'ada/desk/both', online: true, lastActive: 'yesterday' },
  ];
  const { workspaces } = await spawner.getWorkspaceListSnapshot();
  expect(workspaces.map(({ workspaceId, machine, status }) => `${workspaceId} ${machine} ${status}`).sort()).toEqual([
    'ada/desk/both MacBook online',
    'ada/desk/new MacBook (mac-1) reconnecting',
    'ada/desk/other MacBook offline',
  ]);
  expect(workspaces.at(-1)).toMatchObject({ workspaceId: 'ada/desk/other', spawnedAt: Date.UTC(2020) });
});
