/*
 * Tests the agent store against a real HTTP server and a real temporary home folder;
 * configuration, sign-in, machine identity and paths are mocked. Each test sets `answer` to decide
 * what the back end says, calls the store, and then looks at the recorded requests and at the
 * files on disk. The mocks read the shared `world` object at the time of each call, so a test can
 * sign the user out or switch accounts in the middle of an operation. Home folder, user, requests
 * and answers are reset before every test.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AgentCard, AgentConfig } from '../../../shared/types';

/**
 * Mock factories are hoisted above ordinary constants, so the state they share has to be hoisted
 * with them.
 */
const world = vi.hoisted(() => ({ url: '', home: '', user: 'aaaaaaaaaaaaaaaaaaaaaaaa' as string | null }));

vi.mock('../../config', () => ({
  // A getter, because the port is known only after beforeAll has started the server, when the
  // store is already loaded.
  get BACKEND_URL() {
    return world.url;
  },
}));
vi.mock('../auth', () => ({
  ensureValidToken: async () => undefined,
  getAuthHeader: async () => ({ Authorization: 'Bearer t' }),
  getSafeUserId: async () => world.user,
  currentUserId: async () => world.user,
}));
vi.mock('../system-info', () => ({ getMachineId: () => 'here', getMachineName: () => 'desk-here' }));
vi.mock('../workspace-paths', () => ({ resolveUsersBase: () => join(world.home, '.kavu', 'users') }));
vi.mock('../../../platform', () => ({ app: { isPackaged: false, appFolder: process.cwd() }, system: {} }));

const store = await import('.');

/**
 * What is left out means status 200, an empty JSON object and the JSON content type. With hangUp
 * the connection is cut and no answer is sent at all.
 */
type Answer = { status?: number; body?: unknown; type?: string; hangUp?: boolean };
const requests: { method: string; path: string; body: Record<string, unknown> }[] = [];
let answer: (method: string, path: string) => Answer = () => ({});
let server: Server;

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  let text = '';
  for await (const chunk of request) text += chunk;
  // A request without a body is recorded as {}, so tests can read fields of any recorded body.
  return text ? JSON.parse(text) : {};
}

