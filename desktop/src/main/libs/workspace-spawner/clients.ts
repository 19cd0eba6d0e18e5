/** The remote clients that run on this computer, one for each workspace, and whether any may start. */
import type { ChildProcess } from 'node:child_process';
import { keyedQueue } from '../../../shared/async';
import { isUserRootWorkspaceId } from '../../../shared/workspace-id';
import { isChildRunning } from '../child-program';
import { untrackProcess } from './tracking';

export interface SpawnedClient {
  workspaceId: string;
  process: ChildProcess;
  /** The folder that it serves. */
  path: string;
  spawnedAt: number;
  clientId: string;
  /** We end it ourselves, so its exit is no crash. */
  isStopping: boolean;
}

export const spawnedClients = new Map<string, SpawnedClient>();

export const isWorkspaceSpawned = (workspaceId: string): boolean => spawnedClients.has(workspaceId);
export const getSpawnedWorkspaceCount = (): number => spawnedClients.size;

/** What runs here, without asking the service. */
export const getLocalSpawnedWorkspaces = () =>
  [...spawnedClients.values()].map(({ workspaceId, path, spawnedAt, process }) => ({
    workspaceId,
    path,
    spawnedAt,
    pid: process.pid,
  }));

export const isLive = ({ process, isStopping }: SpawnedClient): boolean => !isStopping && isChildRunning(process);

/** A client that ended late must not take what belongs to the one that has replaced it. */
export const isCurrentClient = (client: SpawnedClient): boolean => spawnedClients.get(client.workspaceId) === client;

/** Takes a client that has ended off the list. False when it wasn't there any more. */
export function forgetClient(client: SpawnedClient): boolean {
  untrackProcess(client.workspaceId, client.process.pid);
  return isCurrentClient(client) && spawnedClients.delete(client.workspaceId);
}

/** Starts and stops of one workspace take turns. */
export const workspaceMutations = keyedQueue<string>();

/** User-root workspaces that the user has stopped, or whose client is too old: nothing starts them by itself. */
export const suspendedUserRoots = new Set<string>();

/** Begins anew for each signed-in user, and is over as soon as their clients must end. */
let era = new AbortController();

export const currentEra = (): AbortSignal => era.signal;
export const isShuttingDown = (): boolean => era.signal.aborted;

export function setShuttingDown(flag: boolean): void {
  if (flag) era.abort();
  else if (era.signal.aborted) era = new AbortController();
}

let handovers = 0;

/** While it runs, this application starts no user-root client: another process is taking the runtime over, or gives it back. */
export async function withUserRootRuntimeHandover<Result>(work: () => Promise<Result> | Result): Promise<Result> {
  handovers += 1;
  try {
    return await work();
  } finally {
    handovers -= 1;
  }
}

export const isUserRootHandedOver = (): boolean => handovers > 0;
export const isHandingOver = (workspaceId: string): boolean =>
  isUserRootHandedOver() && isUserRootWorkspaceId(workspaceId);
