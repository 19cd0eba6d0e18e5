/*
 * Checks which workspace paths are shown in full, with the user, home folder and machine id
 * replaced by fixed values.
 */
import { expect, test, vi } from 'vitest';

const getSafeUserId = vi.fn(async (): Promise<string | null> => 'user1');
vi.mock('./auth', () => ({ getSafeUserId }));
vi.mock('./system-info', () => ({ getHomePath: () => '/home/a', getMachineId: () => 'here' }));

/**
 * Loaded only now because the mock of './auth' reads `getSafeUserId`, which must have its value
 * before the module is imported.
 */
const { resolveWorkspacePathForDisplay } = await import('./workspace-paths');

test.each([
  ['u/here/w', ' agents/x ', '/home/a/.kavu/users/user1/agents/x'],
  ['u/here/w', '/srv/x', '/srv/x'],
  ['u/here/w', ' ', ''],
  ['u/there/w', 'agents/x', 'agents/x'],
  ['u/here', 'agents/x', 'agents/x'],
])('workspace %s shows %j as %s', async (workspaceId, path, shown) => {
  expect(await resolveWorkspacePathForDisplay(workspaceId, path)).toBe(shown);
});

test('without a user the path stays as the service gave it', async () => {
  getSafeUserId.mockResolvedValueOnce(null);
  expect(await resolveWorkspacePathForDisplay('u/here/w', 'agents/x')).toBe('agents/x');
});
