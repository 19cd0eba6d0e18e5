/** The reads of extension lists. None of them fails its caller: what can't be had is left out, and said to be missing. */
import { NOT_THE_SERVICE } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import type { McpEntry, PartlyRead } from '../../../shared/types';
import { isPlainObject } from '../../../shared/values';
import { messageOf } from '../../failure-text';
import { backendRequest, pathSegment, REPLY_MS } from '../backend-client';
import { recordToMcpEntries } from '../mcp-entries';
import type { Reply } from './entries';

/** Where the user's and the agent's own settings lie; empty where that is not known. */
export interface ScopeWorkspaceIds {
  userScopeWorkspaceId: string;
  agentScopeWorkspaceId: string;
}

function withQuery(path: string, ids: Record<string, string>): string {
  const known = Object.entries(ids).flatMap(([name, id]) => (id.trim() ? [[name, id.trim()]] : []));
  return known.length ? `${path}${path.includes('?') ? '&' : '?'}${new URLSearchParams(known)}` : path;
}

export const withOptionalWorkspaceId = (path: string, workspaceId: string): string =>
  withQuery(path, { workspace_id: workspaceId });

export const withOptionalScopeWorkspaceIds = (path: string, ids: ScopeWorkspaceIds): string =>
  withQuery(path, { user_workspace_id: ids.userScopeWorkspaceId, agent_workspace_id: ids.agentScopeWorkspaceId });

/** Takes down why something could not be read. */
export type Miss = (error: unknown) => null;

/** "Could not be read" must not look like "there is none": the content says what it lacks. */
export async function partlyRead<Content extends object>(
  load: (miss: Miss) => Promise<Content>,
): Promise<Content & PartlyRead> {
  let unread: string | undefined;
  const content = await load((error) => {
    reportHandled(error);
    unread ??= messageOf(error);
    return null;
  });
  return unread === undefined ? content : { ...content, unread };
}

export type ExtensionRead = (path: string, what: string) => Promise<Reply>;

/** Reads for one place of the application; `describe` words what is logged of a body that makes no sense. */
export const extensionRead =
  (miss: Miss, describe: (what: string) => string): ExtensionRead =>
  async (path, what) => {
    try {
      // What the service doesn't know has no extensions.
      const reply = await backendRequest(path, { timeoutMs: REPLY_MS, accept: [404], fallback: "Can't be read" });
      if (!reply.ok) return null;
      const body: unknown = await reply.json();
      if (isPlainObject(body)) return body;
      throw new SyntaxError(NOT_THE_SERVICE);
    } catch (error) {
      if (error instanceof SyntaxError) console.error(describe(what), error);
      return miss(error);
    }
  };

/** The lists that count for an agent, on whatever screen they are shown. */
export function agentReads(read: ExtensionRead, slug: string, ids: ScopeWorkspaceIds) {
  // Without an agent the user's own level is what counts.
  const agent = `/api/agents/${slug ? pathSegment(slug) : '_user'}`;
  const { agentScopeWorkspaceId: agentScope, userScopeWorkspaceId: userScope } = ids;
  const servers = async (scope: string, path: string, workspaceId = '') =>
    parseMcpResponse(await read(withOptionalWorkspaceId(path, workspaceId), 'MCP servers'), scope);
  return {
    plugins: () => read(`${agent}/plugins/by-scope`, 'plugins'),
    skills: () => read(withOptionalScopeWorkspaceIds(`${agent}/skills/by-scope`, ids), 'skills'),
    hooks: () => read(withOptionalScopeWorkspaceIds(`${agent}/hooks/by-scope`, ids), 'hooks'),
    permissions: () =>
      read(withOptionalWorkspaceId(`${agent}/permissions/by-scope?scope=agent`, agentScope), 'permissions'),
    mcpServers: async () => {
      const slugQuery = `agent_slug=${encodeURIComponent(slug)}`;
      const found = await Promise.all([
        servers('system', '/api/mcp/config/by-scope?scope=system'),
        servers('agent', `/api/mcp/config/by-scope?scope=agent&${slugQuery}`, agentScope),
        servers('user', '/api/mcp/config/by-scope?scope=user', userScope),
      ]);
      return found.flat();
    },
  };
}

export function parseMcpResponse(reply: Reply, scope: string): McpEntry[] {
  const config = isPlainObject(reply?.config) ? reply.config : {};
  return recordToMcpEntries(config.mcpServers ?? reply?.mcpServers, scope);
}
