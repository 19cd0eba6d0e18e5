import type { McpEntry } from '../../shared/types';
import { isPlainObject, isText } from '../../shared/values';

/** One entry for each server of a name-to-configuration record. */
export function recordToMcpEntries(servers: unknown, scope = 'workspace'): McpEntry[] {
  if (!isPlainObject(servers)) return [];
  return Object.entries(servers).map(([name, config]) => ({ name, scope, config: config as McpEntry['config'] }));
}

/** The well-formed entries of a list, or the entries of a record. */
export function normalizeMcpEntries(servers: unknown, scope = 'workspace'): McpEntry[] {
  if (!Array.isArray(servers)) return recordToMcpEntries(servers, scope);
  return servers.filter(
    (entry): entry is McpEntry =>
      isPlainObject(entry) && isText(entry.name) && isText(entry.scope) && isPlainObject(entry.config),
  );
}
