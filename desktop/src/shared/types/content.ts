/** Extension content: skills, plugins, hooks, permission rules and MCP servers, each with the scope it comes from. */
import type { Contact } from './contact';

export interface SkillEntry {
  name: string;
  description: string;
  source: string;
  scope: string;
}

export interface PluginEntry {
  name: string;
  version: string;
  description: string;
  author: string;
  layer: string;
}

/**
 * One event holds several matchers, and each pattern has its own list of commands.
 */
export interface HookEntry {
  event: string;
  matchers: { pattern: string; commands: { type: string; command: string }[] }[];
  source: string;
  scope: string;
}

export interface PermissionRules {
  allow: string[];
  deny: string[];
  ask: string[];
}

/**
 * The configuration is kept open, so the values in it need a check before use.
 */
export interface McpEntry {
  name: string;
  scope: string;
  config: Record<string, unknown>;
}

/**
 * Each entry is sure to have a `status`; whatever else it carries is `unknown`.
 */
export type ScopeStatusMap = Record<string, { status: string } & Record<string, unknown>>;

/** Of what is put together from several reads. */
export interface PartlyRead {
  /** Why something is missing; what was read counts all the same. */
  unread?: string;
}

/**
 * The lists are required even when `unread` is set, so an empty list may mean that a read failed.
 * Look at `unread` before saying that there is nothing.
 */
export interface DiscoveredContent extends PartlyRead {
  skills: SkillEntry[];
  plugins: PluginEntry[];
  hooks: HookEntry[];
  permissions: PermissionRules;
  mcpServers: McpEntry[];
  skillsScopeStatus: ScopeStatusMap;
  hooksScopeStatus: ScopeStatusMap;
}

/** One tab of a project's own settings. `offline` says that they are the last that were known. */
export interface WorkspaceContentTab {
  /**
   * Plain text rather than a union, so it does not tell the compiler which of the optional lists
   * is present.
   */
  tab: string;
  offline?: boolean;
  skills?: SkillEntry[];
  plugins?: PluginEntry[];
  hooks?: HookEntry[];
  permissions?: PermissionRules;
  mcpServers?: McpEntry[];
}

export interface AttachedWorkspaceMeta {
  workspaceId: string;
  path: string;
  machineName: string;
  online: boolean;
  isCurrent: boolean;
}

/**
 * What one attached workspace adds to a panel. Entries come in `items`, while permission rules
 * have their own field, since they are one set of three lists and not a list of entries.
 */
export interface LinkedWorkspaceGroup<Item = unknown> extends AttachedWorkspaceMeta, PartlyRead {
  items?: Item[];
  permissions?: PermissionRules;
}

/**
 * The same three lists kept apart by level, so that a reader can tell where a rule comes from.
 */
export interface PermissionLevels {
  system: PermissionRules;
  user: PermissionRules;
  agent: PermissionRules;
}

interface PanelContentBase extends PartlyRead {
  threadId: string;
  agentSlug: string;
  workspaceId: string;
}

/**
 * Narrow by `tab` to reach the lists of a panel. Each variant but `contacts` pairs the session's
 * own content with groups from linked workspaces. The permissions variant uses `never` as the item
 * type, so its groups can carry rules but no entries.
 */
export type SessionPanelContent = PanelContentBase &
  (
    | {
        tab: 'skills';
        skills: SkillEntry[];
        workspaceSkills: LinkedWorkspaceGroup<SkillEntry>[];
        skillsScopeStatus: ScopeStatusMap;
      }
    | { tab: 'plugins'; plugins: PluginEntry[]; workspacePlugins: LinkedWorkspaceGroup<PluginEntry>[] }
    | {
        tab: 'hooks';
        hooks: HookEntry[];
        workspaceHooks: LinkedWorkspaceGroup<HookEntry>[];
        hooksScopeStatus: ScopeStatusMap;
      }
    | { tab: 'permissions'; permissions: PermissionRules; workspacePermissions: LinkedWorkspaceGroup<never>[] }
    | { tab: 'mcp'; mcpServers: McpEntry[]; workspaceMcpServers: LinkedWorkspaceGroup<McpEntry>[] }
    | {
        tab: 'contacts';
        contacts: Contact[];
        permissions: PermissionRules;
        permissionLevels: PermissionLevels;
        /**
         * `permissionLevels` is required even when this is false, so test this flag before relying
         * on the levels.
         */
        permissionLevelsAvailable: boolean;
      }
  );

/**
 * The user's own content, again told apart by `tab`. There are no linked groups here; instead,
 * every variant but `permissions` names its workspace and lists what is disabled. The disabled
 * names stand beside the entries, so a reader has to combine the two lists to know what is in use.
 */
export type UserContentTabContent = PartlyRead &
  (
    | { tab: 'plugins'; workspaceId: string; plugins: PluginEntry[]; disabledPlugins: string[] }
    | {
        tab: 'skills';
        workspaceId: string;
        skills: SkillEntry[];
        skillsScopeStatus: ScopeStatusMap;
        disabledSkills: string[];
      }
    | {
        tab: 'hooks';
        workspaceId: string;
        hooks: HookEntry[];
        hooksScopeStatus: ScopeStatusMap;
        disabledHooks: string[];
      }
    | { tab: 'permissions'; permissions: PermissionRules }
    | { tab: 'mcp'; workspaceId: string; mcpServers: McpEntry[]; disabledMcpServers: string[] }
  );
