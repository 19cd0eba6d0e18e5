/** Agent records: what goes to the service is validated, what comes from it is mapped more loosely. */
import { isAbsolute } from 'node:path';
import { normalizeContactList, normalizeStringList } from '../../../shared/agent-config';
import { MODEL_ROLES } from '../../../shared/provider-rules';
import type { AgentCard, AgentConfig, AgentModelSelection, AgentProject, AgentRecord } from '../../../shared/types';
import { type Fields, trimmed } from '../../../shared/values';
import { getMachineId, getMachineName } from '../system-info';

/**
 * Converts agent records between the service's flat JSON and the app's nested card, config and
 * project. Outgoing data passes through `validateCard` and `validateConfig` into
 * `buildStructuredPayload`, which flattens it; incoming data passes through `mapServerAgent`,
 * which fills gaps but lets more values through as they are. Both directions share
 * `sharedConfigFields`, so that lists, models and budget are treated alike and `thread_mode` alone
 * differs within the config. Unusable input is replaced by a default or dropped, not reported as
 * an error.
 */
const asRecord = (raw: unknown): Fields => (raw && typeof raw === 'object' ? (raw as Fields) : {});
const textOr = (raw: unknown, fallback: string): string => (typeof raw === 'string' ? raw : fallback);

/**
 * Gives the selection with its fields trimmed, or null when it is incomplete. The source
 * `platform` drops a `providerId`, while `byok` needs one: `{ provider: 'a', id: 'b', source:
 * 'byok' }` gives null, as does an unknown source.
 */
export function validateModelSelection(raw: unknown): AgentModelSelection | null {
  const selection = asRecord(raw);
  const [provider, id, source] = [trimmed(selection.provider), trimmed(selection.id), trimmed(selection.source)];
  if (!provider || !id) return null;
  if (source === 'platform') return { provider, id, source };
  const providerId = trimmed(selection.providerId);
  return source === 'byok' && providerId ? { provider, id, source, providerId } : null;
}

/**
 * Goes by `MODEL_ROLES` and not by the keys of the input, so unknown roles vanish, and an invalid
 * selection costs its own role but not the others.
 */
export function validateAgentModels(raw: unknown): AgentConfig['models'] {
  const given = asRecord(raw);
  const models: NonNullable<AgentConfig['models']> = {};
  for (const role of MODEL_ROLES) {
    const selection = validateModelSelection(given[role]);
    if (selection) models[role] = selection;
  }
  // Without a single valid role the result is null and not `{}`; `configPayload` sends that null
  // on.
  return Object.keys(models).length ? models : null;
}

export function validateDailyBudgetUsd(raw: unknown): number | undefined {
  // A blank text would read as 0, and an agent with that budget could do nothing.
  const amount = typeof raw === 'number' ? raw : trimmed(raw) ? Number(raw) : Number.NaN;
  // Zero is a valid budget. The text `'2.5'` becomes 2.5, while `'-1'`, `'abc'` and infinity give
  // undefined.
  return Number.isFinite(amount) && amount >= 0 ? amount : undefined;
}

/**
 * Defaults come in by `??`, so null and undefined are replaced while an explicit `false` or an
 * empty text stays. Fields that are not named here are dropped.
 */
export function validateCard(rawCard: unknown): AgentCard {
  const raw = asRecord(rawCard);
  const capabilities = asRecord(raw.capabilities);
  const modes = (value: unknown) => (Array.isArray(value) ? (value as string[]) : ['text/plain']);
  return {
    name: (raw.name ?? '') as string,
    description: (raw.description ?? '') as string,
    avatar_url: textOr(raw.avatar_url, ''),
    version: (raw.version ?? '1.0.0') as string,
    capabilities: {
      streaming: (capabilities.streaming ?? false) as boolean,
      pushNotifications: (capabilities.pushNotifications ?? false) as boolean,
    },
    skills: validateSkills(raw.skills),
    defaultInputModes: modes(raw.defaultInputModes),
    defaultOutputModes: modes(raw.defaultOutputModes),
  };
}

/**
 * Takes plain texts and objects alike: `'search'` becomes `{ id: 'search', name: 'search' }`, and
 * an object with just one of id and name uses it for both. Entries with neither disappear, because
 * `flatMap` adds nothing for an empty array.
 */
function validateSkills(raw: unknown): AgentCard['skills'] {
  if (!Array.isArray(raw)) return [];
  return raw.flatMap((entry) => {
    if (typeof entry === 'string') return entry ? [{ id: entry, name: entry }] : [];
    const skill = asRecord(entry);
    const id = (skill.id || skill.name || '') as string;
    return id ? [{ id, name: (skill.name || skill.id) as string }] : [];
  });
}

export function validateConfig(rawConfig: unknown): AgentConfig {
  const raw = asRecord(rawConfig);
  // An unknown mode falls back to `main` on the way out; `mapServerAgent` keeps whatever mode the
  // service reports.
  const threadMode = raw.thread_mode === 'per_task' || raw.thread_mode === 'per_contact' ? raw.thread_mode : 'main';
  return { ...sharedConfigFields(raw), thread_mode: threadMode };
}

/**
 * The return type leaves out `thread_mode` because the two callers settle it by different rules
 * and add it themselves.
 */
