/*
 * Runs a real local service and drives its install, hook, permission and server routes over HTTP.
 * A Git repository built once in a temporary folder supplies the skill and the plugin, so the
 * fetching code clones something real without a network. Service and repository are shared by the
 * tests, while each test gets a new client and counts on that client's lists being empty at the
 * start. The first two tests cover installing and its refusals, the third a project, the last
 * changes made at the same moment. Later steps within a test build on what earlier ones stored.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type LocalService, startService } from '.';
import { TestClient } from './test-client';

let folder: string;
let repository: string;
let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kavu-extensions-'));
  // Each file takes a different path through the readers: a quoted description, an author given as
  // an object, a skill without a head that must take its folder's name, and a hook without a
  // matcher.
  const files = {
    'tidy/SKILL.md': '---\nname: tidy\ndescription: "Tidies up"\n---\nSort everything.\n',
    'desk/plugin.json': JSON.stringify({ name: 'desk', version: '2.1.0', author: { name: 'Kim' } }),
    'desk/skills/ledger/SKILL.md': '# No head\n',
    'desk/hooks/hooks.json': JSON.stringify({ hooks: { Stop: [{ hooks: [{ type: 'command', command: 'bye.sh' }] }] } }),
  };
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  // The identity is passed with each call, because a commit fails on a machine where Git has no
  // name and email set up.
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', folder, '-c', 'user.name=Kim', '-c', 'user.email=kim@example.com', ...args]);
  git('init', '--quiet');
  git('add', '.');
  // A clone carries only what is committed, so files that were merely written would be missing
  // from the install.
  git('commit', '--quiet', '-m', 'All');
  // `fetchPackage` accepts only addresses with a scheme; the bare folder path would be refused
  // before any clone.
  repository = pathToFileURL(folder).href;
  // Without a port any free one is taken, and without a data file nothing outlives the run.
  service = await startService({ pace: 0, quiet: true });
});
afterAll(async () => {
  await service.close();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  client = new TestClient(service);
});

const read = async (path: string) => (await client.request('GET', path)).body;
/**
 * `place` is spread last and replaces the default as a whole, so a call for an agent has to name
 * its scope as well as its slug.
 */
const git = (kind: string, plugin_path: string, place: object = { scope: 'user' }) =>
  client.request('POST', '/api/install', { source_type: 'git', source_url: repository, plugin_path, kind, ...place });

test('what is installed from a repository stands in every list until it is removed', async () => {
  const skill = (await git('skill', 'tidy')).body;
  expect(skill).toMatchObject({ kind: 'skill', name: 'tidy', scope: 'user', source_url: repository });
  const plugin = (await git('plugin', 'desk', { scope: 'agent', agent_slug: 'main' })).body;
  // The same once more is still one.
  expect((await git('skill', 'tidy')).body.id).toBe(skill.id);
  // Three installs have been made by now, but the repeated skill must not add a second entry. The
  // list keeps the order of installing.
  expect((await read('/api/installed')).items.map(({ name }: { name: string }) => name)).toEqual(['tidy', 'desk']);

  const skills = await read('/api/agents/main/skills/by-scope');
  // `ledger` has no head in its `SKILL.md`, so its name comes from the folder, and its source is
  // the plugin that brought it rather than a level.
  expect(skills.skills_by_scope).toMatchObject({
    user: [{ name: 'tidy', description: 'Tidies up' }],
    plugin: [{ name: 'ledger', source: 'desk' }],
  });
  // The plugin was installed for `main` alone, so the user's own level must not show what it
  // contributes.
  expect((await read('/api/agents/_user/skills/by-scope')).skills_by_scope.plugin).toEqual([]);
  // `toEqual` also proves that the plugin's skills and hooks are left out of this entry. The
  // absent description turns into an empty text, and the author is the `name` inside the object.
  expect((await read('/api/agents/main/plugins/by-scope')).plugins_by_scope.agent).toEqual([
    { name: 'desk', version: '2.1.0', description: '', author: 'Kim' },
  ]);
  expect((await read('/api/agents/main/hooks/by-scope')).hooks_by_scope.plugin).toMatchObject([{ event: 'Stop' }]);

  const other = new TestClient(service);
  // Another client is told that the entry does not exist. The owner's delete on the next line
  // still finds it.
  expect((await other.request('DELETE', `/api/install/${plugin.id}`)).status).toBe(404);
  await client.request('DELETE', `/api/install/${plugin.id}`);
  // The second way to remove something: by kind and name instead of by the id from the install.
  await client.request('DELETE', '/api/user/content?kind=skill&name=tidy');
  expect((await read('/api/installed')).items).toEqual([]);
  // `ledger` was never installed by itself, so it has to vanish together with its plugin.
  expect((await read('/api/agents/main/skills/by-scope')).skills_by_scope).toMatchObject({ user: [], plugin: [] });
});

// Each row replaces or adds fields in an otherwise usable request. The second address fails the
// scheme check before Git starts, while `../..` is refused only after the clone. `desk` exists but
// is a plugin, so it has no `SKILL.md` at its top.
test.each([
  [{ source_url: 'file:///nowhere/at/all' }, 'could not be fetched'],
  [{ source_url: '--upload-pack=touch /tmp/x' }, 'address of a Git repository'],
  [{ plugin_path: '../..' }, 'must lie in the repository'],
  [{ plugin_path: 'desk' }, 'no SKILL.md'],
  [{ scope: 'agent', agent_slug: 'gone' }, 'Agent not found'],
])('an installation that cannot be done says why: %o', async (change, reason) => {
  const install = { source_type: 'git', source_url: repository, kind: 'skill', scope: 'user', ...change };
  const { status, body } = await client.request('POST', '/api/install', install);
  expect(status).toBeGreaterThanOrEqual(400);
  expect(body.detail).toContain(reason);
  // A refused install must leave no half-made entry behind.
  expect((await read('/api/installed')).items).toEqual([]);
});

