/** Starts the remote client of a workspace, or sees to it that the one that runs is connected. */
import { randomUUID } from 'node:crypto';
import { existsSync, statSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';
import { reportHandled } from '../../../shared/report-handled';
import { isUserRootWorkspaceId } from '../../../shared/workspace-id';
import { BACKEND_URL } from '../../config';
import { getToken, parseTokenPayload } from '../auth';
import {
  createWorkspaceSpawnToken,
  fetchWorkspaceStatusOnServer,
  notifySpawnPhase,
  type SpawnPhase,
  waitForWorkspaceOnlineOnServer,
} from '../backend-client';
import { startChildProgram } from '../child-program';
import { getScriptHostSpawnConfig } from '../script-host-runtime';
import { resolveLocalUserRootWorkspaceTarget } from '../user-root-workspace';
import {
  currentEra,
  isHandingOver,
  isLive,
  type SpawnedClient,
  spawnedClients,
  suspendedUserRoots,
  workspaceMutations,
} from './clients';
import { followClient } from './exit';
import { receiveClientMessage, refreshWorkspaceConnectionToken, sendReconnect, sendUserToken } from './remote-client';
import { stopClient } from './stop';
import { killTrackedWorkspaceProcess, remoteClientCli, TAG, trackProcess } from './tracking';
import { emitChange } from './workspace-list';

/** Answers whether another process runs the user's user-root runtime on this machine; fails when one should but doesn't. */
export type UserRootRuntimeOwner = (userId: string) => Promise<boolean>;

let userRootRuntimeOwner: UserRootRuntimeOwner | null = null;

export function setUserRootRuntimeOwner(owner: UserRootRuntimeOwner): void {
  userRootRuntimeOwner = owner;
}

export const isUserRootOwnedElsewhere = async (userId: string): Promise<boolean> =>
  (await userRootRuntimeOwner?.(userId)) === true;

/** While a client is this young it may just be slow to come up, and a new one would be no faster. */
export const START_GRACE_MS = 30_000;
const REPAIR_GRACE_MS = 3000;
const REPAIR_POLL_MS = 200;

/** The start is no longer wanted: the user signs out, or its caller has changed their mind. */
class SpawnGivenUp extends Error {}

/** Waits for a request that a start needs. Nothing is started any more once the start isn't wanted. */
type Step = <Result>(request: Promise<Result>) => Promise<Result>;

/** Done when the workspace has a client, and quietly so when none is wanted any more. */
export async function spawnWorkspace(
  workspaceId: string,
  path = '',
  backendUrl: string = BACKEND_URL,
  isCurrent: () => boolean = () => true,
): Promise<void> {
  const era = currentEra();
  const isWanted = () => !era.aborted && !isHandingOver(workspaceId) && isCurrent();
  const step: Step = async (request) => {
    const result = await untilEnd(era, request);
    if (!isWanted()) throw new SpawnGivenUp();
    return result;
  };
  if (!isWanted()) return ignore(workspaceId);
  await workspaceMutations(workspaceId, async () => {
    if (!isWanted()) return ignore(workspaceId);
    try {
      await spawn({ workspaceId, path, backendUrl, step });
    } catch (error) {
      if (!(error instanceof SpawnGivenUp)) throw error;
    }
  });
}

function ignore(workspaceId: string): void {
  if (!isHandingOver(workspaceId)) console.log(`${TAG} Ignoring spawn for ${workspaceId} during shutdown`);
}

/** A sign-out doesn't wait for the answer to a question that no longer matters. */
async function untilEnd<Result>(era: AbortSignal, request: Promise<Result>): Promise<Result> {
  let end = () => {};
  const ended = new Promise<never>((_, reject) => {
    end = () => reject(new SpawnGivenUp());
    era.addEventListener('abort', end);
  });
  try {
    return await Promise.race([request, ended]);
  } finally {
    era.removeEventListener('abort', end);
  }
}

interface SpawnOptions {
  workspaceId: string;
  path: string;
  backendUrl: string;
  step: Step;
}

async function spawn({ workspaceId, path, backendUrl, step }: SpawnOptions): Promise<void> {
  if (isUserRootWorkspaceId(workspaceId) && userRootRuntimeOwner) {
    const target = await step(resolveLocalUserRootWorkspaceTarget());
    if (target?.workspaceId === workspaceId && (await step(isUserRootOwnedElsewhere(target.userId)))) return;
  }
  const old = spawnedClients.get(workspaceId);
  if (old && isLive(old) && (await keepClient(old, step))) return;
  const folder = path.trim() ? path : await userRootFolder(workspaceId, step);
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error(`There is no folder "${folder}" on this computer.`);
  }
  if (old) old.isStopping = true;
  await killTrackedWorkspaceProcess(workspaceId);
  if (old) await stopClient(old);

  const userToken = await step(getToken());
  if (!userToken) {
    console.error(`${TAG} No auth token available for workspace ${workspaceId}`);
    throw new Error('No authentication token available');
  }
  const userId = parseTokenPayload(userToken)?.user_id;
  const shortId = userId && workspaceId.startsWith(`${userId}/`) ? workspaceId.slice(userId.length + 1) : workspaceId;
  const clientId = randomUUID();
  const server = backendUrl.replace(/^http/, 'ws');
  console.log(
    [
      `${TAG} Spawning remote client for ${workspaceId}`,
      `${TAG}   path: ${folder}`,
      `${TAG}   server: ${server}`,
      `${TAG}   client_id: ${clientId}`,
      `${TAG}   workspace (short): ${shortId}`,
    ].join('\n'),
  );
  reportSpawnPhase(workspaceId, 'spawning_new_process');
  const spawnToken = await step(createWorkspaceSpawnToken(workspaceId, clientId));
  suspendedUserRoots.delete(workspaceId);
  const client = await startRemoteClient({ workspaceId, folder, server, shortId, clientId, spawnToken });
  followClient(client, () => spawnWorkspace(workspaceId, folder, backendUrl));
  if (isUserRootWorkspaceId(workspaceId)) await handOverUserToken(client, userToken);
  const pid = client.process.pid;
  console.log(`${TAG} spawned workspace=${workspaceId} new_pid=${pid} client_id=${clientId}`);
  if (old) console.log(`${TAG} replaced process workspace=${workspaceId} old_pid=${old.process.pid} new_pid=${pid}`);
  emitChange();
  // Until the service has heard from it, it is listed as coming up.
  waitForWorkspaceOnlineOnServer(workspaceId).then(emitChange, reportHandled);
}

