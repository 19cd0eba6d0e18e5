import { type Folder, foldersOf } from '../state/folders';
import { workspacesOf } from '../state/workspaces';
import type { Turn } from '../turn';

/** The folder that the thread works in, woken where needed; none for a thread that has no folder. */
export async function openFolder(turn: Turn): Promise<Folder | null> {
  const { workspaceId, userId } = turn.thread;
  if (!workspaceId) return null;
  const opened = foldersOf(turn.service).open(userId, workspaceId);
  if (workspacesOf(turn.service).isOnline(workspaceId)) return opened;
  turn.emit('execution_phase', { phase: 'waking_workspaces', workspace_count: 1 });
  try {
    return await turn.until(opened);
  } finally {
    turn.emit('execution_phase', { phase: null, workspace_count: 0 });
  }
}
