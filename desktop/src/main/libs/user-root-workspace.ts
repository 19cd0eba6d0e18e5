/** The workspace that holds a user's own agent folders on this machine. Its runtime is not part of this version. */
import { USER_ROOT_WORKSPACE_SUFFIX } from '../../shared/constants';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import { getUserConfig, updateUserConfig } from './backend-client';
import { getMachineId } from './system-info';
import { unavailable } from './unavailable';

export interface UserRootEnsureResult {
  workspaceId: string;
  path: string;
  status: 'already_online' | 'already_local' | 'spawned';
}

export function buildUserRootWorkspaceId(userId: string, machineId: string): string {
  const user = userId.trim();
  const machine = machineId.trim();
  if (!user) throw new Error('userId is required');
  if (!machine) throw new Error('machineId is required');
  return `${user}/${machine}/${USER_ROOT_WORKSPACE_SUFFIX}`;
}

export async function ensureUserRootWorkspaceSpawned(): Promise<UserRootEnsureResult> {
  return unavailable('Running workspaces on this computer');
}

let repair: Promise<void> | null = null;

/** Makes this machine the home of the user's own settings when the service knows none. Never fails. */
export function ensureDefaultUserScopeMachineId(): Promise<void> {
  repair ??= (async () => {
    try {
      const config = await getUserConfig();
      if (config.default_user_scope_machine_id) return;
      await updateUserConfig({ default_user_scope_machine_id: getMachineId() });
    } catch (error) {
      reportHandled(error, 'desktop/src/main/libs/user-root-workspace:1');
      console.warn('[user-root] Failed to set the default machine:', errorText(error));
    }
  })().finally(() => {
    repair = null;
  });
  return repair;
}
