/*
 * Exercises `SessionStore` against a real SQLite file in a temporary folder, with a new file for
 * each test. The clock stands still unless a test moves it, so times can be compared exactly.
 * Where a test calls `reopen`, or reads the file over a second connection, it checks what reached
 * the disk; elsewhere it sees what the running store answers.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AssistantMessage, SessionMessage } from '../../../shared/types';

vi.mock('../../../platform', () => ({ app: {} }));
vi.mock('../auth', () => ({}));
/**
 * Imported dynamically, after the mocks, so that the store's modules load with these objects in
 * place of the platform and the sign-in.
 */
const { MAX_CACHED_MESSAGES_PER_SESSION, SessionStore, storedWork } = await import('.');

let folder: string;
let path: string;
let store: InstanceType<typeof SessionStore>;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kavu-store-'));
  path = join(folder, 'sessions.db');
  // Only `Date` is faked, so real timers go on. Rows written before a test moves the clock carry
  // the time 1000.
  vi.useFakeTimers({ toFake: ['Date'], now: 1000 });
  store = new SessionStore(path);
});

afterEach(() => {
  store.close();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/**
 * Live objects are lost here, so what is read afterwards comes from the file. The new store
 * replaces the variable, and `afterEach` closes that one.
 */
const reopen = () => {
  store.close();
  store = new SessionStore(path);
};
const prompt = (uuid: string, text = uuid): SessionMessage => ({ type: 'user_prompt', uuid, prompt: text });
/**
 * The `stop_reason` key is left out entirely when none is given: the message table takes its mere
 * presence, even as undefined, for the final version.
 */
const answer = (id: string, text: string, stop_reason?: string): AssistantMessage => ({
  type: 'assistant',
  uuid: id,
  message: {
    id,
    type: 'message',
    role: 'assistant',
    content: [{ type: 'text', text }],
    ...(stop_reason && { stop_reason }),
  },
});
const messages = (id: string) => store.getSessionHistory(id)?.messages;

test('a file of the first version is brought up to date and keeps its sessions', () => {
  const old = join(folder, 'old.db');
  const file = new Database(old);
  file.exec(`
    CREATE TABLE sessions (id TEXT PRIMARY KEY, title TEXT, claude_session_id TEXT, status TEXT NOT NULL, cwd TEXT,
      allowed_tools TEXT, last_prompt TEXT, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
    INSERT INTO sessions VALUES ('s', 'Old', 's', 'idle', '/home', NULL, '', 1, 2);`);
  file.close();
  new SessionStore(old).close();

  const changed = new Database(old);
  const columns = (changed.pragma('table_info(sessions)') as { name: string }[]).map(({ name }) => name);
  // The old table has nine columns, so everything from index 9 on was added, in the order in which
  // the schema lists it.
  expect(columns.slice(9)).toEqual([
    'last_event_id',
    'last_sse_event_id',
    'panel_tabs',
    'workspace_id',
    'agent_slug',
    'a2a_count',
    'dm_username',
    'dm_target_agent',
    'permission_mode',
  ]);
  // The tabs are written in the earlier form, a bare list without clients. It must come back under
  // `__default__` and stay there when a client saves its own.
  changed.exec(`UPDATE sessions SET permission_mode = 'plan', panel_tabs = '[{"id":"t"}]'`);
  changed.close();

  const opened = new SessionStore(old);
  expect(opened.listSessions()).toEqual([
    expect.objectContaining({ id: 's', title: 'Old', cwd: '/home', permissionMode: 'default', updatedAt: 1000 }),
  ]);
  opened.savePanelTabs('s', [{ id: 'mine', label: 'L', type: 'url' }], 'me');
  expect(opened.getPanelTabs('s')).toEqual({
    __default__: [{ id: 't' }],
    me: [{ id: 'mine', label: 'L', type: 'url' }],
  });
  opened.close();
});

test('a session keeps what was written to it, and only some writes move it up the list', () => {
  expect(() => store.createSession({ title: 'T', agentSlug: ' ' })).toThrow(
    'agentSlug is required to create a session',
  );
  const { id } = store.createSession({ title: 'Mine', agentSlug: ' helper ', prompt: 'do', cwd: '/work' });
  store.createSessionFromServer({ id: 'theirs', title: '', cwd: '/work', isDefaultThread: true, createdAt: 500 });
  vi.setSystemTime(2000);
  // A key that is given as undefined clears the value: `cwd` is gone after the reopening below.
  store.updateSession(id, { cwd: undefined }, { touchUpdatedAt: false });
  store.setWork(id, storedWork('running'), { touchUpdatedAt: false });
  // The clock is at 2000 and nothing forbids the touch, yet the time stays 1000: whether a session
  // is the default thread doesn't count as use.
  store.updateSession(id, { isDefaultThread: true });
  expect(store.listSessions().map((session) => [session.id, session.isDefaultThread, session.updatedAt])).toEqual([
    [id, true, 1000],
    ['theirs', true, 500],
  ]);
  // A new prompt does count. It lifts this session from 500 to 2000, and so above the other one in
  // the list.
  store.updateSession('theirs', { lastPrompt: 'later' });
  expect(store.updateSession('unknown', { title: 'x' })).toBeUndefined();

  reopen();
  // `isDefaultThread` was true for both before the reopening and is false now, because the file
  // doesn't keep it. An empty title has become 'Synced Session', and only the session from the
  // service has a thread to continue.
  expect(store.listSessions()).toEqual([
    expect.objectContaining({
      id: 'theirs',
      title: 'Synced Session',
      claudeSessionId: 'theirs',
      lastPrompt: 'later',
      isDefaultThread: false,
      permissionMode: undefined,
      updatedAt: 2000,
    }),
    expect.objectContaining({
      id,
      status: 'running',
      agentSlug: 'helper',
      lastPrompt: 'do',
      cwd: undefined,
      claudeSessionId: undefined,
      permissionMode: 'autoReview',
    }),
  ]);
  expect(store.listRecentCwds()).toEqual(['/work']);
  for (const machine of ['desk', 'studio']) {
    store.createSessionFromServer({ id: machine, title: '', cwd: `/${machine}`, workspaceId: `me/${machine}/plans` });
  }
  // With a machine named, the folder of a session from another machine is left out, while '/work',
  // whose session has no workspace, stays. The sorting keeps the order out of this check.
  expect(store.listRecentCwds(8, 'desk').sort()).toEqual(['/desk', '/work']);
  // An id that no session has is passed over; the answer names just those that were removed.
  expect(store.pruneSessions(['gone', id])).toEqual([id]);
  expect(store.hasSession(id)).toBe(false);
});

test('a session that the service names again keeps its live object, its questions and its panel', () => {
  const session = store.createSessionFromServer({ id: 's', title: 'One' });
  session.pendingPermissions.set('q', { toolUseId: 'q', eventId: 'q' });
  store.setWork('s', storedWork('running'));
  store.savePanelTabs('s', []);
  // `toBe` asks for the same object, not an equal one: turns and streams hold on to it, and a
  // replacement would cut them off from its questions and status.
  expect(store.createSessionFromServer({ id: 's', title: 'Two' })).toBe(session);
  expect(session).toMatchObject({ title: 'Two', status: 'running' });
  expect(session.pendingPermissions.size).toBe(1);
  expect(store.getPanelTabs('s')).toEqual({ __default__: [] });
});

test('on a full disk a session goes on, and its row follows when there is room', () => {
  store.createSessionFromServer({ id: 's', title: 'S' });
  store.setWork('s', storedWork('running'));
  // Statements of better-sqlite3 share one prototype, so a spy on its `run` also reaches those
  // that the store prepared long before. The database in memory serves only to get hold of it.
  const statements = Object.getPrototypeOf(new Database(':memory:').prepare('SELECT 1')) as Database.Statement;
  const write = vi.spyOn(statements, 'run').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  store.setWork('s', storedWork('idle'));
  // A failed write is normally swallowed, as in the line above; `mustBeKept` makes it reach the
  // caller.
  expect(() => store.updateSession('s', { lastPrompt: 'Only here' }, { mustBeKept: true })).toThrow('full');
  expect(store.getStoredSession('s')?.status).toBe('idle');
  write.mockRestore();
  // This write must also carry the status that failed earlier: without it, the file would still
  // say 'running' after the reopening.
  store.updateSession('s', { title: 'T' });
  reopen();
  expect(store.getStoredSession('s')).toMatchObject({ status: 'idle', title: 'T' });
});

test('a session is known by what was last asked in it, on any device', () => {
  store.createSessionFromServer({ id: 's', title: 'S' });
  // The later prompt wins, the '[Slack]' line in front of it is cut off, and the answer after it
  // changes nothing.
  store.recordMessages('s', [prompt('p1'), prompt('p2', '[Slack]\nWhere is the key?'), answer('a', 'Here.')]);
  expect(store.getStoredSession('s')?.lastPrompt).toBe('Where is the key?');
  store.recordMessage('s', prompt('p3', 'Thanks'));
  reopen();
  expect(store.getStoredSession('s')?.lastPrompt).toBe('Thanks');
});

test('a stream marker goes with the event marker that it was seen with', () => {
  store.createSessionFromServer({ id: 's', lastEventId: 'e1', lastSseEventId: '10' });
  store.updateSession('s', { lastEventId: 'e1' });
  expect(store.getStoredSession('s')).toMatchObject({ lastSseEventId: '10' });
  // The event marker moves on without a stream marker, so the old '10' must go: it belonged to
  // 'e1'. Naming 'e1' again, as above, keeps it.
  store.updateSession('s', { lastEventId: 'e2' });
  expect(store.getStoredSession('s')).toMatchObject({ lastEventId: 'e2', lastSseEventId: undefined });
  store.updateSession('s', { lastEventId: 'e3', lastSseEventId: '30' });
  expect(store.getStoredSession('s')).toMatchObject({ lastEventId: 'e3', lastSseEventId: '30' });
});

test('versions of a streamed message become one entry, other entries are kept as they came first', () => {
  store.createSessionFromServer({ id: 's' });
  store.recordMessage('s', prompt('p', 'first'));
  store.recordMessage('s', prompt('p', 'second'));
  // 'a' is inserted, 'ab' and 'abc' wait in memory, and the prompt 'q' makes 'abc' be written.
  // 'abcd' is then merged into the stored row, which keeps its place before 'q'.
  for (const text of ['a', 'ab', 'abc']) store.recordMessage('s', answer('m', text));
  store.recordMessage('s', prompt('q'));
  store.recordMessage('s', answer('m', 'abcd'));
  expect(messages('s')).toEqual([prompt('p', 'first'), answer('m', 'abcd'), prompt('q')]);
  store.recordMessage('s', answer('m', 'end', 'stop'));

  // An id belongs to one session, and a message may come before its session does.
  store.recordMessage('not yet', answer('m', 'other'));
  store.recordMessage('not yet', answer('m', 'other, longer'));
  store.recordMessage('not yet', prompt('r'));
  store.createSessionFromServer({ id: 'not yet' });
  // The id 'm' is taken by the other session, so the insert is ignored and the longer version
  // finds nothing to update. Only 'r' is left.
  expect(messages('not yet')).toEqual([prompt('r')]);
  expect(messages('s')?.[1]).toEqual(answer('m', 'end', 'stop'));
});

test('the marker of an event is never ahead of the messages in the file', () => {
  store.createSessionFromServer({ id: 's' });
  store.recordMessage('s', answer('m', 'a'));
  store.recordMessage('s', answer('m', 'ab'));
  // 'ab' is only in memory until here. Moving the marker has to write it first, or a crash could
  // leave a marker for text that the file lacks.
  store.updateSession('s', { lastEventId: 'm' });
  const other = new Database(path, { readonly: true });
  expect(JSON.parse(other.prepare('SELECT data FROM messages').pluck().get() as string)).toEqual(answer('m', 'ab'));
  other.close();
});

test('the oldest messages leave once there are too many', () => {
  store.createSessionFromServer({ id: 's' });
  const batch = Array.from({ length: MAX_CACHED_MESSAGES_PER_SESSION }, (_, index) => prompt(`${index}`));
  store.recordMessages('s', batch);
  vi.setSystemTime(1001);
  // This makes 2001 rows, still within the surplus of 200, so nothing is deleted yet. The read
  // below trims to exactly 2000, and prompt '0' leaves.
  store.recordMessage('s', prompt('newest'));
  expect(messages('s')).toEqual([...batch.slice(1), prompt('newest')]);
  // From 2000 rows, the 201st addition reaches 2201 and trims back to 2000, and so does the 402nd.
  // The last 98 make 2098, which the read cuts down again.
  for (let index = 0; index < 500; index += 1) store.recordMessage('s', prompt(`more ${index}`));
  expect(messages('s')?.slice(-501)[0]).toEqual(prompt('newest'));
  expect(messages('s')).toHaveLength(MAX_CACHED_MESSAGES_PER_SESSION);
});

test('a transcript is replaced whole or not at all', () => {
  store.createSessionFromServer({ id: 's' });
  store.recordMessages('s', [prompt('a')]);
  const endless = prompt('c') as SessionMessage & { self?: unknown };
  // An object that contains itself can't be turned into JSON. It stands second, so the replacement
  // fails with 'b' already ahead of it, and 'a' must still be there afterwards.
  endless.self = endless;
  expect(() => store.replaceMessages('s', [prompt('b'), endless])).toThrow('circular');
  expect(messages('s')).toEqual([prompt('a')]);
  store.replaceMessages('s', [prompt('b')]);
  // 'a' went with the replacement, so deleting it changes nothing and raises no error.
  store.deleteMessage('s', 'a');
  expect(messages('s')).toEqual([prompt('b')]);
  store.savePanelTabs('s', []);
  // Clearing takes the tabs along with the messages: they read as undefined, not as the empty list
  // that was saved.
  store.clearConversationState('s');
  expect(store.getSessionHistory('s')).toMatchObject({ messages: [], panelTabs: undefined });
});