/** A client that runs stays when it is online, can be brought online, or is still coming up. */
async function keepClient(client: SpawnedClient, step: Step): Promise<boolean> {
  const { workspaceId, process, spawnedAt } = client;
  const { pid } = process;
  if (await step(isOnline(workspaceId))) {
    console.log(`${TAG} Workspace ${workspaceId} already has a running online process (pid=${pid}), skipping spawn`);
    return true;
  }
  console.log(
    `${TAG} Workspace ${workspaceId} has a running but offline process (pid=${pid}); requesting registration repair`,
  );
  if (await requestRegistrationRepair(client, step)) return true;
  if (Date.now() - spawnedAt < START_GRACE_MS && isLive(client)) {
    console.log(`${TAG} Workspace ${workspaceId} is still coming up (pid=${pid})`);
    return true;
  }
  console.log(`${TAG} replacing offline process workspace=${workspaceId} old_pid=${pid}`);
  reportSpawnPhase(workspaceId, 'replacing_offline_process');
  return false;
}

async function requestRegistrationRepair(client: SpawnedClient, step: Step): Promise<boolean> {
  const { workspaceId, process } = client;
  const about = `workspace=${workspaceId} pid=${process.pid}`;
  if (!isLive(client)) {
    const { killed, exitCode } = process;
    console.warn(`${TAG} repair skipped ${about} reason=process_unavailable killed=${killed} exitCode=${exitCode}`);
    return false;
  }
  const start = performance.now();
  const elapsed = () => Math.round(performance.now() - start);
  await step(refreshWorkspaceConnectionToken(client));
  try {
    await sendReconnect(client);
  } catch (error) {
    reportHandled(error);
    console.warn(`${TAG} Failed to signal reconnect-now for ${workspaceId}:`, error);
    return false;
  }
  reportSpawnPhase(workspaceId, 'repair_registration_sent');
  console.log(`${TAG} repair start ${about} reconnect-now_sent=true grace_ms=${REPAIR_GRACE_MS}`);
  while (elapsed() < REPAIR_GRACE_MS) {
    if (await step(isOnline(workspaceId))) {
      console.log(`${TAG} repair repaired ${about} elapsed_ms=${elapsed()}`);
      return true;
    }
    await step(delay(REPAIR_POLL_MS));
  }
  console.warn(`${TAG} repair timed_out ${about} elapsed_ms=${elapsed()}`);
  return false;
}