test('a project has its own plugins, servers and decisions', async () => {
  // The id contains slashes, so it must be encoded to remain a single segment of the path.
  const workspaceId = `${client.account.userId}/machine/12345678`;
  const path = `/api/workspace/${encodeURIComponent(workspaceId)}`;
  // The message makes the project known: it ties the workspace id to the folder that the installs
  // below name as `project_dir`.
  await client.request('POST', '/api/chat/message', {
    thread_id: crypto.randomUUID(),
    content: 'hello',
    agent_slug: 'main',
    workspace_id: workspaceId,
    workspace_path: '/home/kim/party',
  });
  const offer = { source_type: 'marketplace', plugin_name: 'careful-edits', kind: 'plugin', scope: 'workspace' };
  // No project of this user lies in `/elsewhere`, so the same offer that succeeds on the next line
  // finds nothing here.
  expect((await client.request('POST', '/api/install', { ...offer, project_dir: '/elsewhere' })).status).toBe(404);
  expect((await client.request('POST', '/api/install', { ...offer, project_dir: '/home/kim/party' })).status).toBe(201);
  expect((await read(`${path}/content/plugins`)).plugins).toMatchObject([{ name: 'careful-edits' }]);
  expect((await read(`${path}/content/skills`)).skills).toMatchObject([{ name: 'proofread', scope: 'plugin' }]);

  const query = `scope=workspace&workspace_id=${encodeURIComponent(workspaceId)}`;
  // Assigning to the key `__proto__` of a plain object sets its prototype instead of adding an
  // entry. The server must still come back as an own key, which building the record with
  // `Object.fromEntries` provides.
  const server = { name: '__proto__', server: { transport: 'stdio', command: 'files', args: [] } };
  expect((await client.request('POST', `/api/mcp/server/by-scope?${query}`, server)).status).toBe(200);
  // A name that is taken is a conflict; the second request must not silently replace the first
  // server.
  expect((await client.request('POST', `/api/mcp/server/by-scope?${query}`, server)).status).toBe(409);
  expect(Object.keys((await read(`${path}/content/mcp`)).mcpServers)).toEqual(['__proto__']);
  await client.request('DELETE', `/api/mcp/server/by-scope?name=__proto__&${query}`);
  expect((await read(`${path}/content/mcp`)).mcpServers).toEqual({});

  // The same rule is first allowed and then denied. The later decision has to move it, so it ends
  // in `deny` only and not in both lists.
  const rules = ['AgentMessaging(kim/main:send)'];
  for (const decision of ['allow', 'deny']) {
    await client.request('PUT', `${path}/permissions/decisions`, { rules, decision });
  }
  expect((await read(`${path}/content/permissions`)).permissions).toEqual({ allow: [], deny: rules, ask: [] });
  expect((await new TestClient(service).request('GET', `${path}/content/permissions`)).status).toBe(404);
});

test('hooks, rules and servers are added and removed one by one, also at once', async () => {
  const agent = 'scope=agent&agent_slug=main';
  // The same body serves for adding and removing: a hook has no id here and is found by its event,
  // matcher and command.
  const hook = (command: string) => ({
    event: 'Stop',
    matcher: { matcher: '*', hooks: [{ type: 'command', command }] },
  });
  const rules = ['Bash(git *)', 'WebSearch'];
  // The four requests run at once, so a change that overwrote another's result would show up as a
  // missing command or rule below.
  await Promise.all([
    ...['one.sh', 'two.sh'].map((command) =>
      client.request('POST', `/api/hooks/entry/by-scope?${agent}`, hook(command)),
    ),
    ...rules.map((rule) =>
      client.request('POST', `/api/permissions/entry/by-scope?${agent}`, { section: 'ask', rule }),
    ),
  ]);
  // Both commands share the event `Stop` and the pattern `*`, so they are expected inside one
  // matcher and the count is taken there.
  const commands = async () =>
    (await read('/api/agents/main/hooks/by-scope?scope=agent')).hooks[0]?.matchers[0].commands.length;
  const asked = async () => (await read('/api/agents/main/permissions/by-scope?scope=agent')).permissions[0].ask;
  expect(await commands()).toBe(2);
  // Requests sent together may be stored in either order, hence the sort; `rules` is already
  // written in sorted order.
  expect((await asked()).sort()).toEqual(rules);
  await client.request('DELETE', `/api/hooks/entry/by-scope?${agent}`, hook('one.sh'));
  await client.request('DELETE', `/api/permissions/entry/by-scope?${agent}`, { section: 'ask', rule: 'WebSearch' });
  expect(await commands()).toBe(1);
  expect(await asked()).toEqual(['Bash(git *)']);
  // It may stand in the agent's folder, whose computer is not connected.
  expect((await client.request('DELETE', `/api/hooks/entry/by-scope?${agent}`, hook('one.sh'))).status).toBe(409);
  expect((await client.request('POST', '/api/hooks/entry/by-scope?scope=system', hook('x'))).status).toBe(422);

  // An agent that comes later under the same handle begins with nothing.
  await client.request('DELETE', '/api/agents/main');
  // The new agent reuses the slug, but levels are keyed by the agent's id, so the rule left over
  // from the old `main` must not appear.
  await client.request('POST', '/api/agents', { slug: 'main', name: 'Next' });
  expect(await asked()).toEqual([]);
});
