/*
 * Checks how workspace entries become the computers and folders of the start card, and the project
 * groups of the workspace picker. The tests share one list, in which ids, names and states are
 * chosen to collide.
 */
import { expect, test } from 'vitest';
import type { WorkspaceListEntry } from '../../../shared/types';
import { groupProjects } from '../WorkspacePickerPopover/machine-projects';
import { listComputers, listFolders } from './start-targets';

const workspace = (
  workspaceId: string,
  path: string,
  machine = '',
  status: WorkspaceListEntry['status'] = 'online',
): WorkspaceListEntry => ({
  workspaceId,
  path,
  machine,
  spawnedAt: 1,
  status,
});
/**
 * The middle part of an id is the computer: `m1` appears under two names, `m2` under none, and
 * `odd` belongs to no computer.
 */
const known = [
  workspace('u/m1/user-root', '/home/ana', 'studio'),
  workspace('u/m1/site', '/home/ana/site', 'studio-3fa9c1'),
  workspace('u/m2/user-root', '/Users/ana', '', 'offline'),
  workspace('odd', '/odd', 'odd'),
];
const local = { id: 'm3', name: 'Laptop' };

test('each computer is listed once under its longest name, this one always and under its own', () => {
  expect(listComputers(known, local)).toEqual([
    { machineId: 'm1', label: 'studio (3fa9c1)', isOnline: true },
    { machineId: 'm2', label: 'm2', isOnline: false },
    { machineId: 'm3', label: 'This computer', isOnline: true },
  ]);
  // Without any known project, not even this computer is listed.
  expect(listComputers([], local)).toEqual([]);
});

test('a computer offers its own folders, then the recent ones, 40 at most', () => {
  // The later entry for a path replaces the workspace id but keeps the path's place.
  const twice = [...known, workspace('u/m1/new-site', '/home/ana/site')];
  expect(listFolders(twice, 'm1', ['/home/ana', '/tmp'])).toEqual([
    { path: '/home/ana', workspaceId: 'u/m1/user-root' },
    { path: '/home/ana/site', workspaceId: 'u/m1/new-site' },
    { path: '/tmp', workspaceId: null },
  ]);
  // Without a computer, even `odd` counts.
  expect(listFolders(known, undefined, [])).toHaveLength(4);
  expect(
    listFolders(
      known,
      'm1',
      Array.from({ length: 60 }, (_, index) => `/${index}`),
    ),
  ).toHaveLength(40);
});

test('a conversation is offered the projects that it lacks, and every computer', () => {
  // `m1` has two entries but one project, since its `user-root` isn't offered; `m2` stays, with
  // none.
  const groups = groupProjects(known.slice(0, 3), new Set(['u/m1/other']));
  expect(groups.map(({ machineLabel, workspaces }) => [machineLabel, workspaces.length])).toEqual([
    ['studio (3fa9c1)', 1],
    ['m2', 0],
  ]);
  expect(groupProjects(known.slice(0, 2), new Set(['u/m1/site']))[0]?.workspaces).toEqual([]);
});
