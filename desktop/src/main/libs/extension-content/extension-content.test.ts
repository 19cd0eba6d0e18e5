/** The extension lists of each screen, against the running service. */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type LocalService, startService } from '../../../../../service';
import { ask, signIn, signInAnew } from '../test-sign-in';

/**
 * Vitest lifts the mock factories above the imports, so the object they use has to be lifted as
 * well. The home is filled in later by beforeAll; resolveUsersBase reads it on each call and so
 * gives the temporary folder.
 */
const world = vi.hoisted(() => ({ home: '' }));
vi.mock('../../config', async () => (await import('../test-sign-in')).config);
vi.mock('../auth', async () => (await import('../test-sign-in')).auth);
// The middle part of the workspace ids below is this machine id. A configured machine counts as
// local only when it equals 'here'.
vi.mock('../system-info', () => ({ getMachineId: () => 'here', getMachineName: () => 'desk' }));
vi.mock('../client-identity', () => ({}));
vi.mock('../workspace-paths', () => ({ resolveUsersBase: () => world.home }));
vi.mock('../workspace-spawner', () => ({ ensureUserRootWorkspaceReady: async () => undefined }));
vi.mock('../../../platform', () => ({ app: { isPackaged: false, appFolder: process.cwd() }, system: {} }));

const { getSessionPanelContent, getUserContentTab, getWorkspaceContentTab } = await import('.');
const agents = await import('../agent-store');

let service: LocalService;

beforeAll(async () => {
  world.home = mkdtempSync(join(tmpdir(), 'kavu-content-'));
  service = await startService({ pace: 0, quiet: true });
});
afterAll(async () => {
  await service.close();
  rmSync(world.home, { recursive: true });
});
beforeEach(() => {
  // A failure that one test planned but no request met would otherwise strike in the next test.
  service.control.clearFailures();
  signInAnew(service);
});

/**
 * The place is spread last and decides the scope. The same plugin can thus be installed for the
 * agent and for the project under one name.
 */
const installPlugin = (place: object) =>
  ask('POST', '/api/install', { source_type: 'marketplace', plugin_name: 'careful-edits', kind: 'plugin', ...place });
const server = { name: 'files', server: { transport: 'stdio', command: 'files' } };

/** A conversation in a project that has a plugin, a server and a rule of its own. */
async function inProject(): Promise<{ threadId: string; workspaceId: string }> {
  // The id holds slashes. It has to be encoded below to stay a single segment of the permissions
  // path.
  const workspaceId = `${signIn.user?.userId}/here/12345678`;
  const threadId = crypto.randomUUID();
  const place = { workspace_id: workspaceId, workspace_path: '/work/party' };
  // This message ties the thread to the project. The workspace_path sent here is the path that the
  // skills tab is expected to give back.
  await ask('POST', '/api/chat/message', { thread_id: threadId, content: 'hello', agent_slug: 'main', ...place });
  await installPlugin({ scope: 'workspace', project_dir: '/work/party' });
  const id = encodeURIComponent(workspaceId);
  await ask('POST', `/api/mcp/server/by-scope?scope=workspace&workspace_id=${id}`, server);
  await ask('PUT', `/api/workspace/${id}/permissions/decisions`, { rules: ['WebSearch'], decision: 'ask' });
  return { threadId, workspaceId };
}

