/** Which machine, workspace and thread an agent belongs to. */
import { assertOk } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import { resolveConfiguredUserRootWorkspaceId } from '../extension-content';
import { getMachineId, getMachineName } from '../system-info';
import { getAll, readAgent } from './read';
import { isLocalAgent } from './records';
import { agentPath, backendFetch, bodyRecord } from './request';

/** The agent's own thread, made on first use. An agent that cannot be read keeps the one it may have. */
export async function ensureDedicatedThread(slug: string): Promise<string | null> {
  const agent = await readAgent(slug);
  if (!agent) return null;
  if (agent.project.thread_id) return agent.project.thread_id;
  const threadId = await createDedicatedThread(slug);
  if (!threadId) return null;
  try {
    const reply = await backendFetch(agentPath(slug), {
      method: 'PATCH',
      body: JSON.stringify({ project: { ...agent.project, thread_id: threadId } }),
    });
    await assertOk(reply, `Update failed: ${reply.status}`);
  } catch (error) {
    reportHandled(error);
    console.error('[agents] Failed to PATCH thread_id to server:', error);
  }
  return threadId;
}

export async function createDedicatedThread(slug: string): Promise<string | null> {
  try {
    const reply = await backendFetch('/api/chat/thread', {
      method: 'POST',
      body: JSON.stringify({ agent_slug: slug }),
    });
    const threadId = reply.ok ? (await bodyRecord(reply))?.thread_id : null;
    return typeof threadId === 'string' && threadId.trim() ? threadId.trim() : null;
  } catch (error) {
    reportHandled(error);
    console.error('[agents] Failed to create dedicated thread:', error);
    return null;
  }
}

/** Asks the service to bind the user's agents that have no machine to this one. */
export async function ensureDefaultAgentMachineBound(): Promise<void> {
  const reply = await backendFetch('/api/agents/bind-unbound', {
    method: 'POST',
    body: JSON.stringify({ machine_id: getMachineId(), machine_name: getMachineName() }),
  });
  await assertOk(reply, `Failed to bind unbound agents (${reply.status})`);
}

export interface LocalAgentWorkspaceTarget {
  path?: string;
  machineId?: string;
}

/** Where an agent of this machine works; an empty record for one that is bound to another machine. */
export async function getLocalAgentWorkspaceTarget(agentSlug: string): Promise<LocalAgentWorkspaceTarget> {
  const slug = agentSlug.trim();
  if (!slug) return {};
  const project = (await getAll()).find((agent) => agent.slug === slug)?.project;
  if (!project) return { machineId: getMachineId() };
  if (!isLocalAgent(project.machine_id)) return {};
  return { path: project.workspace_path, machineId: project.machine_id || getMachineId() };
}

export const getLocalAgentWorkspacePath = async (agentSlug: string): Promise<string | undefined> =>
  (await getLocalAgentWorkspaceTarget(agentSlug)).path;

/** The workspace that holds the user's own settings: on the configured machine, else on this one. */
export const resolveConfiguredUserScopeWorkspaceId = async (): Promise<string> =>
  (await resolveConfiguredUserRootWorkspaceId())?.workspaceId ?? '';
