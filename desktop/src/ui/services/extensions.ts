/** How the page changes skills, plugins, hooks, permission rules and MCP servers at the service. */
import { NOT_THE_SERVICE } from '../../shared/api-errors';
import { isPlainObject, isText } from '../../shared/values';
import { notifyExtensionsChanged } from '../lib/extension-changes';
import { ApiError, apiJson, jsonRequest } from './api-client';

export type PackageKind = 'skill' | 'plugin';

/** What was put there through the service, which can take it away again. */
export interface InstalledItem {
  id: string;
  kind: PackageKind;
  name: string;
  scope: string;
  source_type?: string;
  source_url?: string;
  installed_at?: string;
  updated_at?: string;
  /** Whose it is, where the service says so. */
  agent_slug?: string;
  workspace_id?: string;
  project_dir?: string;
}

export interface MarketplacePluginSummary {
  name: string;
  description: string;
}

/** The level that a change is meant for, and whose. */
export interface ExtensionTarget {
  scope: string;
  agentSlug?: string;
  workspaceId?: string;
}

function scopeQuery({ scope, agentSlug, workspaceId }: ExtensionTarget, first: Record<string, string> = {}): string {
  const query = new URLSearchParams({ ...first, scope });
  if (scope === 'agent' && agentSlug) query.set('agent_slug', agentSlug);
  if (scope === 'workspace' && workspaceId) query.set('workspace_id', workspaceId);
  return `?${query}`;
}

async function change(method: string, path: string, body?: object): Promise<void> {
  try {
    await apiJson(path, body ? jsonRequest(method, body) : { method });
  } finally {
    // Also after a failure: with its answer lost it may have been done all the same.
    notifyExtensionsChanged();
  }
}

/** What is gone already, since another device was quicker or an answer was lost, counts as removed. */
async function remove(path: string, body?: object): Promise<void> {
  try {
    await change('DELETE', path, body);
  } catch (error) {
    if (!(error instanceof ApiError && error.status === 404)) throw error;
  }
}

export const readInstalledItems = async (signal?: AbortSignal): Promise<InstalledItem[]> =>
  (await apiJson<{ items?: InstalledItem[] }>('/api/installed', { signal }))?.items ?? [];

export async function searchMarketplacePlugins(text: string, kind: PackageKind): Promise<MarketplacePluginSummary[]> {
  const query = new URLSearchParams({ ...(text && { q: text }), kind });
  const reply = await apiJson<{ plugins?: MarketplacePluginSummary[] }>(`/api/marketplace/plugins?${query}`);
  return reply?.plugins ?? [];
}

export type InstallSource =
  | { source_type: 'marketplace'; plugin_name: string }
  | { source_type: 'git'; source_url: string; plugin_path?: string };

export interface InstallTarget {
  scope: string;
  agentSlug?: string;
  projectDir?: string;
}

export const installPackage = (source: InstallSource, kind: PackageKind, target: InstallTarget): Promise<void> =>
  change('POST', '/api/install', {
    ...source,
    kind,
    scope: target.scope,
    ...(target.scope === 'agent' && target.agentSlug && { agent_slug: target.agentSlug }),
    ...(target.scope === 'workspace' && target.projectDir && { project_dir: target.projectDir }),
  });

export const uninstallPackage = (id: string): Promise<void> => remove(`/api/install/${encodeURIComponent(id)}`);

/** Takes away what was put into the user's own folder by other means. */
export function deleteUserContent(kind: PackageKind, name: string, workspaceId?: string): Promise<void> {
  const query = new URLSearchParams({ kind, name, ...(workspaceId && { workspace_id: workspaceId }) });
  return remove(`/api/user/content?${query}`);
}

export interface HookChange {
  event: string;
  matcher: { matcher: string; hooks: { type: string; command: string }[] };
}

export const addHook = (target: ExtensionTarget, hook: HookChange): Promise<void> =>
  change('POST', `/api/hooks/entry/by-scope${scopeQuery(target)}`, hook);

export const removeHook = (target: ExtensionTarget, hook: HookChange): Promise<void> =>
  remove(`/api/hooks/entry/by-scope${scopeQuery(target)}`, hook);

export type RuleSection = 'allow' | 'deny' | 'ask';

export const addPermissionRule = (target: ExtensionTarget, section: RuleSection, rule: string): Promise<void> =>
  change('POST', `/api/permissions/entry/by-scope${scopeQuery(target)}`, { section, rule });

export const removePermissionRule = (target: ExtensionTarget, section: RuleSection, rule: string): Promise<void> =>
  remove(`/api/permissions/entry/by-scope${scopeQuery(target)}`, { section, rule });

/** Each of the rules gets this decision in the project, whatever was decided before. */
export const decideWorkspaceRules = (workspaceId: string, rules: string[], decision: RuleSection): Promise<void> =>
  change('PUT', `/api/workspace/${encodeURIComponent(workspaceId)}/permissions/decisions`, { rules, decision });

export const addMcpServer = (target: ExtensionTarget, name: string, server: object): Promise<void> =>
  change('POST', `/api/mcp/server/by-scope${scopeQuery(target)}`, { name, server });

export const removeMcpServer = (target: ExtensionTarget, name: string): Promise<void> =>
  remove(`/api/mcp/server/by-scope${scopeQuery(target, { name })}`);

export type DisabledList = 'disabled_skills' | 'disabled_mcp_servers' | 'disabled_hooks' | 'disabled_plugins';

/**
 * Changes what is switched off for all agents of the user, and gives it. The service takes a list whole, so the change is
 * made to the one that it has now: another device may have switched something else meanwhile.
 */
export async function changeDisabledExtensions(
  list: DisabledList,
  workspaceId: string,
  changed: (names: readonly string[]) => string[],
): Promise<string[]> {
  const query = workspaceId.trim() && `?workspace_id=${encodeURIComponent(workspaceId)}`;
  const path = `/api/user/extensions/state${query}`;
  const state: unknown = await apiJson(path);
  if (!isPlainObject(state)) throw new Error(NOT_THE_SERVICE);
  const held = state[list];
  const names = changed(Array.isArray(held) ? held.filter(isText) : []);
  await change('PUT', path, { [list]: names });
  return names;
}