test('a session shows what its user, its agent and its project have, each by its level', async () => {
  await installPlugin({ scope: 'agent', agent_slug: 'main' });
  await ask('POST', '/api/mcp/server/by-scope?scope=user', server);
  await ask('POST', '/api/permissions/entry/by-scope?scope=user', { section: 'ask', rule: 'WebSearch' });
  const { threadId, workspaceId } = await inProject();
  const show = (tab: string) => getSessionPanelContent(threadId, 'main', workspaceId, tab);

  const skills = await show('skills');
  expect(skills).toMatchObject({
    threadId,
    agentSlug: 'main',
    workspaceId,
    workspaceSkills: [{ workspaceId, path: '/work/party', isCurrent: true, items: [{ name: 'proofread' }] }],
    skillsScopeStatus: { system: { status: 'ok' }, plugin: { status: 'ok' } },
  });
  // The check of the tab narrows the type; on another tab the value is false and the comparison
  // fails. The order is that of the scopes, system before plugin, and proofread is here through
  // the agent's plugin, apart from the project's copy in workspaceSkills.
  expect(skills?.tab === 'skills' && skills.skills.map(({ name, scope }) => `${scope} ${name}`)).toEqual([
    'system summarize',
    'system plan-week',
    'plugin proofread',
  ]);
  expect(await show('plugins')).toMatchObject({ plugins: [{ name: 'careful-edits', layer: 'agent' }] });
  expect(await show('hooks')).toMatchObject({ hooks: [{ event: 'PostToolUse', scope: 'plugin' }] });
  // toMatchObject wants arrays of equal length, so there are exactly two servers. Both are named
  // files, and neither level hides the other.
  expect(await show('mcp')).toMatchObject({ mcpServers: [{ scope: 'user' }, { scope: 'workspace' }] });
  // Two levels that say the same are both shown.
  expect(await show('permissions')).toMatchObject({ permissions: { ask: ['WebSearch', 'WebSearch'] } });
  expect(await show('elsewhere')).toBeUndefined();

  // The decisions of a project that is away can't be changed, only seen.
  expect(await show('contacts')).toMatchObject({
    permissions: { ask: ['WebSearch'] },
    permissionLevels: { user: { ask: ['WebSearch'] } },
    permissionLevelsAvailable: false,
  });
  // The same decisions can be changed once the project is online; nothing else differs from the
  // read above.
  service.control.setWorkspaceOnline(signIn.user!.userId, workspaceId, true);
  expect(await show('contacts')).toMatchObject({ permissionLevelsAvailable: true });
  const unreadable = { scope_status: { user: { status: 'unavailable' } } };
  // The answer itself succeeds with 200, but its scope_status says that the user's level could not
  // be read. That alone is enough to make the levels unavailable.
  service.control.fail({ path: '/api/agents/main/permissions', status: 200, body: unreadable });
  expect(await show('contacts')).toMatchObject({ permissionLevelsAvailable: false });
});

test('a session does not show what is switched off, for all agents or for its own', async () => {
  await installPlugin({ scope: 'agent', agent_slug: 'main' });
  await ask('POST', '/api/mcp/server/by-scope?scope=user', server);
  const { threadId, workspaceId } = await inProject();
  await ask('PUT', '/api/user/extensions/state', {
    disabled_skills: ['summarize'],
    disabled_plugins: ['careful-edits'],
    disabled_mcp_servers: ['files'],
  });
  await ask('PATCH', '/api/agents/main', { disabled_skills: ['proofread'] });
  const show = (tab: string) => getSessionPanelContent(threadId, 'main', workspaceId, tab);
  // Of summarize, plan-week and proofread, the user's list takes away the first and the agent's
  // list the last. The project's own proofread stays, as the one item of workspaceSkills.
  expect(await show('skills')).toMatchObject({ skills: [{ name: 'plan-week' }], workspaceSkills: [{ items: [{}] }] });
  // What an agent or a project has of its own is not the one that all agents go without.
  expect(await show('plugins')).toMatchObject({ plugins: [{ name: 'careful-edits', layer: 'agent' }] });
  expect(await show('mcp')).toMatchObject({ mcpServers: [{ name: 'files', scope: 'workspace' }] });

  // Each of the two lists of what is switched off fails in turn. Without the user's, summarize
  // comes back beside plan-week; without the agent's, proofread does: two skills either way, with
  // unread set. The anchored pattern hits the agent itself and not the longer paths below it.
  for (const path of ['/api/user/extensions/state', /^\/api\/agents\/main$/]) {
    service.control.fail({ path, status: 503 });
    expect(await show('skills')).toMatchObject({ skills: [{}, {}], unread: expect.any(String) });
  }
});

