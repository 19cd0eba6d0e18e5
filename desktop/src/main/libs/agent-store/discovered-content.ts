/** Every extension that reaches one agent, whatever level it comes from. */
import { reportHandled } from '../../../shared/report-handled';
import type { DiscoveredContent } from '../../../shared/types';
import {
  AGENT_SCOPES,
  agentReads,
  agentScopeWorkspaceIdOf,
  extensionRead,
  hooksOf,
  partlyRead,
  pluginsOf,
  rulesOf,
  type ScopeWorkspaceIds,
  scopeStatusOf,
  skillsOf,
} from '../extension-content';
import { ensureUserRootWorkspaceReady } from '../workspace-spawner';
import { resolveConfiguredUserScopeWorkspaceId } from './binding';

/** The kinds of extensions, each to be read by itself. None fails: what can't be read is empty, and said to be missing. */
export function agentExtensions(slug: string, ids: ScopeWorkspaceIds) {
  const part =
    <Content extends object>(load: (reads: ReturnType<typeof agentReads>) => Promise<Content>) =>
    () =>
      partlyRead((miss) => {
        const read = extensionRead(miss, (what) => `[agents] Failed to parse ${what} for ${slug}:`);
        return load(agentReads(read, slug, ids));
      });
  return {
    skills: part(async (reads) => {
      const reply = await reads.skills();
      return { skills: skillsOf(reply, AGENT_SCOPES), skillsScopeStatus: scopeStatusOf(reply, AGENT_SCOPES) };
    }),
    hooks: part(async (reads) => {
      const reply = await reads.hooks();
      return { hooks: hooksOf(reply, AGENT_SCOPES), hooksScopeStatus: scopeStatusOf(reply, AGENT_SCOPES) };
    }),
    plugins: part(async (reads) => ({ plugins: pluginsOf(await reads.plugins()) })),
    permissions: part(async (reads) => ({ permissions: rulesOf(await reads.permissions()) })),
    mcp: part(async (reads) => ({ mcpServers: await reads.mcpServers() })),
  };
}

export async function fetchDiscoveredContent(slug: string, ids: ScopeWorkspaceIds): Promise<DiscoveredContent> {
  const kinds = agentExtensions(slug, ids);
  const [skills, hooks, plugins, permissions, servers] = await Promise.all([
    kinds.skills(),
    kinds.hooks(),
    kinds.plugins(),
    kinds.permissions(),
    kinds.mcp(),
  ]);
  return { ...skills, ...hooks, ...plugins, ...permissions, ...servers };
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
