/** The workspaces of the user's machines, grouped by machine. */
import type { WorkspaceListEntry } from '../../../shared/types';
import { isUserRootWorkspaceId, machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';

type Status = WorkspaceListEntry['status'];

export interface MachineGroup {
  machineId: string;
  machineLabel: string;
  /** The entry of the machine itself, which every machine in use has. */
  userRoot?: WorkspaceListEntry;
  items: WorkspaceListEntry[];
  latestActivityAt: number;
}

/**
 * A workspace without recorded activity counts from when it was spawned. A `lastActive` of 0 is
 * kept, as `??` replaces only null and undefined.
 */
export const workspaceLastActive = ({ lastActive, spawnedAt }: WorkspaceListEntry): number => lastActive ?? spawnedAt;

const isUserRoot = ({ workspaceId }: WorkspaceListEntry) => isUserRootWorkspaceId(workspaceId);

/**
 * Works in two passes: root entries first set a machine's label and time, then the projects are
 * added to it. In a single pass, a root entry that came late would overwrite the time its projects
 * had already raised.
 */
export function groupByMachine(workspaces: WorkspaceListEntry[], localId = ''): MachineGroup[] {
  const groups = new Map<string, MachineGroup>();
  const groupOf = (entry: WorkspaceListEntry): MachineGroup => {
    // The machine's id is preferred as the key, then its trimmed name. Entries with neither share
    // the one group "Unknown".
    const machineId = machineIdFromWorkspaceId(entry.workspaceId) || entry.machine?.trim() || 'Unknown';
    const held = groups.get(machineId);
    if (held) return held;
    const group: MachineGroup = {
      machineId,
      machineLabel: computerLabel(entry.machine, machineId, localId),
      items: [],
      latestActivityAt: workspaceLastActive(entry),
    };
    groups.set(machineId, group);
    return group;
  };

  for (const entry of workspaces.filter(isUserRoot)) {
    const group = groupOf(entry);
    group.userRoot = entry;
    group.machineLabel = computerLabel(entry.machine, group.machineId, localId);
    // Assigned rather than compared, so of two root entries for one machine the later one counts,
    // even with an older time.
    group.latestActivityAt = workspaceLastActive(entry);
  }
  for (const entry of workspaces) {
    if (isUserRoot(entry)) continue;
    const group = groupOf(entry);
    group.items.push(entry);
    // The group may have been opened by a project that did not name its machine, so each later one
    // gets the chance to supply the label.
    if (group.machineLabel === 'Unknown') group.machineLabel = computerLabel(entry.machine, group.machineId, localId);
    group.latestActivityAt = Math.max(group.latestActivityAt, workspaceLastActive(entry));
  }

  // Sorting in place leaves the caller's array as it was, since each `items` array was built here.
  for (const group of groups.values()) group.items.sort((a, b) => workspaceLastActive(b) - workspaceLastActive(a));
  return [...groups.values()].sort((a, b) => b.latestActivityAt - a.latestActivityAt);
}

/** The status of a machine: its own where it is known, else the best one of its projects. */
export function machineStatusRollup({ userRoot, items }: MachineGroup): Status | undefined {
  if (userRoot) return userRoot.status;
  const order: Status[] = ['online', 'reconnecting', 'offline'];
  // The list is searched from best to worst: one offline and one reconnecting project give
  // "reconnecting". A group without a root entry and without projects gives undefined.
  return order.find((status) => items.some((item) => item.status === status));
}

/** A path under the user's home folder begins with "~". */
export const withoutHome = (path: string): string =>
  path.replace(/^(?:[A-Za-z]:)?[/\\](?:Users|home)[/\\][^/\\]+(?=[/\\]|$)/, '~');
