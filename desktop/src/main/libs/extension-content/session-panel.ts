/** The extensions in force in a session: those of its agent, of its user and of the projects it works in. */
import type { AttachedWorkspaceMeta, PermissionLevels, SessionPanelContent } from '../../../shared/types';
import { isPlainObject } from '../../../shared/values';
import { getAuthHeader } from '../auth';
import { fetchServerContacts } from '../contacts';
import {
  AGENT_SCOPES,
  getScopeStatus,
  hooksOf,
  joinRules,
  pluginsOf,
  rulesOf,
  scopeStatusOf,
  skillsOf,
  textsOf,
} from './entries';
import {
  agentReads,
  type ExtensionRead,
  extensionRead,
  type Miss,
  partlyRead,
  withOptionalWorkspaceId,
} from './requests';
import { resolveSessionScopes, type SessionScopes } from './scope-workspaces';
import { readDisabled } from './user-content';
import {
  fetchAttachedWorkspaceMeta,
  fetchLinkedWorkspaceContentGroups,
  fetchLinkedWorkspacePermissions,
  fetchWorkspaceContentTabSafe,
  itemsOf,
} from './workspace-content';

interface PanelSources {
  miss: Miss;
  read: ExtensionRead;
  reads: ReturnType<typeof agentReads>;
  /** The projects that belong to the conversation. */
  linked: AttachedWorkspaceMeta[];
  agentSlug: string;
  /** The project that the session works in; may be empty. */
  workspaceId: string;
  userScopeWorkspaceId: string;
  isOn: (list: DisabledList) => Promise<(scope: string, key: string) => boolean>;
}

type DisabledList = 'disabled_skills' | 'disabled_plugins' | 'disabled_hooks' | 'disabled_mcp_servers';

/**
 * Tells what of a list is in force: neither switched off for all agents nor for this one. What an agent or a project has
 * of its own can't be switched off for all.
 */
const switches =
  (miss: Miss, { agent, userScopeWorkspaceId }: SessionScopes): PanelSources['isOn'] =>
  async (list) => {
    const forAll = (await readDisabled(userScopeWorkspaceId, list).catch(miss)) ?? [];
    const forAgent = textsOf(agent[list]);
    return (scope, key) =>
      scope === 'workspace' || !(forAgent.includes(key) || (scope !== 'agent' && forAll.includes(key)));
  };

type Sourced<Content> = Content extends SessionPanelContent
  ? Omit<Content, 'threadId' | 'agentSlug' | 'workspaceId'>
  : never;

