/** Which sessions the sidebar lists, in which order and under whose name. */
import type { AgentRecord } from '../../../shared/types';
import type { SessionState, Sessions } from '../../store/useAppStore';

const UNBOUND = '__unbound__';

const SHOWN_FIELDS = [
  'title',
  'status',
  'updatedAt',
  'lastPrompt',
  'cwd',
  'isDefaultThread',
  'agentSlug',
  'unavailable',
  'unavailableMessage',
  'permissionRequests',
] as const satisfies (keyof SessionState)[];

/**
 * Gives the sessions newest first, and the very same list until something that a row shows has changed: a running turn
 * replaces its session's record with every piece of text.
 */
export function createSessionLister(): (sessions: Sessions) => SessionState[] {
  let seen: Sessions | undefined;
  let listed: SessionState[] = [];
  let shownById = new Map<string, SessionState>();

  return (sessions) => {
    if (sessions === seen) return listed;
    seen = sessions;
    const records = Object.values(sessions);
    const isSame = (record: SessionState) => {
      const shown = shownById.get(record.id);
      return shown !== undefined && (shown === record || SHOWN_FIELDS.every((field) => shown[field] === record[field]));
    };
    if (records.length === shownById.size && records.every(isSame)) return listed;
    shownById = new Map(records.map((record) => [record.id, record]));
    listed = records.sort((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0));
    return listed;
  };
}

export const pendingPermissionCount = ({ permissionRequests }: SessionState): number => permissionRequests.length;

export interface AgentNames {
  /** The agent as a row names it. */
  labelOf: (session: SessionState) => string;
  avatarUrlOf: (session: SessionState) => string | undefined;
  /** Everything by which a session can be found, in lower case. */
  searchTextOf: (session: SessionState) => string;
}

export function agentNames(agents: AgentRecord[], agentsLoaded: boolean): AgentNames {
  const bySlug = new Map(agents.map((agent) => [agent.slug, agent]));
  const nameOf = (slug: string) => bySlug.get(slug)?.card.name || (bySlug.has(slug) ? slug : undefined);
  const unknownLabel = (slug: string) => (agentsLoaded ? `Deleted agent (${slug})` : slug);

  return {
    labelOf: ({ agentSlug }) =>
      !agentSlug || agentSlug === UNBOUND ? 'Unbound' : (nameOf(agentSlug) ?? unknownLabel(agentSlug)),
    avatarUrlOf: ({ agentSlug = '' }) => bySlug.get(agentSlug)?.card.avatar_url || undefined,
    searchTextOf: ({ title, cwd, agentSlug }) =>
      [title, cwd, agentSlug, agentSlug && (nameOf(agentSlug) ?? unknownLabel(agentSlug))]
        .filter(Boolean)
        .join(' ')
        .toLowerCase(),
  };
}