export const isOnline = async (workspaceId: string): Promise<boolean> =>
  (await fetchWorkspaceStatusOnServer(workspaceId)).online === true;

/** The folder of this machine's own user-root workspace needs no naming. */
async function userRootFolder(workspaceId: string, step: Step): Promise<string> {
  const isUserRoot = isUserRootWorkspaceId(workspaceId);
  const target = isUserRoot ? await step(resolveLocalUserRootWorkspaceTarget()) : null;
  if (target?.workspaceId !== workspaceId) {
    throw new Error(
      `Cannot spawn workspace '${workspaceId}' without a workspace path (userRoot=${isUserRoot}, attemptedLocalResolve=${isUserRoot}). Ensure the workspace has a valid path or is resolvable locally.`,
    );
  }
  await mkdir(target.path, { recursive: true });
  return target.path;
}

interface StartOptions {
  workspaceId: string;
  folder: string;
  server: string;
  shortId: string;
  clientId: string;
  spawnToken: string;
}

async function startRemoteClient(options: StartOptions): Promise<SpawnedClient> {
  const { workspaceId, folder, server, shortId, clientId, spawnToken } = options;
  const script = remoteClientCli();
  if (!existsSync(script)) {
    throw new Error(
      `remote-client CLI not found at ${script}. Ensure it is installed for development or bundled in packaged builds.`,
    );
  }
  const config = getScriptHostSpawnConfig(
    script,
    ['--server', server, '--workspace', shortId, '--workspace-path', folder, '--client-id', clientId],
    {
      CORVESSA_TOKEN: spawnToken,
      CORVESSA_PARENT_PID: String(process.pid),
      KAVU_API_URL: server,
      KAVU_DIAGNOSTICS_IPC: '1',
      KAVU_WORKSPACE_TOKEN_REFRESH_IPC: '1',
    },
  );
  const child = await startChildProgram(config, {
    missing: `Bundled helper runtime or remote-client CLI missing at ${script}`,
    messages: true,
  });
  const client = { workspaceId, process: child, path: folder, spawnedAt: Date.now(), clientId, isStopping: false };
  child.on('message', (message) => receiveClientMessage(client, message));
  spawnedClients.set(workspaceId, client);
  if (child.pid !== undefined) trackProcess(child.pid, workspaceId);
  return client;
}

async function handOverUserToken(client: SpawnedClient, userToken: string): Promise<void> {
  try {
    await sendUserToken(client, userToken);
  } catch (error) {
    await stopClient(client);
    throw new Error('Failed to initialize remote-client local-agent auth', { cause: error });
  }
}

function reportSpawnPhase(workspaceId: string, phase: SpawnPhase): void {
  notifySpawnPhase(workspaceId, phase).catch((error) => {
    reportHandled(error);
    console.warn(`${TAG} Failed to report spawn phase ${phase} for ${workspaceId}:`, error);
  });
}
