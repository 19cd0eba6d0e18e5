import type { WorkspaceListEntry } from '../../../shared/types';
import { isUserRootWorkspaceId, machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';

export interface MachineProjects {
  machineId: string;
  machineName: string;
  machineLabel: string;
  /** What may still be added. */
  workspaces: WorkspaceListEntry[];
}

/** The known projects that a conversation lacks, by computer. A computer without any is listed too: a folder on it can be added. */
export function groupProjects(
  known: WorkspaceListEntry[],
  linkedIds: ReadonlySet<string>,
  localId = '',
): MachineProjects[] {
  const groups = new Map<string, MachineProjects>();
  const groupOf = ({ workspaceId, machine }: WorkspaceListEntry): MachineProjects => {
    const machineId = machineIdFromWorkspaceId(workspaceId);
    const machineName = machine || machineId;
    const group = groups.get(machineId) ?? {
      machineId,
      machineName,
      machineLabel: computerLabel(machineName, machineId, localId),
      workspaces: [],
    };
    groups.set(machineId, group);
    return group;
  };
  const isCandidate = ({ workspaceId }: WorkspaceListEntry) =>
    !linkedIds.has(workspaceId) && !isUserRootWorkspaceId(workspaceId);

  for (const workspace of known.filter(isCandidate)) groupOf(workspace).workspaces.push(workspace);
  for (const workspace of known) if (machineIdFromWorkspaceId(workspace.workspaceId)) groupOf(workspace);
  return [...groups.values()];
}
