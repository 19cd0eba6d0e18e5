/** The configuration of MCP servers, as the service has it. */
import type { ServiceRecord } from '../../../shared/bridge';
import type { McpConfigOptions } from '../../../shared/types';
import { type BackendRequestOptions, backendJson, REPLY_MS } from '../backend-client';
import { ensureUserRootWorkspaceSpawned } from '../workspace-spawner';

/**
 * The caller's options are spread last, so they can replace the time limit and the fallback text.
 * With status 500 the fallback reads "Failed to get MCP config (500)".
 */
const ask = (path: string, failure: string, options: BackendRequestOptions = {}): Promise<ServiceRecord> =>
  backendJson(path, { timeoutMs: REPLY_MS, fallback: ({ status }) => `${failure} (${status})`, ...options });

/**
 * A given workspaceId wins, and the spawner is asked only when there is none and ensureUserRoot is
 * set. With neither, or with an empty id, workspace_id is left out of the query. URLSearchParams
 * encodes the slashes of an id.
 */
async function configPath(source: string, { workspaceId, ensureUserRoot }: McpConfigOptions): Promise<string> {
  const workspace = workspaceId ?? (ensureUserRoot ? (await ensureUserRootWorkspaceSpawned()).workspaceId : undefined);
  return `/api/mcp/config?${new URLSearchParams({ source, ...(workspace ? { workspace_id: workspace } : {}) })}`;
}

export const getMcpConfig = async (source: string, options: McpConfigOptions): Promise<ServiceRecord> =>
  ask(await configPath(source, options), 'Failed to get MCP config');

/**
 * The path is awaited before anything is sent, so a workspace that fails to spawn rejects the call
 * and leaves the configuration untouched.
 */
export const putMcpConfig = async (
  source: string,
  config: ServiceRecord,
  options: McpConfigOptions,
): Promise<ServiceRecord> =>
  ask(await configPath(source, options), 'Failed to update MCP config', { method: 'PUT', body: { config } });

export const getEffectiveMcpConfig = (threadId: string): Promise<ServiceRecord> =>
  ask(`/api/mcp/effective?${new URLSearchParams({ thread_id: threadId })}`, 'Failed to get effective MCP config');

export const probeMcpServerMetadata = (request: ServiceRecord): Promise<ServiceRecord> =>
  ask('/api/mcp/server/metadata', 'Failed to probe MCP server metadata', { method: 'POST', body: request });