beforeAll(async () => {
  server = createServer(async (request, response) => {
    const { method = '', url = '' } = request;
    // Recorded before the answer is chosen, so an `answer` function can go by requests.length,
    // which already counts the current request.
    requests.push({ method, path: url, body: await readBody(request) });
    const { status = 200, body = {}, type = 'application/json', hangUp } = answer(method, url);
    if (hangUp) request.socket.destroy();
    else response.writeHead(status, { 'content-type': type }).end(JSON.stringify(body));
  });
  // Port 0 lets the system pick a free one, which is read back from the server's address.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  world.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterAll(() => server.close());

beforeEach(() => {
  // The home is still '' before the first test, when there is nothing to remove.
  if (world.home) rmSync(world.home, { recursive: true, force: true });
  world.home = mkdtempSync(join(tmpdir(), 'kavu-agents-'));
  world.user = 'aaaaaaaaaaaaaaaaaaaaaaaa';
  // Emptied in place, since the server's handler and the helpers all refer to this one array.
  requests.length = 0;
  answer = () => ({});
});

/**
 * Spells out the first user's id and not world.user, so it still points to that user's folder
 * after a test has switched accounts.
 */
const folder = (slug: string) => join(world.home, '.kavu', 'users', 'aaaaaaaaaaaaaaaaaaaaaaaa', 'agents', slug);
const card = { name: 'Ada' } as AgentCard;
const config = {} as AgentConfig;
const sent = () => requests.map(({ method, path }) => `${method} ${path}`);

test('a new agent gets its folder, documents and memory; seeding never rewrites them', async () => {
  answer = (method, path) =>
    path.endsWith('/docs')
      ? { body: { soul_md: 'brave' } }
      : { status: method === 'POST' ? 201 : 200, body: { slug: 'ada', name: 'Ada' } };
  // The text comes with blank space around it and is expected in the file as 'brave' with a single
  // newline.
  const agent = await store.createAgent('ada', card, config, undefined, '\n\n brave \n', '  ');
  expect(agent).toMatchObject({ slug: 'ada', card: { name: 'Ada' }, soul_md: 'brave', docsAvailable: true });
  expect(agent.project.workspace_path).toBe(join(folder('ada'), 'workspace'));
  expect(readFileSync(join(folder('ada'), 'SOUL.md'), 'utf8')).toBe('brave\n');
  expect(readFileSync(join(folder('ada'), 'IDENTITY.md'), 'utf8')).toMatch(/^# Who you are/);
  expect(readFileSync(join(folder('ada'), 'memory', 'MEMORY.md'), 'utf8')).toBe('# Memory\n\n');
  writeFileSync(join(folder('ada'), 'SOUL.md'), 'mine');
  // The spaces around the slug must not lead to another folder. SOUL.md was changed by hand just
  // before, which shows that preparing the files again leaves existing ones as they are.
  await store.ensureLocalAgentFilesReady(' ada ');
  expect(readFileSync(join(folder('ada'), 'SOUL.md'), 'utf8')).toBe('mine');
});

test('a refused or half-done creation removes only the folder that it made', async () => {
  answer = () => ({ status: 422, body: { detail: 'Name is taken' } });
  await expect(store.createAgent('ada', card, config)).rejects.toThrow('Name is taken');
  expect(existsSync(folder('ada'))).toBe(false);

  // This folder existed before the creation, so the rollback may not remove it.
  mkdirSync(join(folder('ada'), 'workspace'), { recursive: true });
  writeFileSync(join(folder('ada'), 'workspace', 'old.txt'), 'work of years');
  // A folder in the place of the document makes writing it fail. By then the back end has accepted
  // the agent, so the store has to delete it there as well.
  mkdirSync(join(folder('ada'), 'SOUL.md'));
  answer = () => ({});
  await expect(store.createAgent('ada', card, config)).rejects.toThrow(/server-side agent was rolled back/);
  expect(sent()).toContain('DELETE /api/agents/ada');
  expect(existsSync(join(folder('ada'), 'workspace', 'old.txt'))).toBe(true);
});

test('the refusal of a second creation leaves the first one its documents', async () => {
  let posts = 0;
  // The first POST to arrive creates the agent and the second is told that the slug is taken.
  // Other requests always find the agent.
  answer = (method) => {
    if (method !== 'POST') return { body: { slug: 'ada' } };
    posts += 1;
    return posts === 1 ? { status: 201, body: { slug: 'ada' } } : { status: 409, body: { detail: 'Slug is taken' } };
  };
  const project = { thread_id: '', workspace_path: '/work', machine_id: 'here', machine_name: 'desk-here' };
  const create = () => store.createAgent('ada', card, config, project, 'brave');
  const outcomes = await Promise.allSettled([create(), create()]);
  // Sorted, because either of the two calls may be the one that loses.
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(readFileSync(join(folder('ada'), 'SOUL.md'), 'utf8')).toBe('brave\n');
});

test('an agent whose creation was heard, but not answered, is there', async () => {
  // The back end receives the POST but the connection breaks before an answer. The store has to
  // find out by asking for the agent, and here it finds the one it wanted.
  answer = (method) => (method === 'POST' ? { hangUp: true } : { body: { slug: 'ada', name: 'Ada', description: '' } });
  expect(await store.createAgent('ada', card, config, undefined, 'brave')).toMatchObject({ card: { name: 'Ada' } });
  expect(readFileSync(join(folder('ada'), 'SOUL.md'), 'utf8')).toBe('brave\n');
  // The same break, but the agent found under the handle has another name than the card, so it is
  // not taken for the one just requested and the creation fails.
  answer = (method) => (method === 'POST' ? { hangUp: true } : { body: { slug: 'bea', name: 'Another one' } });
  await expect(store.createAgent('bea', card, config)).rejects.toThrow();
});

test('conversations find their working folder also after a change of the handle', async () => {
  answer = () => ({ body: { name: 'Ada' } });
  const plan = (slug: string) => join(folder(slug), 'workspace', 'plan.md');
  mkdirSync(join(folder('ada'), 'workspace'), { recursive: true });
  writeFileSync(plan('ada'), 'first things first');
  // The handle goes from ada to bea, back to ada and on to cleo, so an old handle is also taken up
  // again on the way.
  await store.updateAgent('ada', card, config, 'v1', 'bea');
  await store.updateAgent('bea', card, config, 'v2', 'ada');
  await store.updateAgent('ada', card, config, 'v3', 'cleo');
  // Both former handles must still lead to the files that now belong to cleo.
  for (const slug of ['ada', 'bea', 'cleo']) expect(readFileSync(plan(slug), 'utf8')).toBe('first things first');
  expect((await store.listFiles('cleo', 'agents/bea')).files).toEqual([{ name: 'workspace', type: 'dir' }]);
  // Whoever gets the handle next has a folder of their own.
  await store.createAgent('ada', card, config);
  // The new ada starts empty instead of inheriting the old path, and the check after it makes sure
  // that bea and cleo still reach the plan.
  expect(readdirSync(join(folder('ada'), 'workspace'))).toEqual([]);
  for (const slug of ['bea', 'cleo']) expect(readFileSync(plan(slug), 'utf8')).toBe('first things first');
  // Also one that was made on another device.
  answer = () => ({ body: { agents: [{ slug: 'bea', name: 'Bea' }] } });
  // The list names an agent bea that this device did not create. Reading it is enough to end the
  // old use of that handle and give the agent an empty workspace.
  await store.getAll();
  expect(readdirSync(join(folder('bea'), 'workspace'))).toEqual([]);
});

test('the folder of a deleted agent keeps nobody from its handle, and its files are kept', async () => {
  mkdirSync(folder('ada'), { recursive: true });
  mkdirSync(folder('bea'), { recursive: true });
  writeFileSync(join(folder('bea'), 'old.txt'), 'work of years');
  answer = () => ({ body: { name: 'Ada' } });
  const rename = () => store.updateAgent('ada', card, config, 'v1', 'bea');
  // The back end still answers for bea here, so the handle counts as taken and the rename is
  // refused.
  await expect(rename()).rejects.toThrow('Agent with slug "bea" already exists');
  // Now the back end knows no bea, so the folder on disk is a leftover that has to make way.
  answer = (method, path) => (method === 'GET' && path === '/api/agents/bea' ? { status: 404 } : { body: {} });
  expect(await rename()).toMatchObject({ slug: 'bea' });
  expect(existsSync(join(folder('bea'), 'old.txt'))).toBe(false);
  // Two levels up from the agent's folder is the user's own folder, where former-agents stands
  // beside agents.
  const kept = join(folder('bea'), '../../former-agents');
  // The name of the kept folder is not fixed, so the first entry is read.
  expect(readFileSync(join(kept, readdirSync(kept)[0]!, 'old.txt'), 'utf8')).toBe('work of years');
});

test('an agent gets another handle only where its folder can follow', async () => {
  // The project belongs to machine 'there', while the mock calls this one 'here'.
  answer = () => ({ body: { slug: 'ada', name: 'Ada', project: { machine_id: 'there', machine_name: 'Study' } } });
  await expect(store.updateAgent('ada', card, config, 'v1', 'bea')).rejects.toThrow('This agent works on Study.');
  // Only the lookup was sent: the refusal comes before anything is changed on the back end.
  expect(sent()).toEqual(['GET /api/agents/ada']);
});

test('a rename whose documents cannot be saved is undone on both sides', async () => {
  mkdirSync(folder('ada'), { recursive: true });
  answer = (method, path) => {
    // Only saving the documents fails; the PATCH that renames the agent succeeds before it, so
    // there is something to undo.
    if (method === 'PUT') return { status: 500, body: 'disk full' };
    return { body: path.endsWith('/docs') ? { soul_md: 'old' } : { slug: 'ada', name: 'Ada' } };
  };
  const update = store.updateAgent('ada', card, config, 'v1', 'bea', undefined, 'new');
  await expect(update).rejects.toThrow(/Structured changes were rolled back/);
  // The second PATCH has to go to bea, since that is the agent's handle once the first one has
  // succeeded.
  expect(requests.filter(({ method }) => method === 'PATCH').map(({ path, body }) => [path, body.slug])).toEqual([
    ['/api/agents/ada', 'bea'],
    ['/api/agents/bea', 'ada'],
  ]);
  // Neither a folder nor a link named bea may remain from the rename that was undone.
  expect(readdirSync(join(folder('ada'), '..'))).toEqual(['ada']);
});

test("an account change in the middle of an operation leaves the next user's folder alone", async () => {
  const operations = [
    () => store.createAgent('ada', card, config),
    () => store.updateAgent('ada', card, config),
    () => store.updateAgentConfig('ada', config),
    () => store.readAgent('ada'),
  ];
  // Switches the account while the request is under way, so that the store continues with another
  // user signed in.
  answer = () => {
    world.user = 'bbbbbbbbbbbbbbbbbbbbbbbb';
    return { body: { slug: 'ada', name: 'Ada' } };
  };
  for (const operation of operations) {
    // Each operation has to start as the first user, as the one before it ended with the second.
    world.user = 'aaaaaaaaaaaaaaaaaaaaaaaa';
    await operation();
  }
  // A store that looked up the user again after the answer would have created a folder for the
  // second one.
  expect(readdirSync(join(world.home, '.kavu', 'users'))).toEqual(['aaaaaaaaaaaaaaaaaaaaaaaa']);
});

test('an outage is not an empty list, and leaves an agent its thread', async () => {
  answer = () => ({ status: 503, body: { message: 'Down for a moment' } });
  await expect(store.getAll()).rejects.toThrow('Down for a moment');
  // With the back end down it is unknown whether the agent has a thread. The result is null, and
  // the requests below show that no PATCH tried to store a new one.
  expect(await store.ensureDedicatedThread('ada')).toBeNull();
  expect(sent()).toEqual(['GET /api/agents', 'GET /api/agents/ada']);
  world.user = null;
  await expect(store.getAll()).rejects.toThrow('[agents] Missing user_id for local storage path');
});

test("an agent's new thread is used also when it could not be stored, and that is told", async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  // Reading works and hands out thread t1, but storing it is refused.
  answer = (method) =>
    method === 'PATCH' ? { status: 403, body: { message: 'Read only' } } : { body: { slug: 'ada', thread_id: 't1' } };
  expect(await store.ensureDedicatedThread('ada')).toBe('t1');
  // The error is the second argument of the log call, after its text.
  expect(logged.mock.lastCall?.[1]).toMatchObject({ message: 'Read only' });
  logged.mockRestore();
});

test('whatever an agent leaves in its folder, the rest is listed and nothing is read without an end', async () => {
  const place = join(folder('ada'), 'workspace');
  mkdirSync(place, { recursive: true });
  writeFileSync(join(place, 'plan.md'), 'Plan');
  writeFileSync(join(place, 'vast.log'), '');
  // Extends the empty file to 2 ** 33 bytes, which is 8 GiB, without writing any content. The
  // reader has to refuse it by its size.
  truncateSync(join(place, 'vast.log'), 2 ** 33);
  // A link that points to itself cannot be resolved; asking for its target fails, and that may not
  // spoil the whole listing.
  symlinkSync('loop', join(place, 'loop'));
  // A device is no regular file, and its size says nothing about how much a read would deliver.
  symlinkSync('/dev/null', join(place, 'device'));
  const { files } = await store.listFiles('ada', 'agents/ada/workspace');
  expect(files.map(({ name }) => name)).toEqual(['device', 'loop', 'plan.md', 'vast.log']);
  const read = (name: string) => store.readFile('ada', `agents/ada/workspace/${name}`);
  expect(await read('plan.md')).toBe('Plan');
  await expect(read('device')).rejects.toThrow('not a file that can be read');
  await expect(read('vast.log')).rejects.toThrow('too large');
});

test('a page of the network in between is no answer', async () => {
  // Saved while the back end still answers properly, so that there is an account whose state can
  // be checked after the failed logout.
  await store.saveChannelConfig('ada', 'wechat', 'us', {});
  // The status is 200, so only the content type reveals that the back end did not answer.
  answer = () => ({ type: 'text/html', body: '<html>Sign in to this network</html>' });
  const foreign = 'Something other than Kavu has answered';
  await expect(store.deleteAgent('ada')).rejects.toThrow(foreign);
  await expect(store.logoutChannel('ada', 'wechat', 'us')).rejects.toThrow(foreign);
  await expect(store.syncLocalDesktopBridgeConfigs('ada')).rejects.toThrow(foreign);
  // The logout was never confirmed, so the account has to stay enabled locally.
  expect(await store.enabledBridgeAccounts('wechat')).toEqual(['us']);
  // A 404 as HTML may come from anything in between and proves no deletion; the JSON one after it
  // does.
  answer = () => ({ status: 404, type: 'text/html' });
  await expect(store.isDeleted('ada')).rejects.toThrow('404');
  answer = () => ({ status: 404 });
  expect(await store.isDeleted('ada')).toBe(true);
});

test('a blank budget is none, not one of nothing', () => {
  // Number(' ') is 0, so a plain conversion would turn a blank field into a budget of nothing. A 0
  // that was really entered stays 0.
  const budgets = [' ', '12.5', 0].map((budget) => store.validateConfig({ daily_budget_usd: budget }).daily_budget_usd);
  expect(budgets).toEqual([undefined, 12.5, 0]);
});

// Joined to the agents folder, these would lead out of it, deeper into it or to the folder itself.
test.each(['..', '../x', 'a/b', '.', ''])('the slug %j names no folder', async (slug) => {
  await expect(store.getDefaultWorkspacePath(slug)).rejects.toThrow();
});

test('concurrent preparations share one run; a failed one can be tried again', async () => {
  answer = () => ({ status: 404 });
  const both = await Promise.allSettled([
    store.ensureLocalAgentFilesReady('ada'),
    store.ensureLocalAgentFilesReady('ada'),
  ]);
  expect(both.map((result) => result.status)).toEqual(['rejected', 'rejected']);
  // Both calls failed with the same 404, yet one request was sent, so the second call joined the
  // run of the first.
  expect(requests).toHaveLength(1);
  // A prompt waits for it, which a single troubled answer must not send back.
  answer = () => (requests.length === 2 ? { status: 502 } : { body: { slug: 'ada' } });
  // Request 1 was the failed run above. Request 2 gets the 502, and the preparation must ask once
  // more by itself to succeed.
  await store.ensureLocalAgentFilesReady('ada');
  expect(existsSync(join(folder('ada'), 'SOUL.md'))).toBe(true);
});

test.each([
  ['.', 'agents'],
  ['agents/../agents', 'ada'],
])('browsing %s shows what is there', async (path, first) => {
  mkdirSync(folder('ada'), { recursive: true });
  const listing = await store.listFiles('any', path);
  // The path comes back as it was given, not normalised, while the entries are those of the
  // resolved folder.
  expect([listing.path, listing.files[0]]).toEqual([path, { name: first, type: 'dir' }]);
  await expect(store.listFiles('any', '../..')).rejects.toThrow('Path traversal not allowed');
});

test('the files of agents are followed only as long as somebody is signed in', async () => {
  const failed = vi.spyOn(console, 'error').mockReturnValue();
  await store.startAgentFileSync(5);
  store.stopAgentFileSync();
  const late = store.startAgentFileSync(5);
  // Called while the second start is still pending, so stopping must also prevent a start that has
  // not finished.
  store.stopAgentFileSync();
  await late;
  // A sync that survived would find no user during the wait and log an error, which the last check
  // would see.
  world.user = null;
  await new Promise((resolve) => setTimeout(resolve, 50));
  world.user = 'aaaaaaaaaaaaaaaaaaaaaaaa';
  expect(failed).not.toHaveBeenCalled();
});
