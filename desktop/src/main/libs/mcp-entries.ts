import type { McpEntry } from '../../shared/types';

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** One entry for each server of a name-to-configuration record. */
export function recordToMcpEntries(servers: unknown, scope = 'workspace'): McpEntry[] {
  if (!isRecord(servers) || Array.isArray(servers)) return [];
  return Object.entries(servers).map(([name, config]) => ({ name, scope, config: config as McpEntry['config'] }));
}

/** The well-formed entries of a list, or the entries of a record. */
export function normalizeMcpEntries(servers: unknown, scope = 'workspace'): McpEntry[] {
  if (!Array.isArray(servers)) return recordToMcpEntries(servers, scope);
  return servers.filter(
    (entry): entry is McpEntry =>
      isRecord(entry) && typeof entry.name === 'string' && typeof entry.scope === 'string' && isRecord(entry.config),
  );
}
