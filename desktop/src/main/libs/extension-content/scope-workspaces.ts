/**
 * Where the user's own settings live: in the folder of the user on the computer that the account names for them.
 * An agent's settings live in the same folder of the computer that the agent belongs to.
 */
import { reportHandled } from '../../../shared/report-handled';
import { type Fields, isPlainObject, isText, trimmed } from '../../../shared/values';
import { currentUserId } from '../auth';
import { getUserConfig, pathSegment, type UserConfig } from '../backend-client';
import { getMachineId } from '../system-info';
import { repairDefaultUserScopeMachineIdIfMissing } from '../user-config';
import { buildUserRootWorkspaceId } from '../user-root-workspace';
import { ensureUserRootWorkspaceReady } from '../workspace-spawner';
import type { ExtensionRead, ScopeWorkspaceIds } from './requests';

export interface ConfiguredUserRoot {
  workspaceId: string;
  machineId: string;
  isLocal: boolean;
}

export async function resolveConfiguredUserRootWorkspaceId(): Promise<ConfiguredUserRoot | undefined> {
  const userId = await currentUserId();
  if (!userId) return undefined;
  let config: Partial<UserConfig> = {};
  try {
    config = await repairDefaultUserScopeMachineIdIfMissing(await getUserConfig());
  } catch (error) {
    reportHandled(error);
  }
  const configured = config.default_user_scope_machine_id;
  const here = getMachineId();
  let machineId = trimmed(configured);
  if (!machineId) {
    console.warn(
      '[settings:getUserContentTab] No default_user_scope_machine_id configured, falling back to local machine',
    );
    machineId = here;
  }
  return { workspaceId: buildUserRootWorkspaceId(userId, machineId), machineId, isLocal: machineId === here };
}

/** The user's level. Their folder on this computer is brought online first; another computer sees to its own. */
export async function resolveUserScopeWorkspaceId(failure: string): Promise<string> {
  let workspaceId = '';
  try {
    const root = await resolveConfiguredUserRootWorkspaceId();
    workspaceId = root?.workspaceId ?? '';
    if (root?.isLocal) await ensureUserRootWorkspaceReady();
  } catch (error) {
    reportHandled(error);
    console.error(failure, error);
  }
  return workspaceId;
}

export interface SessionScopes extends ScopeWorkspaceIds {
  /** The agent as the service has it; empty where that can't be found out. */
  agent: Fields;
}

/** The levels that count in a session. Never fails: a level that can't be found out stays empty. */
export async function resolveSessionScopes(slug: string, read: ExtensionRead): Promise<SessionScopes> {
  const [userScopeWorkspaceId, known] = await Promise.all([
    resolveUserScopeWorkspaceId('[session:getPanelContent] Failed to ensure local user-root workspace:'),
    slug ? read(`/api/agents/${pathSegment(slug)}`, 'agent') : null,
  ]);
  const agent = known ?? {};
  return { userScopeWorkspaceId, agentScopeWorkspaceId: await agentScopeWorkspaceIdOf(agent), agent };
}

/** Empty for an agent that belongs to no computer. */
export async function agentScopeWorkspaceIdOf(agent: unknown): Promise<string> {
  const machineId = isPlainObject(agent) && isText(agent.target_machine_id) ? agent.target_machine_id.trim() : '';
  const userId = machineId && (await currentUserId());
  return userId ? buildUserRootWorkspaceId(userId, machineId) : '';
}
