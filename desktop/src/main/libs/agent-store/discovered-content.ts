/** Every extension that reaches one agent, whatever level it comes from. */
import { reportHandled } from '../../../shared/report-handled';
import type { DiscoveredContent } from '../../../shared/types';
import {
  AGENT_SCOPES,
  agentReads,
  agentScopeWorkspaceIdOf,
  extensionRead,
  hooksOf,
  pluginsOf,
  rulesOf,
  type ScopeWorkspaceIds,
  scopeStatusOf,
  skillsOf,
} from '../extension-content';
import { ensureUserRootWorkspaceReady } from '../workspace-spawner';
import { resolveConfiguredUserScopeWorkspaceId } from './binding';

/** Never fails: what can't be read is empty. */
export async function fetchDiscoveredContent(slug: string, ids: ScopeWorkspaceIds): Promise<DiscoveredContent> {
  const read = extensionRead((what) => `[agents] Failed to parse ${what} for ${slug}:`);
  const reads = agentReads(read, slug, ids);
  const [plugins, skills, hooks, permissions, mcpServers] = await Promise.all([
    reads.plugins(),
    reads.skills(),
    reads.hooks(),
    reads.permissions(),
    reads.mcpServers(),
  ]);
  return {
    skills: skillsOf(skills, AGENT_SCOPES),
    plugins: pluginsOf(plugins),
    hooks: hooksOf(hooks, AGENT_SCOPES),
    permissions: rulesOf(permissions),
    mcpServers,
    skillsScopeStatus: scopeStatusOf(skills, AGENT_SCOPES),
    hooksScopeStatus: scopeStatusOf(hooks, AGENT_SCOPES),
  };
}

/** The levels that count for an agent, given its record. Never fails: a level that can't be found out stays empty. */
export async function resolveAgentScopeWorkspaceIds(slug: string, agent: unknown): Promise<ScopeWorkspaceIds> {
  const orEmpty = async (workspaceId: Promise<string>, failure: string): Promise<string> => {
    try {
      return await workspaceId;
    } catch (error) {
      reportHandled(error);
      console.warn(failure, error);
      return '';
    }
  };
  const [userScopeWorkspaceId, agentScopeWorkspaceId] = await Promise.all([
    orEmpty(
      ensureUserRootWorkspaceReady().then(resolveConfiguredUserScopeWorkspaceId),
      `[agents] Failed to ensure user-root workspace for ${slug}`,
    ),
    orEmpty(agentScopeWorkspaceIdOf(agent), `[agents] Failed to resolve agent-scope workspace for ${slug}`),
  ]);
  return { userScopeWorkspaceId, agentScopeWorkspaceId };
}
