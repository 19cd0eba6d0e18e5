/** Wakes the workspaces of this machine that the service needs for an execution; one wake a workspace at a time. */
import { isAbsolute, join } from 'node:path';
import { singleFlight } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { isUserRootWorkspaceId, machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { getSafeUserId } from '../auth';
import { notifySpawnFailed, notifySpawnStarted } from '../backend-client';
import { broadcast } from '../session-hub/broadcast';
import { getMachineId } from '../system-info';
import { resolveUsersBase } from '../workspace-paths';
import { ensureUserRootWorkspaceSpawned, spawnWorkspace } from '../workspace-spawner';

/** A request of the service to start the runtime of a workspace on this machine. */
export interface SpawnWorkspaceEvent {
  workspace_id?: string;
  path?: string;
  machine_id?: string;
  request_id?: string;
}

const wakes = singleFlight<string, void>();

/** Callers that come while a workspace wakes share the outcome. */
export const ensureWorkspaceWake = (workspaceId: string, operation: () => Promise<unknown>): Promise<void> =>
  wakes(workspaceId, async () => {
    await new Promise((resolve) => setImmediate(resolve));
    await operation();
  });

/** Starts the workspace runtime that the service asks for; reports a failure to the service and the page, then fails. */
export async function handleSpawnWorkspaceEvent(
  event: SpawnWorkspaceEvent,
  { sessionId }: { sessionId?: string } = {},
): Promise<void> {
  const workspaceId = String(event.workspace_id ?? '');
  if (!workspaceId) return;
  const machineId = event.machine_id?.trim() || machineIdFromWorkspaceId(workspaceId);
  if (!machineId || machineId !== getMachineId()) {
    console.warn(
      `[workspace-spawner] Ignoring wake for workspace '${workspaceId}' of machine ${machineId || '(missing)'}; this is ${getMachineId()}`,
    );
    return;
  }
  try {
    await notifySpawnStarted(workspaceId, event.request_id?.trim() || undefined);
    await wake(workspaceId, event.path);
  } catch (error) {
    reportHandled(error);
    const message = errorText(error);
    await notifySpawnFailed(workspaceId, message).catch((failure) => reportHandled(failure));
    broadcast({
      type: 'runner.error',
      payload: { sessionId, message: `Failed to connect workspace '${workspaceId}': ${message}` },
    });
    throw error;
  }
}

async function wake(workspaceId: string, path: string | undefined): Promise<void> {
  if (!path) {
    if (!isUserRootWorkspaceId(workspaceId)) throw new Error('spawn_workspace event missing path');
    return ensureWorkspaceWake(workspaceId, () => ensureUserRootWorkspaceSpawned());
  }
  const folder = isAbsolute(path) ? path : await resolveUserPath(workspaceId, path);
  return ensureWorkspaceWake(workspaceId, () => spawnWorkspace(workspaceId, folder));
}

async function resolveUserPath(workspaceId: string, path: string): Promise<string> {
  const safeUserId = await getSafeUserId();
  if (!safeUserId) {
    throw new Error(
      `Cannot resolve relative workspace path for local workspace '${workspaceId}' without an authenticated user`,
    );
  }
  return join(resolveUsersBase(), safeUserId, path);
}