function sharedConfigFields(raw: Fields): Omit<AgentConfig, 'thread_mode'> {
  // An invalid budget leaves the key out altogether; `configPayload` later turns that absence into
  // null.
  const budget = validateDailyBudgetUsd(raw.daily_budget_usd);
  return {
    is_public: (raw.is_public ?? false) as boolean,
    auto_approve_receive: normalizeStringList(raw.auto_approve_receive),
    auto_approve_send: normalizeStringList(raw.auto_approve_send),
    contacts: normalizeContactList(raw.contacts),
    use_user_contacts: (raw.use_user_contacts ?? false) as boolean,
    discoverable_by: normalizeStringList(raw.discoverable_by),
    target_machine_id: (raw.target_machine_id ?? '') as string,
    share_channel_handles: (raw.share_channel_handles ?? false) as boolean,
    models: validateAgentModels(raw.models),
    ...(budget === undefined ? {} : { daily_budget_usd: budget }),
    disabled_skills: normalizeStringList(raw.disabled_skills),
    disabled_hooks: normalizeStringList(raw.disabled_hooks),
    disabled_mcp_servers: normalizeStringList(raw.disabled_mcp_servers),
    disabled_plugins: normalizeStringList(raw.disabled_plugins),
  };
}

/** The configuration as an update sends it; fields without a value are said to be empty. */
export function configPayload(config: AgentConfig) {
  // Names the fields one by one, so that nothing else in the config object reaches the service.
  // JSON drops keys that are undefined; null keeps the budget and the models in the body.
  return {
    is_public: config.is_public,
    auto_approve_receive: config.auto_approve_receive,
    auto_approve_send: config.auto_approve_send,
    contacts: config.contacts,
    use_user_contacts: config.use_user_contacts,
    thread_mode: config.thread_mode,
    discoverable_by: config.discoverable_by,
    share_channel_handles: config.share_channel_handles,
    target_machine_id: config.target_machine_id,
    daily_budget_usd: config.daily_budget_usd ?? null,
    models: config.models ?? null,
    disabled_skills: config.disabled_skills,
    disabled_hooks: config.disabled_hooks,
    disabled_mcp_servers: config.disabled_mcp_servers,
    disabled_plugins: config.disabled_plugins,
  };
}

/**
 * Flattens card, config and project into one request body and keeps just the ids of the skills.
 * The avatar goes along on request: creation asks for it, updates and rollbacks do not. Without a
 * project the key is absent, so a PATCH says nothing about it.
 */
export function buildStructuredPayload(
  slug: string,
  rawCard: unknown,
  rawConfig: unknown,
  project?: AgentProject,
  options: { includeAvatarUrl?: boolean } = {},
) {
  const card = validateCard(rawCard);
  return {
    name: card.name,
    slug,
    description: card.description,
    skills: card.skills.map((skill) => skill.id),
    ...configPayload(validateConfig(rawConfig)),
    ...(options.includeAvatarUrl ? { avatar_url: card.avatar_url } : {}),
    ...(project ? { project } : {}),
  };
}

/**
 * Binds the project to this machine, so that `isLocalAgent` holds for it.
 */
export const buildDefaultProject = (workspacePath: string): AgentProject => ({
  thread_id: '',
  workspace_path: workspacePath,
  machine_id: getMachineId(),
  machine_name: getMachineName(),
});

/** An agent that is bound to this machine, or to none. */
export const isLocalAgent = (machineId: string): boolean => !machineId || machineId === getMachineId();

export type MappedAgent = Pick<
  AgentRecord,
  | 'server_id'
  | 'card'
  | 'config'
  | 'project'
  | 'updated_at'
  | 'slug_last_changed_at'
  | 'external_runtime'
  | 'execution_mode'
>;

/**
 * Input that is not an object is treated as an empty one and yields a record of defaults instead
 * of an error. Persona documents are not part of the result; whoever needs them adds them.
 */
export function mapServerAgent(serverAgent: unknown, localWorkspacePath: string): MappedAgent {
  const raw = asRecord(serverAgent);
  const modes = (value: unknown) => (value || ['text/plain']) as string[];
  const optionalText = (value: unknown) => (typeof value === 'string' ? value : undefined);
  return {
    server_id: optionalText(raw.id),
    card: {
      name: (raw.name ?? '') as string,
      description: (raw.description ?? '') as string,
      avatar_url: (raw.avatar_url ?? '') as string,
      version: (raw.version || '1.0.0') as string,
      capabilities: (raw.capabilities || { streaming: false, pushNotifications: false }) as AgentCard['capabilities'],
      skills: Array.isArray(raw.skills)
        ? raw.skills.map((skill) => (typeof skill === 'string' ? { id: skill, name: skill } : skill))
        : [],
      defaultInputModes: modes(raw.defaultInputModes),
      defaultOutputModes: modes(raw.defaultOutputModes),
    },
    config: { ...sharedConfigFields(raw), thread_mode: (raw.thread_mode ?? 'main') as AgentConfig['thread_mode'] },
    project: mapProject(raw.project, localWorkspacePath),
    updated_at: optionalText(raw.updated_at),
    slug_last_changed_at: optionalText(raw.slug_last_changed_at),
    external_runtime: raw.external_runtime,
    execution_mode: optionalText(raw.execution_mode),
  };
}

function mapProject(rawProject: unknown, localWorkspacePath: string): AgentProject {
  const raw = asRecord(rawProject);
  const path = trimmed(raw.workspace_path);
  const machineId = textOr(raw.machine_id, '');
  // A relative path of another machine's agent is kept, since this computer cannot judge it: on
  // Linux `C:\work` is not absolute, yet it stays when the agent is bound elsewhere. With an empty
  // `machine_id` the agent counts as local, and `agents/x/workspace` gives way to the local
  // folder, as a blank path does in any case.
  const keeps = path && (isAbsolute(path) || !isLocalAgent(machineId));
  return {
    thread_id: textOr(raw.thread_id, ''),
    workspace_path: keeps ? path : localWorkspacePath,
    machine_id: machineId,
    machine_name: textOr(raw.machine_name, ''),
  };
}
