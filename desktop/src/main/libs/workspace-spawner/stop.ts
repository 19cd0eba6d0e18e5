/** Ending remote clients: one that the user closes, and all when the user signs out or the application quits. */
import { isUserRootWorkspaceId } from '../../../shared/workspace-id';
import { terminatePid } from '../process-end';
import {
  forgetClient,
  isHandingOver,
  type SpawnedClient,
  setShuttingDown,
  spawnedClients,
  suspendedUserRoots,
  workspaceMutations,
} from './clients';
import { dropRecoveries, dropRecovery } from './recovery';
import { forgetTrackedProcesses, TAG } from './tracking';
import { emitChange } from './workspace-list';

export function setWorkspaceSpawnerShuttingDown(flag: boolean): void {
  setShuttingDown(flag);
  if (flag) dropRecoveries();
}

/** For callers that hold the workspace's turn. A client that doesn't end stays listed: it still serves its folder. */
export async function stopClient(client: SpawnedClient): Promise<void> {
  const { workspaceId, process, path } = client;
  console.log(`${TAG} Killing remote client ${workspaceId}`);
  client.isStopping = true;
  const isGone = process.pid === undefined || (await terminatePid(TAG, process.pid, `remote client ${workspaceId}`));
  if (!isGone) throw new Error(`Agents still have access to "${path}": the program that gives it does not end.`);
  forgetClient(client);
}

/** Ends what runs on this computer for a workspace. It returns when the service asks for it again. */
export async function killWorkspace(workspaceId: string): Promise<void> {
  if (isUserRootWorkspaceId(workspaceId) && !isHandingOver(workspaceId)) suspendedUserRoots.add(workspaceId);
  dropRecovery(workspaceId);
  await workspaceMutations(workspaceId, async () => {
    const client = spawnedClients.get(workspaceId);
    if (!client) return;
    await stopClient(client);
    emitChange();
  });
}

export async function killAllWorkspaces(): Promise<void> {
  dropRecoveries();
  // A start that is under way may still add its client.
  await workspaceMutations.settled();
  const clients = [...spawnedClients.values()];
  console.log(`${TAG} Killing all ${clients.length} remote clients`);
  // Side by side: a quit must not wait for one stuck client after the other.
  const ends = await Promise.allSettled(
    clients.map((client) => workspaceMutations(client.workspaceId, () => stopClient(client))),
  );
  if (spawnedClients.size === 0) forgetTrackedProcesses();
  if (clients.length > 0) emitChange();
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
}