const tabs: Record<string, (sources: PanelSources) => Promise<Sourced<SessionPanelContent>>> = {
  skills: async ({ reads, linked, isOn }) => {
    const [reply, workspaceSkills, isInForce] = await Promise.all([
      reads.skills(),
      fetchLinkedWorkspaceContentGroups(linked, 'skills', 'skills'),
      isOn('disabled_skills'),
    ]);
    const skills = skillsOf(reply, AGENT_SCOPES).filter(({ scope, name }) => isInForce(scope, name));
    return { tab: 'skills', skills, workspaceSkills, skillsScopeStatus: scopeStatusOf(reply, AGENT_SCOPES) };
  },

  plugins: async ({ reads, linked, isOn }) => {
    const [reply, workspacePlugins, isInForce] = await Promise.all([
      reads.plugins(),
      fetchLinkedWorkspaceContentGroups(linked, 'plugins', 'plugins'),
      isOn('disabled_plugins'),
    ]);
    const plugins = pluginsOf(reply).filter(({ layer, name }) => isInForce(layer, name));
    return { tab: 'plugins', plugins, workspacePlugins };
  },

  hooks: async ({ reads, linked, isOn }) => {
    const [reply, workspaceHooks, isInForce] = await Promise.all([
      reads.hooks(),
      fetchLinkedWorkspaceContentGroups(linked, 'hooks', 'hooks'),
      isOn('disabled_hooks'),
    ]);
    const hooks = hooksOf(reply, AGENT_SCOPES).filter(({ scope, source }) => isInForce(scope, source));
    return { tab: 'hooks', hooks, workspaceHooks, hooksScopeStatus: scopeStatusOf(reply, AGENT_SCOPES) };
  },

  permissions: async ({ miss, read, reads, linked, workspaceId, userScopeWorkspaceId }) => {
    const userPath = withOptionalWorkspaceId('/api/permissions/config/by-scope?scope=user', userScopeWorkspaceId);
    const [agent, user, project, workspacePermissions] = await Promise.all([
      reads.permissions(),
      read(userPath, 'user permissions'),
      fetchWorkspaceContentTabSafe(workspaceId, 'permissions', miss),
      fetchLinkedWorkspacePermissions(linked),
    ]);
    const userRules = isPlainObject(user?.config) ? user.config.permissions : undefined;
    const permissions = joinRules(project?.permissions, rulesOf(agent), userRules);
    return { tab: 'permissions', permissions, workspacePermissions };
  },

  mcp: async ({ miss, reads, linked, workspaceId, isOn }) => {
    const [servers, project, workspaceMcpServers, isInForce] = await Promise.all([
      reads.mcpServers(),
      fetchWorkspaceContentTabSafe(workspaceId, 'mcp', miss),
      fetchLinkedWorkspaceContentGroups(linked, 'mcp', 'mcpServers'),
      isOn('disabled_mcp_servers'),
    ]);
    const active = servers.filter(({ scope, name }) => isInForce(scope, name));
    return { tab: 'mcp', mcpServers: [...active, ...itemsOf(project, 'mcpServers')], workspaceMcpServers };
  },

  contacts: async ({ miss, read, agentSlug, workspaceId }) => {
    const agentPath = `/api/agents/${encodeURIComponent(agentSlug || '_user')}/permissions/by-scope`;
    const [contacts, project, recipients] = await Promise.all([
      fetchServerContacts().catch(miss),
      fetchWorkspaceContentTabSafe(workspaceId, 'permissions', miss),
      read(agentPath, 'recipient permissions'),
    ]);
    const byScope = isPlainObject(recipients?.permissions_by_scope) ? recipients.permissions_by_scope : {};
    const level = (scope: keyof PermissionLevels) => rulesOf({ permissions: byScope[scope] });
    const isReadable = (scope: string) => getScopeStatus(recipients, scope)[scope]?.status !== 'unavailable';
    return {
      tab: 'contacts',
      contacts: contacts ?? [],
      permissions: joinRules(project?.permissions),
      permissionLevels: { system: level('system'), user: level('user'), agent: level('agent') },
      permissionLevelsAvailable:
        project !== null && !project.offline && recipients !== null && ['system', 'user', 'agent'].every(isReadable),
    };
  },
};

/** Nothing for a tab that doesn't exist. */
export async function getSessionPanelContent(
  threadId: string,
  agentSlug: string,
  workspaceId: string,
  tab: string,
): Promise<SessionPanelContent | undefined> {
  // Without a signed-in user the call fails here; the reads themselves would only come back empty.
  await getAuthHeader();
  const load = Object.hasOwn(tabs, tab) ? tabs[tab] : undefined;
  if (!load) return undefined;
  const content = await partlyRead(async (miss) => {
    const read = extensionRead(miss, (what) => `[session:getPanelContent] Failed to parse ${what}:`);
    const [scopes, linked] = await Promise.all([
      resolveSessionScopes(agentSlug, read),
      fetchAttachedWorkspaceMeta(threadId),
    ]);
    const { userScopeWorkspaceId } = scopes;
    const reads = agentReads(read, agentSlug, scopes);
    const isOn = switches(miss, scopes);
    return load({ miss, read, reads, linked, agentSlug, workspaceId, userScopeWorkspaceId, isOn });
  });
  return { ...content, threadId, agentSlug, workspaceId } as SessionPanelContent;
}
