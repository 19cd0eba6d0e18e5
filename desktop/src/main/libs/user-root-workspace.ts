/** The workspace that holds a user's own agent folders on this machine. */
import { join } from 'node:path';
import { USER_ROOT_WORKSPACE_SUFFIX } from '../../shared/constants';
import { getToken, parseTokenPayload } from './auth';
import { getHomePath, getMachineId } from './system-info';
import { resolveUsersBase } from './workspace-paths';

export interface UserRootWorkspaceTarget {
  workspaceId: string;
  path: string;
  userId: string;
  safeUserId: string;
  machineId: string;
}

export function buildUserRootWorkspaceId(userId: string, machineId: string): string {
  const user = userId.trim();
  const machine = machineId.trim();
  if (!user) throw new Error('userId is required');
  if (!machine) throw new Error('machineId is required');
  return `${user}/${machine}/${USER_ROOT_WORKSPACE_SUFFIX}`;
}

export function getUserRootWorkspacePath(safeUserId: string, homePath = getHomePath()): string {
  if (!safeUserId.trim()) throw new Error('safeUserId is required');
  return join(resolveUsersBase(homePath), safeUserId);
}

/** The signed-in user's own; none without a sign-in. */
export async function resolveLocalUserRootWorkspaceTarget(): Promise<UserRootWorkspaceTarget | null> {
  const token = await getToken();
  // All from one token: the user may change while we ask.
  const { user_id: userId, safe_user_id: safeUserId } = (token && parseTokenPayload(token)) || {};
  if (!userId || !safeUserId) return null;
  const machineId = getMachineId();
  const workspaceId = buildUserRootWorkspaceId(userId, machineId);
  return { workspaceId, path: getUserRootWorkspacePath(safeUserId), userId, safeUserId, machineId };
}
