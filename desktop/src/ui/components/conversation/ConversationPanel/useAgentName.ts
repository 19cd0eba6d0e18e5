/*
 * Finds the name on the agent's card by the session's slug; a missing or empty name gives way to
 * the slug, then to a general phrase.
 */
import { useAgentsStore } from '../../../store/useAgentsStore';
import { useAppStore } from '../../../store/useAppStore';

/** What the agent of a session is called. */
export function useAgentName(sessionId: string): string {
  const slug = useAppStore(({ sessions }) => sessions[sessionId]?.agentSlug);
  const name = useAgentsStore(({ agents }) => agents.find((agent) => agent.slug === slug)?.card.name);
  return name || slug || 'your agent';
}
