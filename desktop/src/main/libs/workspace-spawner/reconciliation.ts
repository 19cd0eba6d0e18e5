/**
 * A client can run without being connected, after a lost connection or a sleep. Every few seconds each is looked at, and
 * repaired or replaced; and the user's own workspace is started when it is missing.
 */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { resolveLocalUserRootWorkspaceTarget } from '../user-root-workspace';
import {
  getSpawnedWorkspaceCount,
  isLive,
  isShuttingDown,
  isUserRootHandedOver,
  isWorkspaceSpawned,
  type SpawnedClient,
  spawnedClients,
  suspendedUserRoots,
  workspaceMutations,
} from './clients';
import { isRecovering } from './recovery';
import { isOnline, START_GRACE_MS, spawnWorkspace } from './spawn';
import { getTrackedProcessCount, TAG } from './tracking';
import { ensureUserRootWorkspaceSpawned } from './user-root';

const WORKSPACE_RECONCILIATION_INTERVAL_MS = 15_000;
const WORKSPACE_RECONCILIATION_HEARTBEAT_TICKS = 20;
const USER_ROOT_RETRY_MS = [15_000, 30_000, 60_000, 120_000];

const isEnabled = process.env.WORKSPACE_RECONCILIATION_ENABLED !== '0';

let timer: NodeJS.Timeout | null = null;
let isRunning = false;
let ticks = 0;
/** Raised by each stop: what a step of before finds out no longer counts. */
let generation = 0;
let userRootRetryAt = 0;
let userRootRetryFailures = 0;

const log = (text: string, level: 'log' | 'warn' = 'log'): void =>
  console[level](
    `${TAG} reconciliation ${text} spawnedClients=${getSpawnedWorkspaceCount()} trackedProcesses=${getTrackedProcessCount()}`,
  );

export function startWorkspaceReconciliationLoop(reason = 'start'): void {
  if (!isEnabled) log(`not_started reason=${reason} enabled=false`, 'warn');
  else if (timer) log(`already_started reason=${reason}`);
  else {
    timer = setInterval(() => void reconcileSpawnedWorkspaces(), WORKSPACE_RECONCILIATION_INTERVAL_MS);
    log(`started reason=${reason} interval_ms=${WORKSPACE_RECONCILIATION_INTERVAL_MS} enabled=true`);
  }
}

export function stopWorkspaceReconciliationLoop(reason = 'stop'): void {
  generation += 1;
  userRootRetryAt = 0;
  userRootRetryFailures = 0;
  log(`${timer ? 'stopped' : 'stop_noop'} reason=${reason}`);
  if (timer) clearInterval(timer);
  timer = null;
}

type ReconciliationDecision = 'abort-shutting-down' | 'skip-exited' | 'skip-grace' | 'skip-online' | 'repair';

/** One pass over all clients; nothing while another runs. Never fails. */
export async function reconcileSpawnedWorkspaces(): Promise<void> {
  if (isRunning) return log('skipped reason=already_running', 'warn');
  if (isShuttingDown()) return log('skipped reason=shutting_down', 'warn');
  isRunning = true;
  const mine = generation;
  ticks += 1;
  const counts = { online: 0, grace: 0, exited: 0, repair: 0, aborted: 0 };
  try {
    await reconcileMissingUserRoot();
    if (mine !== generation) return;
    for (const client of spawnedClients.values()) {
      const counter = await reconcileClient(client);
      if (counter) counts[counter] += 1;
      if (counter === 'aborted') return;
    }
    if (ticks % WORKSPACE_RECONCILIATION_HEARTBEAT_TICKS !== 0) return;
    const counted = Object.entries(counts).map(([name, count]) => `${name}=${count}`);
    console.log(
      `${TAG} reconciliation heartbeat ticks=${WORKSPACE_RECONCILIATION_HEARTBEAT_TICKS} spawnedClients=${getSpawnedWorkspaceCount()} trackedProcesses=${getTrackedProcessCount()} ${counted.join(' ')}`,
    );
  } finally {
    isRunning = false;
  }
}

export const runWorkspaceReconciliationNow = reconcileSpawnedWorkspaces;

async function reconcileClient(
  client: SpawnedClient,
): Promise<'online' | 'grace' | 'exited' | 'repair' | 'aborted' | null> {
  const { workspaceId, path, spawnedAt, process } = client;
  if (isShuttingDown()) {
    logDecisionTransition(client, 'abort-shutting-down', 'unknown');
    return 'aborted';
  }
  if (!isLive(client)) {
    logDecisionTransition(client, 'skip-exited', 'unknown', `killed=${process.killed} exitCode=${process.exitCode}`);
    return 'exited';
  }
  if (Date.now() - spawnedAt < START_GRACE_MS) {
    logDecisionTransition(client, 'skip-grace', 'unknown');
    return 'grace';
  }
  try {
    if (await isOnline(workspaceId)) {
      logDecisionTransition(client, 'skip-online', true);
      return 'online';
    }
    logDecisionTransition(client, 'repair', false);
    await spawnWorkspace(workspaceId, path);
    return 'repair';
  } catch (error) {
    reportHandled(error);
    console.error(`${TAG} Failed to reconcile workspace ${workspaceId}; deferring until next pass:`, error);
    return null;
  }
}

/** The last one told of each client; a new client begins anew. */
const lastReconciliationDecision = new WeakMap<SpawnedClient, ReconciliationDecision>();

function logDecisionTransition(
  client: SpawnedClient,
  decision: ReconciliationDecision,
  online: boolean | 'unknown',
  extras = '',
): void {
  const previous = lastReconciliationDecision.get(client);
  if (previous === decision) return;
  lastReconciliationDecision.set(client, decision);
  const { workspaceId, process } = client;
  const text = `${TAG} reconciliation workspace=${workspaceId} pid=${process.pid} server_online=${online} in_grace=${decision === 'skip-grace'} decision=${decision} previous=${previous ?? 'none'} ${extras}`;
  console[decision === 'skip-online' ? 'log' : 'warn'](text.trim());
}

async function reconcileMissingUserRoot(): Promise<void> {
  const mine = generation;
  const isCurrent = () => generation === mine && timer !== null && !isShuttingDown() && !isUserRootHandedOver();
  if (!isCurrent() || Date.now() < userRootRetryAt) return;
  try {
    const workspaceId = (await resolveLocalUserRootWorkspaceTarget())?.workspaceId;
    if (!workspaceId || !isCurrent()) return;
    const isSuspended = () => suspendedUserRoots.has(workspaceId);
    const isCaredFor =
      isWorkspaceSpawned(workspaceId) || isRecovering(workspaceId) || workspaceMutations.isBusy(workspaceId);
    if (isSuspended() || isCaredFor) return;
    await ensureUserRootWorkspaceSpawned(() => isCurrent() && !isSuspended());
    if (!isCurrent()) return;
    userRootRetryFailures = 0;
    userRootRetryAt = 0;
  } catch (error) {
    reportHandled(error);
    if (!isCurrent()) return;
    const pause = USER_ROOT_RETRY_MS[Math.min(userRootRetryFailures, USER_ROOT_RETRY_MS.length - 1)]!;
    userRootRetryFailures += 1;
    userRootRetryAt = Date.now() + pause;
    console.warn(`${TAG} User-root unavailable; checking again in ${pause}ms:`, errorText(error));
  }
}
