/*
 * Checks how a request to wake a workspace is carried out, ignored or reported as failed. The
 * sign-in, the machine's id, the spawner and the calls to the service are mocked, so no workspace
 * is started.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { notifySpawnFailed, notifySpawnStarted } from '../backend-client';
import { broadcast } from '../session-hub/broadcast';
import { spawnWorkspace } from '../workspace-spawner';
import { handleSpawnWorkspaceEvent } from './workspace-wake';

/**
 * Vitest moves `vi.mock` above the imports, so what the factories use is hoisted too. Being an
 * object, it lets a test change the id later.
 */
const user = vi.hoisted(() => ({ id: 'user' as string | null }));
vi.mock('../auth', () => ({ getSafeUserId: async () => user.id }));
vi.mock('../system-info', () => ({ getMachineId: () => 'here' }));
vi.mock('../workspace-paths', () => ({ resolveUsersBase: () => '/users' }));
vi.mock('../workspace-spawner', () => ({ spawnWorkspace: vi.fn(async () => undefined) }));
vi.mock('../session-hub/broadcast', () => ({ broadcast: vi.fn() }));
vi.mock('../backend-client', () => ({
  notifySpawnStarted: vi.fn(async () => undefined),
  notifySpawnFailed: vi.fn(async () => undefined),
}));

beforeEach(() => {
  vi.clearAllMocks();
  // The failure cases set this to null, and clearing the mocks does not bring it back.
  user.id = 'user';
});

test('two requests for one workspace share a wake; a relative path lies in the user folder', async () => {
  const request = { workspace_id: 'u/here/w1', path: 'notes', request_id: ' r1 ' };
  // Both start before either is done. Each is announced to the service, with ` r1 ` trimmed to
  // `r1`, but they share one spawn.
  await Promise.all([handleSpawnWorkspaceEvent(request), handleSpawnWorkspaceEvent(request)]);
  expect(notifySpawnStarted).toHaveBeenCalledTimes(2);
  expect(notifySpawnStarted).toHaveBeenCalledWith('u/here/w1', 'r1');
  expect(vi.mocked(spawnWorkspace).mock.calls).toEqual([['u/here/w1', '/users/user/notes']]);
});

test('a request for another machine is not answered', async () => {
  await handleSpawnWorkspaceEvent({ workspace_id: 'u/there/w1', path: '/notes' });
  // The id names this machine, yet `machine_id` goes before it.
  await handleSpawnWorkspaceEvent({ workspace_id: 'u/here/w1', path: '/notes', machine_id: 'there' });
  expect(notifySpawnStarted).not.toHaveBeenCalled();
});

test.each([
  ['without a path', { workspace_id: 'u/here/w1' }, 'spawn_workspace event missing path'],
  [
    'relative while signed out',
    { workspace_id: 'u/here/w1', path: 'notes' },
    "Cannot resolve relative workspace path for local workspace 'u/here/w1' without an authenticated user",
  ],
])('a failed wake is told to the service and the page: %s', async (_, request, text) => {
  // Only the second case depends on this; the first fails on its missing path before the user is
  // looked up.
  user.id = null;
  await expect(handleSpawnWorkspaceEvent(request, { sessionId: 's1' })).rejects.toThrow(text);
  expect(notifySpawnFailed).toHaveBeenCalledWith('u/here/w1', text);
  expect(broadcast).toHaveBeenCalledWith({
    type: 'runner.error',
    payload: { sessionId: 's1', message: `Failed to connect workspace 'u/here/w1': ${text}` },
  });
});