test('one list that cannot be read leaves the others in view, and is said to be missing', async () => {
  const { threadId, workspaceId } = await inProject();
  // A body that makes no sense is logged by extensionRead before it is noted as a miss; this keeps
  // the expected noise out of the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  // The status is 200, so only the body is wrong. The read ends as null, from which skillsOf makes
  // an empty list and scopeStatusOf an empty map, while the project's skills come from a read of
  // their own.
  service.control.fail({ path: '/api/agents/main/skills', status: 200, body: 'not JSON' });
  expect(await getSessionPanelContent(threadId, 'main', workspaceId, 'skills')).toMatchObject({
    skills: [],
    skillsScopeStatus: {},
    workspaceSkills: [{ items: [{ name: 'proofread' }] }],
    unread: expect.stringContaining('Something other than Kavu'),
  });
  service.control.fail({ path: /\/content\//, status: 503, body: { detail: 'Later, please' } });
  const skills = await getSessionPanelContent(threadId, 'main', '', 'skills');
  expect(skills).toMatchObject({
    skills: [{ name: 'summarize' }, {}],
    workspaceSkills: [{ workspaceId, items: [], unread: 'Later, please' }],
  });
  // The project's failure is told in the project's own entry, so the content as a whole does not
  // count as partly read.
  expect(skills).not.toHaveProperty('unread');
  service.control.fail({ path: /\/content\//, status: 503, body: { detail: 'Later, please' } });
  // A tab of a single project has no other list to fall back on, so the same failure rejects here.
  await expect(getWorkspaceContentTab(workspaceId, 'skills')).rejects.toThrow('Later, please');
  // Without the thread's list of projects the panel is not shown in part: the call rejects.
  service.control.fail({ path: /\/workspaces$/, dropAnswer: true });
  await expect(getSessionPanelContent(threadId, 'main', workspaceId, 'skills')).rejects.toThrow();
});

test("the user's own extensions come with what is switched off, or not at all", async () => {
  await ask('POST', '/api/mcp/server/by-scope?scope=user', server);
  await ask('PUT', '/api/user/extensions/state', { disabled_mcp_servers: ['files'] });
  // The settings now belong to another computer, so the workspace id below ends in
  // elsewhere/user-root although this machine is 'here'.
  await ask('PATCH', '/api/user/config', { default_user_scope_machine_id: 'elsewhere' });
  expect(await getUserContentTab('mcp')).toEqual({
    tab: 'mcp',
    workspaceId: `${signIn.user?.userId}/elsewhere/user-root`,
    mcpServers: [{ name: 'files', scope: 'user', config: server.server }],
    disabledMcpServers: ['files'],
  });
  // Four tabs are tried in a row and each has to meet the failure, hence no limit on how often it
  // strikes.
  service.control.fail({ path: '/api/user/extensions/state', status: 500, times: Number.POSITIVE_INFINITY });
  for (const tab of ['skills', 'plugins', 'hooks', 'mcp']) {
    await expect(getUserContentTab(tab)).rejects.toThrow('The service has a problem.');
  }
  // The failure still stands here: the permissions tab does not depend on the state of the
  // extensions.
  expect(await getUserContentTab('permissions')).toEqual({
    tab: 'permissions',
    permissions: { allow: [], deny: [], ask: [] },
  });
  signInAnew(service);
  service.control.clearFailures();
  expect(await getUserContentTab('mcp')).toMatchObject({ mcpServers: [], disabledMcpServers: [] });
  signIn.user = null;
  await expect(getUserContentTab('mcp')).rejects.toThrow('Please sign in.');
});

test('the editor shows an agent whole, also while one part of it is missing', async () => {
  await installPlugin({ scope: 'agent', agent_slug: 'main' });
  await ask('POST', '/api/schedule?agent_slug=main', {
    instruction: 'Water the garden',
    schedule_type: 'recurring',
    cron_expression: '0 9 * * *',
    timezone: 'Asia/Tokyo',
  });
  // The token is saved by its value, but the editor's content is checked only for has_token, which
  // says that there is one.
  await agents.saveChannelConfig('main', 'discord', 'home', { bot_token: 'secret', group_policy: 'closed' });
  expect(await agents.loadFull('main')).toMatchObject({
    agent: { slug: 'main', card: { name: 'Mika' }, docsAvailable: true },
    channels: [{ channel: 'discord', account_id: 'home', has_token: true, group_policy: 'closed' }],
    schedules: [{ instruction: 'Water the garden', timezone: 'Asia/Tokyo', enabled: true }],
    plugins: [{ name: 'careful-edits' }],
  });
  expect(existsSync(join(world.home, signIn.user!.userId, 'agents', 'main', 'SOUL.md'))).toBe(true);

  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  // With an empty body there is no detail to quote, so the message carries the status. The tab
  // still loads, with an empty list and schedulesError beside it.
  service.control.fail({ path: '/api/schedule', status: 502, body: '' });
  expect(await agents.loadEditorTabContent('main', 'schedules')).toMatchObject({
    schedules: [],
    schedulesError: 'Failed to load schedules: 502',
  });
  expect(await agents.loadEditorTabContent('main', 'elsewhere')).toBeUndefined();
  // A missing part is tolerated, a missing agent is not: the whole load rejects.
  await expect(agents.loadFull('gone')).rejects.toThrow('Failed to load agent: 404');
});

test('accounts that this computer serves are written down here, and only those', async () => {
  const folder = join(world.home, signIn.user!.userId, 'agents', 'main', 'channels', 'configs');
  await agents.saveChannelConfig('main', 'whatsapp', 'a_b', { phone_number: '+351', enabled: false });
  // toEqual is exact: bridge_mode is filled in without being given, and phone_number does not
  // reach the file. The file is named after the channel and the account, so whatsapp and a_b give
  // whatsapp_a_b.json.
  expect(JSON.parse(readFileSync(join(folder, 'whatsapp_a_b.json'), 'utf8'))).toEqual({
    channel: 'whatsapp',
    account_id: 'a_b',
    enabled: false,
    bridge_mode: 'desktop',
    agent_slug: 'main',
  });
  await agents.toggleChannel('main', 'whatsapp', 'a_b', true);
  // The service refuses the logout, so the error reaches the caller and the local file stays as
  // the toggle left it, enabled.
  service.control.fail({ path: '/api/channels/whatsapp/logout', status: 500 });
  await expect(agents.logoutChannel('main', 'whatsapp', 'a_b')).rejects.toThrow('The service has a problem.');
  expect(readFileSync(join(folder, 'whatsapp_a_b.json'), 'utf8')).toContain('"enabled": true');

  const other = { account_id: 'phone', agent_slug: 'main', machine_id: 'another' };
  await ask('POST', '/api/channels/wechat/configure', other);
  // The later machine_id replaces 'another', so this account does belong here, but its id would
  // lead out of the folder if used as a file name.
  await ask('POST', '/api/channels/wechat/configure', { ...other, account_id: '../../x', machine_id: 'here' });
  await agents.syncLocalDesktopBridgeConfigs('main');
  // The sync writes neither account into this folder: one belongs to another machine, the other
  // has an id with path parts.
  expect(readdirSync(folder)).toEqual(['whatsapp_a_b.json']);
  await agents.deleteChannelConfig('main', 'whatsapp', 'a_b');
  expect(readdirSync(folder)).toEqual([]);
});

test('a folder with a dead link can still be looked through', async () => {
  // This load has to come first: symlinkSync makes no parent folders, so the user's folder must
  // already be there.
  await agents.loadEditorTabContent('main', 'persona');
  symlinkSync('/nowhere', join(world.home, signIn.user!.userId, 'dead'));
  // The link's target does not exist, so following it would fail; it is listed as a file instead.
  // Folders come first, then names regardless of case: by character code, USER.md (U is 85) would
  // stand before dead (d is 100).
  expect((await agents.listFiles('main')).files.map(({ name, type }) => `${type} ${name}`)).toEqual([
    'dir agents',
    'file dead',
    'file USER.md',
  ]);
});
