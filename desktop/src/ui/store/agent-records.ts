/** How the agents that the page holds take in what the service answers. */
import type { AgentRecord } from '../../shared/types';
import { isAgentAvatar, versionedAgentAvatarUrl } from '../lib/agent-avatar-url';

export type NewAgentDraft = Partial<AgentRecord> & { cloneSourceSlug?: string; cloneWarning?: string };

export function withVersionedAvatar(agent: AgentRecord): AgentRecord {
  const avatarUrl = versionedAgentAvatarUrl(agent.card.avatar_url, agent.updated_at);
  return avatarUrl ? { ...agent, card: { ...agent.card, avatar_url: avatarUrl } } : agent;
}

/** What an agent is known by for good: its handle can change, and go to another one. */
export const agentKey = ({ server_id, slug }: Pick<AgentRecord, 'server_id' | 'slug'>): string => server_id ?? slug;

const isSameAgent = (one: AgentRecord, other: AgentRecord): boolean => agentKey(one) === agentKey(other);

/**
 * The newer of two records of an agent, with what only the other one carries: a list brings no documents, and a single
 * agent doesn't say where else it runs.
 */
export function mergeRecord(held: AgentRecord | undefined, arrived: AgentRecord): AgentRecord {
  if (!held) return withVersionedAvatar(arrived);
  const isOvertaken = Date.parse(arrived.updated_at ?? '') < Date.parse(held.updated_at ?? '');
  const newer = isOvertaken ? { ...held } : withVersionedAvatar(arrived);
  const hasDocuments = arrived.docsAvailable || arrived.docsError;
  const documents = hasDocuments && !(isOvertaken && held.docsAvailable) ? arrived : held;
  const { soul_md, identity_md, docsAvailable, docsError, docsVersion = documents.updated_at } = documents;
  return {
    ...newer,
    external_runtime: newer.external_runtime ?? held.external_runtime,
    execution_mode: newer.execution_mode ?? held.execution_mode,
    ...{ soul_md, identity_md, docsAvailable, docsError, docsVersion },
  };
}

/** A list of the service, each agent with what was known of it. */
export const mergeList = (held: AgentRecord[], arrived: AgentRecord[]): AgentRecord[] =>
  arrived.map((agent) =>
    mergeRecord(
      held.find((one) => isSameAgent(one, agent)),
      agent,
    ),
  );

/** An answer about one agent. It brings back none that is gone meanwhile. */
export const withNewer = (held: AgentRecord[], arrived: AgentRecord): AgentRecord[] =>
  held.map((agent) => (isSameAgent(agent, arrived) ? mergeRecord(agent, arrived) : agent));

/** What the new-agent form starts from when it copies an agent. */
export function copyOf(source: AgentRecord): NewAgentDraft {
  const { card, project, docsAvailable, docsError, slug } = source;
  const base = card.name.trim() || slug;
  const draft: NewAgentDraft = {
    ...source,
    server_id: undefined,
    slug: `${slug}-copy`,
    updated_at: undefined,
    card: {
      ...card,
      name: base ? `${base} Copy` : 'Agent Copy',
      // The address of the other's picture would change and go with that agent.
      avatar_url: isAgentAvatar(card.avatar_url) ? '' : card.avatar_url,
    },
    project: project && {
      ...project,
      thread_id: '',
      // The other's own folder moves when that agent gets another handle.
      workspace_path: isOwnFolder(project.workspace_path, slug) ? '' : project.workspace_path,
    },
    cloneSourceSlug: slug,
  };
  if (docsAvailable) return draft;
  const warning = docsError
    ? `Persona files were not copied: ${docsError}`
    : 'Persona files were not copied because they are unavailable.';
  return { ...draft, soul_md: '', identity_md: '', cloneWarning: warning };
}

const isOwnFolder = (path: string, slug: string): boolean =>
  path.split(/[/\\]/).filter(Boolean).slice(-3).join('/') === `agents/${slug}/workspace`;
