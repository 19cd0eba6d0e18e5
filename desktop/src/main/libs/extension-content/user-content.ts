/** The user's own extensions, which count for all their agents, with the names of those that they switched off. */
import type { UserContentTabContent } from '../../../shared/types';
import { type Fields, isPlainObject } from '../../../shared/values';
import { getAuthHeader } from '../auth';
import { backendJson, REPLY_MS } from '../backend-client';
import { rulesOf, scopeStatusOf, skillsOf, textsOf, userHooksOf, userPluginsOf } from './entries';
import { type ExtensionRead, extensionRead, parseMcpResponse, partlyRead, withOptionalWorkspaceId } from './requests';
import { resolveUserScopeWorkspaceId } from './scope-workspaces';

const SCOPES = ['system', 'user', 'plugin'];

/** `off` gives one list of switched-off names. */
type Load = (
  read: ExtensionRead,
  workspaceId: string,
  off: (list: string) => Promise<string[]>,
) => Promise<UserContentTabContent>;

const tabs: Record<string, Load> = {
  plugins: async (read, workspaceId, off) => {
    const [reply, disabledPlugins] = await Promise.all([
      read('/api/agents/_user/plugins/by-scope?scope=user', 'plugins'),
      off('disabled_plugins'),
    ]);
    return { tab: 'plugins', workspaceId, plugins: userPluginsOf(reply), disabledPlugins };
  },

  skills: async (read, workspaceId, off) => {
    const [reply, disabledSkills] = await Promise.all([
      read(withOptionalWorkspaceId('/api/agents/_user/skills/by-scope', workspaceId), 'skills'),
      off('disabled_skills'),
    ]);
    const skillsScopeStatus = scopeStatusOf(reply, SCOPES);
    return { tab: 'skills', workspaceId, skills: skillsOf(reply, SCOPES), skillsScopeStatus, disabledSkills };
  },

  hooks: async (read, workspaceId, off) => {
    const [reply, disabledHooks] = await Promise.all([
      read(withOptionalWorkspaceId('/api/agents/_user/hooks/by-scope?scope=user', workspaceId), 'hooks'),
      off('disabled_hooks'),
    ]);
    const known = isPlainObject(reply?.scope_status) ? Object.keys(reply.scope_status) : [];
    const hooksScopeStatus = scopeStatusOf(reply, known);
    return { tab: 'hooks', workspaceId, hooks: userHooksOf(reply), hooksScopeStatus, disabledHooks };
  },

  permissions: async (read, workspaceId) => {
    const path = withOptionalWorkspaceId('/api/agents/_user/permissions/by-scope?scope=user', workspaceId);
    return { tab: 'permissions', permissions: rulesOf(await read(path, 'permissions')) };
  },

  mcp: async (read, workspaceId, off) => {
    const [reply, disabledMcpServers] = await Promise.all([
      read(withOptionalWorkspaceId('/api/mcp/config/by-scope?scope=user', workspaceId), 'MCP servers'),
      off('disabled_mcp_servers'),
    ]);
    return { tab: 'mcp', workspaceId, mcpServers: parseMcpResponse(reply, 'user'), disabledMcpServers };
  },
};

/** Nothing for a tab that doesn't exist. */
export async function getUserContentTab(tab: string): Promise<UserContentTabContent | undefined> {
  await getAuthHeader();
  const load = Object.hasOwn(tabs, tab) ? tabs[tab] : undefined;
  if (!load) return undefined;
  const workspaceId = await resolveUserScopeWorkspaceId(
    '[settings:getUserContentTab] Failed to ensure user-root workspace:',
  );
  return partlyRead((miss) => {
    const read = extensionRead(miss, (what) => `[settings:getUserContentTab] Failed to parse ${what}:`);
    return load(read, workspaceId, (list) => readDisabled(workspaceId, list));
  });
}

/**
 * Fails the tab when the service can't tell: shown as "all on", the next switch would send the whole list anew and turn
 * on again whatever the user had switched off.
 */
export async function readDisabled(workspaceId: string, list: string): Promise<string[]> {
  const state = await backendJson<Fields>(withOptionalWorkspaceId('/api/user/extensions/state', workspaceId), {
    timeoutMs: REPLY_MS,
    fallback: 'Failed to load which extensions are switched off',
  });
  return textsOf(state[list]);
}
