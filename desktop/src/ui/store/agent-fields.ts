/** What can be changed of an agent, field by field, and what becomes of its record then. */
import type { AgentCard, AgentConfig, AgentProject, AgentRecord } from '../../shared/types';

/** Where an agent works: the folder, the computer that has it, and the one that new conversations go to. */
export interface AgentWorkspace extends Omit<AgentProject, 'thread_id'> {
  target_machine_id: string;
}

export interface AgentFields extends Omit<AgentConfig, 'daily_budget_usd' | 'target_machine_id'> {
  name: string;
  slug: string;
  description: string;
  avatar_url: string;
  /** Null for an unlimited one. */
  daily_budget_usd: number | null;
  workspace: AgentWorkspace;
  soul_md: string;
  identity_md: string;
}

export type AgentField = keyof AgentFields;

/** Takes effect as soon as it is changed; the other fields wait for "Save". */
export const SAVED_AT_ONCE: readonly AgentField[] = [
  'is_public',
  'discoverable_by',
  'share_channel_handles',
  'thread_mode',
  'use_user_contacts',
  'contacts',
  'auto_approve_receive',
  'auto_approve_send',
  'disabled_skills',
  'disabled_mcp_servers',
  'disabled_hooks',
  'disabled_plugins',
];

export const defaultAgentCard = (): AgentCard => ({
  name: '',
  description: '',
  avatar_url: '',
  version: '1.0.0',
  capabilities: { streaming: false, pushNotifications: false },
  skills: [],
  defaultInputModes: ['text/plain'],
  defaultOutputModes: ['text/plain'],
});

export const defaultAgentConfig = (): AgentConfig => ({
  is_public: false,
  auto_approve_receive: [],
  auto_approve_send: [],
  contacts: [],
  use_user_contacts: false,
  thread_mode: 'main',
  discoverable_by: [],
  target_machine_id: '',
  share_channel_handles: false,
  models: null,
  daily_budget_usd: 10,
  disabled_skills: [],
  disabled_hooks: [],
  disabled_mcp_servers: [],
  disabled_plugins: [],
});

export function fieldsOf(agent: Partial<AgentRecord>): AgentFields {
  const { card = defaultAgentCard(), config = defaultAgentConfig(), project } = agent;
  const { target_machine_id = '', daily_budget_usd = null, ...rest } = config;
  const { workspace_path = '', machine_id = '', machine_name = '' } = project ?? {};
  return {
    ...rest,
    daily_budget_usd,
    name: card.name,
    description: card.description,
    avatar_url: card.avatar_url,
    slug: agent.slug ?? '',
    workspace: { workspace_path, machine_id, machine_name, target_machine_id },
    soul_md: agent.soul_md ?? '',
    identity_md: agent.identity_md ?? '',
  };
}

/** The parts of a record with the fields in them. What is no field stays as it is. */
export function recordParts(agent: Partial<AgentRecord>, fields: AgentFields) {
  const { name, slug, description, avatar_url, daily_budget_usd, workspace, soul_md, identity_md, ...config } = fields;
  const { target_machine_id, ...place } = workspace;
  return {
    card: { ...(agent.card ?? defaultAgentCard()), name, description, avatar_url } satisfies AgentCard,
    config: {
      ...config,
      target_machine_id,
      ...(daily_budget_usd === null ? {} : { daily_budget_usd }),
    } satisfies AgentConfig,
    project:
      place.workspace_path || agent.project ? { thread_id: agent.project?.thread_id ?? '', ...place } : undefined,
  };
}

export type Visibility = 'public' | 'restricted' | 'private';

export const getConfigVisibility = (config: Pick<AgentConfig, 'is_public' | 'discoverable_by'>): Visibility =>
  config.is_public ? 'public' : config.discoverable_by.length ? 'restricted' : 'private';
