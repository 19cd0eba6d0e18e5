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
} from './entries';
import {
  agentReads,
  type ExtensionRead,
  extensionRead,
  type Miss,
  partlyRead,
  withOptionalWorkspaceId,
} from './requests';
import { resolveSessionScopeWorkspaceIds } from './scope-workspaces';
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
}

type Sourced<Content> = Content extends SessionPanelContent
  ? Omit<Content, 'threadId' | 'agentSlug' | 'workspaceId'>
  : never;

const tabs: Record<string, (sources: PanelSources) => Promise<Sourced<SessionPanelContent>>> = {
  skills: async ({ reads, linked }) => {
    const [reply, workspaceSkills] = await Promise.all([
      reads.skills(),
      fetchLinkedWorkspaceContentGroups(linked, 'skills', 'skills'),
    ]);
    const skillsScopeStatus = scopeStatusOf(reply, AGENT_SCOPES);
    return { tab: 'skills', skills: skillsOf(reply, AGENT_SCOPES), workspaceSkills, skillsScopeStatus };
  },

  plugins: async ({ reads, linked }) => {
    const [reply, workspacePlugins] = await Promise.all([
      reads.plugins(),
      fetchLinkedWorkspaceContentGroups(linked, 'plugins', 'plugins'),
    ]);
    return { tab: 'plugins', plugins: pluginsOf(reply), workspacePlugins };
  },

  hooks: async ({ reads, linked }) => {
    const [reply, workspaceHooks] = await Promise.all([
      reads.hooks(),
      fetchLinkedWorkspaceContentGroups(linked, 'hooks', 'hooks'),
    ]);
    const hooksScopeStatus = scopeStatusOf(reply, AGENT_SCOPES);
    return { tab: 'hooks', hooks: hooksOf(reply, AGENT_SCOPES), workspaceHooks, hooksScopeStatus };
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

  mcp: async ({ miss, reads, linked, workspaceId }) => {
    const [servers, project, workspaceMcpServers] = await Promise.all([
      reads.mcpServers(),
      fetchWorkspaceContentTabSafe(workspaceId, 'mcp', miss),
      fetchLinkedWorkspaceContentGroups(linked, 'mcp', 'mcpServers'),
    ]);
    return { tab: 'mcp', mcpServers: [...servers, ...itemsOf(project, 'mcpServers')], workspaceMcpServers };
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
  const [ids, linked] = await Promise.all([
    resolveSessionScopeWorkspaceIds(agentSlug),
    fetchAttachedWorkspaceMeta(threadId),
  ]);
  const { userScopeWorkspaceId } = ids;
  const content = await partlyRead((miss) => {
    const read = extensionRead(miss, (what) => `[session:getPanelContent] Failed to parse ${what}:`);
    const reads = agentReads(read, agentSlug, ids);
    return load({ miss, read, reads, linked, agentSlug, workspaceId, userScopeWorkspaceId });
  });
  return { ...content, threadId, agentSlug, workspaceId } as SessionPanelContent;
}
