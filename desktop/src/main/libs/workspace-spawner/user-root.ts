/** Keeps the workspace that holds the user's own agents online on this machine, whoever runs it. */
import { mkdir } from 'node:fs/promises';
import { findRuntimeBroker } from '../../../../../shared/local-agent/runtime-broker';
import { reportHandled } from '../../../shared/report-handled';
import { BACKEND_URL } from '../../config';
import { fetchWorkspaceStatusOnServer, waitForWorkspaceOnlineOnServer } from '../backend-client';
import { resolveLocalUserRootWorkspaceTarget } from '../user-root-workspace';
import { currentEra, isUserRootHandedOver, isWorkspaceSpawned } from './clients';
import { isUserRootOwnedElsewhere, spawnWorkspace } from './spawn';
import { TAG } from './tracking';

export interface UserRootEnsureResult {
  workspaceId: string;
  path: string;
  /** Served by another process, by a client that we have already, or by one that was just started. */
  status: 'already_online' | 'already_local' | 'spawned';
}

const LOCAL_AGENT_BROKER_PROBE_TIMEOUT_MS = 750;

export async function ensureUserRootWorkspaceSpawned(isCurrent = () => true): Promise<UserRootEnsureResult> {
  const era = currentEra();
  const check = (message: string) => {
    if (era.aborted || isUserRootHandedOver() || !isCurrent()) throw new Error(message);
  };
  check('The local connection is switching or shutting down. Please retry shortly.');
  const target = await resolveLocalUserRootWorkspaceTarget();
  if (!target) throw new Error('No authenticated user session available to resolve user-root workspace');
  check('The local connection changed while starting. Please retry.');
  const { workspaceId, path, userId, machineId } = target;
  await mkdir(path, { recursive: true });
  const result = (status: UserRootEnsureResult['status']) => ({ workspaceId, path, status });
  if (await isUserRootOwnedElsewhere(userId)) return result('already_online');
  if (isWorkspaceSpawned(workspaceId)) return result('already_local');
  if (await isLocalAgentBrokerReachable(userId, machineId)) return result('already_online');
  await spawnWorkspace(workspaceId, path, BACKEND_URL, () => !era.aborted && isCurrent());
  return result('spawned');
}

export async function ensureUserRootWorkspaceReady(timeout = 10_000): Promise<UserRootEnsureResult> {
  const result = await ensureUserRootWorkspaceSpawned();
  if (await waitForWorkspaceOnline(result.workspaceId, timeout)) return result;
  throw new Error(`Timed out waiting for user-root workspace '${result.workspaceId}' to come online`);
}

/** Whether a runtime of this user, started by another program, answers on this machine. */
async function isLocalAgentBrokerReachable(userId: string, machineId: string): Promise<boolean> {
  try {
    const broker = findRuntimeBroker(userId, BACKEND_URL, machineId);
    if (!broker) return false;
    const { status } = await fetch(`${broker.origin}/v1/local-agent/agents`, {
      headers: { 'X-Kavu-Broker-Secret': broker.secret },
      signal: AbortSignal.timeout(LOCAL_AGENT_BROKER_PROBE_TIMEOUT_MS),
    });
    return ![401, 403, 404].includes(status);
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

/** Whether the service reports the workspace online within the limit. Never fails. */
export async function waitForWorkspaceOnline(workspaceId: string, timeoutMs = 10_000): Promise<boolean> {
  try {
    const { online, error } = await waitForWorkspaceOnlineOnServer(workspaceId, timeoutMs);
    if (error) console.warn(`${TAG} Workspace ${workspaceId} wait returned error: ${error}`);
    return online === true;
  } catch (error) {
    reportHandled(error);
    console.warn(`${TAG} Failed to wait for ${workspaceId} on server:`, error);
  }
  try {
    return (await fetchWorkspaceStatusOnServer(workspaceId)).online === true;
  } catch (error) {
    reportHandled(error);
    console.warn(`${TAG} Failed to check ${workspaceId} after wait failure:`, error);
    return false;
  }
}
