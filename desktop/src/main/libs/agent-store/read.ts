/** Reading agents from the service; each one that is listed gets its local folders. */
import { mkdirSync } from 'node:fs';
import { responseErrorMessage } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentRecord } from '../../../shared/types';
import { backendCall, REPLY_MS, RequestFailedError } from '../backend-client';
import { agentsDirIn, ensureWorkspaceIn, getUserRoot } from './folders';
import { removeWayToWorkspace } from './moved-workspace';
import { EMPTY_AGENT_DOCS_STATE, fetchAgentDocsBestEffort } from './persona-documents';
import { type MappedAgent, mapServerAgent } from './records';
import { agentPath, backendFetch } from './request';

export type StructuredAgentState = Pick<MappedAgent, 'card' | 'config' | 'project' | 'updated_at'> & { slug: string };

/** The user's agents, by name. Fails when the list cannot be had, so that nobody takes an outage for "no agents". */
export async function getAll(): Promise<AgentRecord[]> {
  const userRoot = await getUserRoot();
  mkdirSync(agentsDirIn(userRoot), { recursive: true });
  const reply = await backendFetch('/api/agents');
  if (!reply.ok) throw new Error(await responseErrorMessage(reply, 'Failed to load agents'));
  const body = (await reply.json()) as { agents?: unknown } | null;
  const listed = Array.isArray(body?.agents) ? (body.agents as Record<string, unknown>[]) : [];
  const agents = listed.flatMap((serverAgent): AgentRecord[] => {
    const slug = serverAgent?.slug;
    if (typeof slug !== 'string' || !slug) return [];
    try {
      removeWayToWorkspace(userRoot, slug);
      const mapped = mapServerAgent(serverAgent, ensureWorkspaceIn(userRoot, slug));
      return [{ slug, ...mapped, ...EMPTY_AGENT_DOCS_STATE }];
    } catch (error) {
      reportHandled(error);
      return [];
    }
  });
  return agents.sort((a, b) => a.card.name.localeCompare(b.card.name));
}

/** Whether the service no longer has an agent. That one is missing in a list doesn't tell: the list may not be whole. */
export async function isDeleted(slug: string): Promise<boolean> {
  try {
    await backendCall(agentPath(slug), { timeoutMs: REPLY_MS });
    return false;
  } catch (error) {
    if (error instanceof RequestFailedError && error.status === 404 && error.isOwn) return true;
    throw error;
  }
}

/** One agent with its persona documents, or null when it cannot be read. */
export async function readAgent(slug: string, knownRoot?: string): Promise<AgentRecord | null> {
  try {
    const userRoot = knownRoot ?? (await getUserRoot());
    const reply = await backendFetch(agentPath(slug));
    return reply.ok ? await buildLocalAgentFromServer(userRoot, slug, await reply.json()) : null;
  } catch (error) {
    reportHandled(error);
    console.error(`[agents] Failed to read agent ${slug} from API:`, error);
    return null;
  }
}

/** One agent without its documents, or null when the service refuses; a lost connection is a failure. */
export async function fetchStructuredAgentState(userRoot: string, slug: string): Promise<StructuredAgentState | null> {
  const reply = await backendFetch(agentPath(slug));
  if (!reply.ok) return null;
  const { card, config, project, updated_at } = mapServerAgent(await reply.json(), ensureWorkspaceIn(userRoot, slug));
  return { slug, card, config, project, updated_at };
}

/** The record of an agent that a request returned. */
export async function buildLocalAgentFromServer(
  userRoot: string,
  slug: string,
  serverAgent: unknown,
): Promise<AgentRecord> {
  const { server_id, card, config, project, updated_at, slug_last_changed_at } = mapServerAgent(
    serverAgent,
    ensureWorkspaceIn(userRoot, slug),
  );
  const record = { server_id, slug, card, config, project, updated_at, slug_last_changed_at };
  return { ...record, ...(await fetchAgentDocsBestEffort(slug)) };
}
