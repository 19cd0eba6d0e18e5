/*
 * Turns the flat list of known workspaces into the choices of the start card: computers first,
 * then the folders of one of them. Both functions collect into a `Map`, which removes duplicates
 * and keeps the order of first appearance.
 */
import type { WorkspaceListEntry } from '../../../shared/types';
import { machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel } from '../../lib/format';
import type { LocalMachine } from '../WorkspacePickerPopover/useLocalMachine';

export interface Computer {
  machineId: string;
  label: string;
  /** Kavu runs there. */
  isOnline: boolean;
}

export interface Folder {
  path: string;
  workspaceId: string | null;
}

const FOLDER_LIMIT = 40;

/** Every computer with a known project, and this one. */
export function listComputers(workspaces: WorkspaceListEntry[], local: Pick<LocalMachine, 'id' | 'name'>): Computer[] {
  const names = new Map<string, string>();
  // This computer counts as online whatever its entries say.
  const online = new Set([local.id]);
  for (const { workspaceId, machine, status } of workspaces) {
    const id = machineIdFromWorkspaceId(workspaceId);
    if (!id) continue;
    if (status === 'online') online.add(id);
    const name = machine || (id === local.id && local.name) || id;
    // Only a strictly longer name replaces the one held, so the first wins a tie.
    if (name.length > (names.get(id)?.length ?? 0)) names.set(id, name);
  }
  // An empty list stays empty; the card then shows its own entry for this computer.
  if (names.size && local.id && !names.has(local.id)) names.set(local.id, local.name || local.id);
  return [...names].map(([machineId, name]) => ({
    machineId,
    label: computerLabel(name, machineId, local.id),
    isOnline: online.has(machineId),
  }));
}

/** The folders of one computer, of all where none is given; recent ones, which are this computer's, come last. */
export function listFolders(
  workspaces: WorkspaceListEntry[],
  machineId: string | undefined,
  recentFolders: string[],
): Folder[] {
  const folders = new Map<string, string | null>();
  for (const { path, workspaceId } of workspaces) {
    if (!machineId || machineIdFromWorkspaceId(workspaceId) === machineId) folders.set(path, workspaceId);
  }
  for (const path of recentFolders) if (!folders.has(path)) folders.set(path, null);
  // Cut after merging, so recent folders are the first to go.
  return [...folders].slice(0, FOLDER_LIMIT).map(([path, workspaceId]) => ({ path, workspaceId }));
}
