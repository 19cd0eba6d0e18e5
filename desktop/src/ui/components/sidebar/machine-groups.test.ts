/*
 * Checks how workspaces are grouped under machines, which status a machine shows and how home
 * paths are shortened.
 */
import { expect, test } from 'vitest';
import type { WorkspaceListEntry } from '../../../shared/types';
import { groupByMachine, machineStatusRollup, withoutHome } from './machine-groups';

const entry = (workspaceId: string, fields: Partial<WorkspaceListEntry> = {}): WorkspaceListEntry => ({
  workspaceId,
  path: '/work',
  machine: '',
  status: 'online',
  spawnedAt: 1,
  ...fields,
});

test('projects stand under their machine, which has its own status or the best of theirs', () => {
  // The second root entry of m1 replaces the first, so its time drops from 9 to 3 before the
  // project active at 5 raises it to 5. m2 has no root entry: its name comes from the second
  // project, and "reconnecting" wins over "offline". With 7 against 5, m2 stands first.
  const groups = groupByMachine([
    entry('u/m1/old', { spawnedAt: 2 }),
    entry('u/m1/new', { spawnedAt: 1, lastActive: 5 }),
    entry('u/m1/user-root', { machine: 'Replaced', spawnedAt: 9 }),
    entry('u/m1/user-root', { machine: 'studio-3fa9', status: 'offline', spawnedAt: 3 }),
    entry('u/m2/a', { status: 'offline', spawnedAt: 7 }),
    entry('u/m2/b', { status: 'reconnecting', machine: 'lab-3fa', spawnedAt: 6 }),
  ]);
  expect(
    groups.map((group) => [
      group.machineLabel,
      machineStatusRollup(group),
      group.latestActivityAt,
      ...group.items.map(({ workspaceId }) => workspaceId),
    ]),
  ).toEqual([
    ['lab-3fa', 'reconnecting', 7, 'u/m2/a', 'u/m2/b'],
    ['studio (3fa9)', 'offline', 5, 'u/m1/new', 'u/m1/old'],
  ]);
});

// The last path stays whole because the pattern matches only at the start.
test.each([
  ['/home/ana/work', '~/work'],
  ['/Users/ana', '~'],
  ['C:\\Users\\Ana\\work', '~\\work'],
  ['/srv/home/ana', '/srv/home/ana'],
])('%s reads %s', (path, shown) => {
  expect(withoutHome(path)).toBe(shown);
});
