/*
 * Describes an agent as the program holds it: its public card, its settings, the project it works
 * in and its documents, joined in one record. Around that record stand its schedules with their
 * runs, and its messaging accounts with the policies that govern them. The editor types at the end
 * combine these with the discovered extension content, either for one tab or for everything at
 * once. There are only types here, so nothing is checked at run time, and data from outside has to
 * be verified before it is given one of them.
 */
import type { DiscoveredContent } from './content';

export type ModelRole = 'reasoning' | 'coding' | 'fast';

export interface AgentModelSelection {
  provider: string;
  id: string;
  source: 'platform' | 'byok';
  providerId?: string;
}

export interface AgentCard {
  name: string;
  description: string;
  avatar_url: string;
  version: string;
  capabilities: { streaming: boolean; pushNotifications: boolean };
  skills: { id: string; name: string }[];
  defaultInputModes: string[];
  defaultOutputModes: string[];
}

export interface AgentConfig {
  is_public: boolean;
  auto_approve_receive: string[];
  auto_approve_send: string[];
  contacts: string[];
  use_user_contacts: boolean;
  thread_mode: 'main' | 'per_task' | 'per_contact';
  discoverable_by: string[];
  target_machine_id: string;
  share_channel_handles: boolean;
  /**
   * A role may be missing from the map, and the whole map may be null, so a reader has to handle
   * both.
   */
  models: Partial<Record<ModelRole, AgentModelSelection>> | null;
  daily_budget_usd?: number;
  disabled_skills: string[];
  disabled_hooks: string[];
  disabled_mcp_servers: string[];
  disabled_plugins: string[];
}

export interface AgentProject {
  thread_id: string;
  workspace_path: string;
  machine_id: string;
  machine_name: string;
}

/**
 * The two texts are required even when `docsAvailable` is false, so read the flag before taking an
 * empty text for an empty document.
 */
export interface AgentDocsState {
  soul_md: string;
  identity_md: string;
  docsAvailable: boolean;
  docsError?: string;
  /** The version of the agent that they were read with. */
  docsVersion?: string;
}

export interface AgentRecord extends AgentDocsState {
  /** The service's own name for it: a handle can change, and go to another agent. */
  server_id?: string;
  slug: string;
  card: AgentCard;
  config: AgentConfig;
  project: AgentProject;
  updated_at?: string;
  /** When the handle was last changed. */
  slug_last_changed_at?: string;
  execution_mode?: string;
  /**
   * Left as `unknown`: its shape has to be checked before a field of it is used.
   */
  external_runtime?: unknown;
}

/**
 * Timing may come as a cron expression or as a single time; both are optional, and the type does
 * not tie either to `schedule_type`.
 */
export interface AgentSchedule {
  id: string;
  name: string;
  instruction: string;
  schedule_type: string;
  cron_expression?: string;
  execute_at?: string;
  timezone: string;
  status: string;
  enabled: boolean;
  next_run?: string;
  last_run?: string;
  run_count: number;
  last_error?: string;
  thread_id?: string;
}

export interface ScheduleRun {
  run_id: string;
  job_id: string;
  job_name: string;
  status: string;
  summary?: string;
  error?: string;
  /**
   * Start and end are numbers in milliseconds, unlike the text times of `AgentSchedule`, so the
   * two can't be compared directly.
   */
  started_at_ms?: number;
  ended_at_ms?: number;
}

/** Who may write to an agent through a messaging account. */
export interface ChannelPolicies {
  dm_policy: string;
  group_policy: string;
  require_mention: boolean;
  dm_allowlist: string[];
  group_allowlist: string[];
  channel_allowlist: string[];
}

/** A messaging account of an agent. What lets into the account never comes back from the service. */
export interface ChannelConfig extends ChannelPolicies {
  channel: string;
  account_id: string;
  enabled: boolean;
  /**
   * Tells that a token is set without carrying it. `ChannelConfigUpdate` leaves this out, so a
   * save can't set it directly.
   */
  has_token: boolean;
  app_token?: string;
  phone_number?: string;
  connected_jid?: string;
  connected_identity?: string;
  share_public_handle: boolean;
  wechat_id?: string;
  app_id?: string;
  encrypt_key?: string;
  verification_token?: string;
}

/** What a save changes of it. */
export interface ChannelConfigUpdate extends Partial<Omit<ChannelConfig, 'channel' | 'account_id' | 'has_token'>> {
  /**
   * This and `app_secret` exist only in the update: they can be sent, but a `ChannelConfig` that
   * was read has no field for them.
   */
  bot_token?: string;
  app_secret?: string;
}

export type AgentEditorTab =
  'persona' | 'channels' | 'schedules' | 'skills' | 'mcp' | 'hooks' | 'permissions' | 'plugins';

/**
 * `tab` does not narrow this type: the content fields are optional whatever the tab, so each has
 * to be tested before use.
 */
export interface AgentEditorTabContent extends Partial<DiscoveredContent> {
  tab: AgentEditorTab;
  agent: AgentRecord;
  channels?: ChannelConfig[];
  schedules?: AgentSchedule[];
  schedulesError?: string;
}

/**
 * Unlike the content of a single tab, all lists are required here. `schedules` is there even
 * beside a `schedulesError`, so an empty list alone does not prove that there are none.
 */
export interface AgentFullData extends DiscoveredContent {
  agent: AgentRecord;
  channels: ChannelConfig[];
  schedules: AgentSchedule[];
  schedulesError?: string;
}
