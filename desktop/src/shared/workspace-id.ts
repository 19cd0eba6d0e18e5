/** Workspace ids are user id, machine id and workspace name joined by "/". */
import { USER_ROOT_WORKSPACE_SUFFIX } from './constants';

export const machineIdFromWorkspaceId = (workspaceId: string): string => workspaceId.split('/')[1] ?? '';

/** The workspace of the machine itself, which holds the user's agent folders. */
export const isUserRootWorkspaceId = (workspaceId: unknown): boolean =>
  String(workspaceId ?? '').endsWith(`/${USER_ROOT_WORKSPACE_SUFFIX}`);
