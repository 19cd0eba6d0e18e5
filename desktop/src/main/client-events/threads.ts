import { createHash } from 'node:crypto';
import { posix } from 'node:path';
import { reportHandled } from '../../shared/report-handled';
import { getLocalAgentWorkspaceTarget } from '../libs/agent-store';
import { currentUserId } from '../libs/auth';
import { type DefaultThreadInfo, fetchDefaultThread } from '../libs/backend-client';
import { broadcastSessionCreated } from '../libs/session-hub';
import { UserChangedError, whileCurrent } from '../libs/session-runtime';
import { clearActiveA2AThread, ensureThreadSubscription } from '../libs/subscriptions';
import { resolveWorkspacePathForDisplay } from '../libs/workspace-paths';
import { type ClientEventHandler, emit, messageOf } from './handler';

/** Opens an agent's main thread. */
export const sessionEnsureDefault: ClientEventHandler<'session.ensure-default'> = async (store, { agentSlug }) => {
  try {
    const thread = await whileCurrent(store, fetchDefaultThread(agentSlug));
    const { thread_id: sessionId } = thread;
    const title = thread.title || 'Main';
    const { cwd, workspaceId } = await whileCurrent(store, findWorkspace(thread, agentSlug));
    if (store.hasSession(sessionId)) {
      store.updateSession(
        sessionId,
        { title, isDefaultThread: true, agentSlug, ...(cwd && { cwd }), ...(workspaceId && { workspaceId }) },
        { touchUpdatedAt: false },
      );
    } else {
      store.createSessionFromServer({ id: sessionId, title, isDefaultThread: true, agentSlug, cwd, workspaceId });
    }
    emit(store, { type: 'session.default-ready', payload: { sessionId, agentSlug, title, cwd, workspaceId } });
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) return;
    const message = `Failed to ensure default thread: ${messageOf(error)}`;
    emit(store, { type: 'runner.error', payload: { message } });
  }
};

interface Binding {
  cwd?: string;
  workspaceId?: string;
}

/** The thread's workspace as the service knows it; what it lacks is the agent's own on this machine. */
async function findWorkspace(thread: DefaultThreadInfo, agentSlug: string): Promise<Binding> {
  const workspaceId = thread.spawn_workspace_id?.trim();
  const path = thread.spawn_workspace_path?.trim();
  const local = workspaceId && path ? {} : await findLocalBinding(agentSlug);
  return {
    workspaceId: workspaceId || local.workspaceId,
    cwd: path ? await resolveWorkspacePathForDisplay(workspaceId ?? '', path) : local.cwd,
  };
}

async function findLocalBinding(agentSlug: string): Promise<Binding> {
  const { path, machineId } = await getLocalAgentWorkspaceTarget(agentSlug);
  if (!path) return {};
  const userId = await currentUserId();
  return { cwd: path, workspaceId: userId && machineId ? buildWorkspaceId(userId, machineId, path) : undefined };
}

/** The service's own rule for the id of a folder on a machine. */
export function buildWorkspaceId(userId: string, machineId: string, path: string): string {
  const folder = posix.normalize(path.replaceAll('\\', '/'));
  return `${userId}/${machineId}/${createHash('sha256').update(folder).digest('hex').slice(0, 8)}`;
}

export const sessionSubscribeThread: ClientEventHandler<'session.subscribe-thread'> = async (store, payload) => {
  const threadId = payload.threadId?.trim();
  const agentSlug = payload.agentSlug?.trim();
  if (!threadId || !agentSlug) {
    console.warn('[session.subscribe-thread] Ignoring request without threadId or agentSlug', {
      hasThreadId: Boolean(threadId),
      hasAgentSlug: Boolean(agentSlug),
    });
    return;
  }
  const wasHere = store.hasSession(threadId);
  try {
    await ensureThreadSubscription(store, threadId, agentSlug, { exclusiveA2A: true });
    if (!wasHere) broadcastSessionCreated(threadId);
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) return;
    clearActiveA2AThread(threadId);
    const message = `Failed to subscribe to thread: ${messageOf(error)}`;
    emit(store, { type: 'runner.error', payload: { message } });
  }
};
