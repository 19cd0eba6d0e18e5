/** Where the signed-in users' folders lie on this machine. */
import { isAbsolute, join } from 'node:path';
import { getSafeUserId } from './auth';
import { getHomePath, getMachineId } from './system-info';

/** The base of every signed-in user's local folder. */
export const resolveUsersBase = (homePath = getHomePath()): string => join(homePath, '.kavu', 'users');

/** The machine that a workspace id names: its second segment of three or more, else "". */
export function getWorkspaceMachineId(workspaceId: string): string {
  const segments = workspaceId.split('/');
  return segments.length >= 3 ? (segments[1] ?? '').trim() : '';
}

/** The service knows a user's own workspaces by relative paths; on their machine the full path is shown. */
export async function resolveWorkspacePathForDisplay(workspaceId: string, workspacePath: string): Promise<string> {
  const path = workspacePath.trim();
  if (!path || isAbsolute(path) || getWorkspaceMachineId(workspaceId) !== getMachineId()) return path;
  const safeUserId = await getSafeUserId();
  return safeUserId ? join(resolveUsersBase(), safeUserId, path) : path;
}
