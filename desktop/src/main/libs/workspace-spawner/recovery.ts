/** Brings a workspace back after its client has ended unasked, with growing pauses while that doesn't help. */
import { setTimeout as delay } from 'node:timers/promises';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { getToken } from '../auth';
import { fetchWorkspaceStatusOnServer, mayPassLater } from '../backend-client';
import { isShuttingDown, isWorkspaceSpawned, type SpawnedClient, spawnedClients } from './clients';
import { TAG } from './tracking';

export type WorkspaceExitReason = 'signal' | 'auth_expired' | 'parent_lost' | 'client_incompatible' | 'clean' | 'crash';

const BACKGROUND_RESPAWN_DELAYS_MS = [1000, 2000, 5000, 10_000, 15_000];
/** A client that has lived so long had come up well. */
const SOUND_LIFE_MS = 30_000;
const RECOVERY_LOG_THRESHOLD = 3;

export const AUTH_EXPIRED_MESSAGE = 'Authentication expired. Please sign in again.';

export interface WorkspaceRecoveryStats {
  workspaceId: string;
  lastExitReason: WorkspaceExitReason | null;
  lastExitAt: number | null;
  /** Unexpected ends since the last recovery that went well. */
  consecutiveFailureCount: number;
  totalUnexpectedExitCount: number;
  totalRecoveryAttemptCount: number;
  totalRecoveredCount: number;
  lastRecoveryAttemptAt: number | null;
  lastRecoverySuccessAt: number | null;
  lastRecoveryError: string | null;
  inProgress: boolean;
}

const workspaceRecoveryStats = new Map<string, WorkspaceRecoveryStats>();

function statsOf(workspaceId: string): WorkspaceRecoveryStats {
  const known = workspaceRecoveryStats.get(workspaceId);
  if (known) return known;
  const stats: WorkspaceRecoveryStats = {
    workspaceId,
    lastExitReason: null,
    lastExitAt: null,
    consecutiveFailureCount: 0,
    totalUnexpectedExitCount: 0,
    totalRecoveryAttemptCount: 0,
    totalRecoveredCount: 0,
    lastRecoveryAttemptAt: null,
    lastRecoverySuccessAt: null,
    lastRecoveryError: null,
    inProgress: false,
  };
  workspaceRecoveryStats.set(workspaceId, stats);
  return stats;
}

/** For whoever looks for the cause of a workspace that comes and goes. */
export const getWorkspaceRecoveryState = (): (WorkspaceRecoveryStats & { spawned: boolean })[] =>
  [...new Set([...workspaceRecoveryStats.keys(), ...spawnedClients.keys()])]
    .sort()
    .map((id) => ({ ...statsOf(id), spawned: isWorkspaceSpawned(id) }));

export function recordUnexpectedExit(client: SpawnedClient, reason: WorkspaceExitReason): void {
  const { workspaceId, spawnedAt } = client;
  const stats = statsOf(workspaceId);
  stats.lastExitReason = reason;
  stats.lastExitAt = Date.now();
  stats.totalUnexpectedExitCount += 1;
  stats.consecutiveFailureCount += 1;
  if (Date.now() - spawnedAt >= SOUND_LIFE_MS) nextAttempts.delete(workspaceId);
  const { consecutiveFailureCount: failures, totalUnexpectedExitCount: exits } = stats;
  if (failures !== 1 && failures !== RECOVERY_LOG_THRESHOLD) return;
  console.warn(
    `${TAG} Recovery diagnostics for ${workspaceId}: reason=${reason} consecutive_failures=${failures} total_unexpected_exits=${exits}`,
  );
}

function recordRecoveryAttempt(workspaceId: string, reason: WorkspaceExitReason): void {
  const stats = statsOf(workspaceId);
  stats.totalRecoveryAttemptCount += 1;
  stats.lastRecoveryAttemptAt = Date.now();
  stats.inProgress = true;
  stats.lastRecoveryError = null;
  console.log(
    `${TAG} Recovery attempt for ${workspaceId}: reason=${reason} attempt_count=${stats.totalRecoveryAttemptCount} consecutive_failures=${stats.consecutiveFailureCount}`,
  );
}

function recordRecoveryFailure(workspaceId: string, error: unknown): void {
  Object.assign(statsOf(workspaceId), { inProgress: false, lastRecoveryError: errorText(error) || 'unknown error' });
}

function recordRecoverySuccess(workspaceId: string): void {
  const stats = statsOf(workspaceId);
  const failures = stats.consecutiveFailureCount;
  stats.totalRecoveredCount += 1;
  stats.lastRecoverySuccessAt = Date.now();
  stats.consecutiveFailureCount = 0;
  stats.lastRecoveryError = null;
  stats.inProgress = false;
  console.log(
    `${TAG} Recovery succeeded for ${workspaceId}: recovered_count=${stats.totalRecoveredCount} failures_before_recovery=${failures}`,
  );
}

/** With which attempt the next recovery begins. Only a client that had come up well lets it begin without a pause. */
const nextAttempts = new Map<string, number>();

interface Recovery {
  outcome: Promise<void>;
}

const workspaceRecoveryLoops = new Map<string, Recovery>();

export const isRecovering = (workspaceId: string): boolean => workspaceRecoveryLoops.has(workspaceId);

/** The recovery ends at its next step. */
export function dropRecovery(workspaceId: string): void {
  workspaceRecoveryLoops.delete(workspaceId);
  nextAttempts.delete(workspaceId);
}

export function dropRecoveries(): void {
  workspaceRecoveryLoops.clear();
  nextAttempts.clear();
}

/**
 * Starts the workspace again until it runs, is online by another way, or is dropped. Fails when trying again is of no
 * use. A second end of the same workspace joins the recovery that runs.
 */
export function recoverWorkspace(
  workspaceId: string,
  reason: WorkspaceExitReason,
  respawn: () => Promise<void>,
): Promise<void> {
  const running = workspaceRecoveryLoops.get(workspaceId);
  if (running) {
    console.log(`${TAG} Recovery already in progress for ${workspaceId}, reusing it`);
    return running.outcome;
  }
  const recovery: Recovery = { outcome: Promise.resolve() };
  const isDropped = () => isShuttingDown() || workspaceRecoveryLoops.get(workspaceId) !== recovery;
  workspaceRecoveryLoops.set(workspaceId, recovery);
  recovery.outcome = runRecovery(workspaceId, reason, respawn, isDropped).finally(() => {
    if (workspaceRecoveryLoops.get(workspaceId) === recovery) workspaceRecoveryLoops.delete(workspaceId);
  });
  return recovery.outcome;
}

async function runRecovery(
  workspaceId: string,
  reason: WorkspaceExitReason,
  respawn: () => Promise<void>,
  isDropped: () => boolean,
): Promise<void> {
  const isAuth = reason === 'auth_expired';
  const first = nextAttempts.get(workspaceId) ?? 0;
  for (let attempt = first; ; attempt++) {
    await delay(attempt === 0 ? 0 : respawnDelay(attempt - 1), undefined, { ref: false });
    if (isDropped()) return;
    try {
      if (isAuth && !(await getToken())) throw new Error(AUTH_EXPIRED_MESSAGE);
      if ((await fetchWorkspaceStatusOnServer(workspaceId)).online === true) {
        // Right after the end the service may not have noticed it yet.
        if (attempt === first) continue;
        console.log(`${TAG} Workspace ${workspaceId} already recovered during background retry`);
        return;
      }
      if (isDropped()) return;
      recordRecoveryAttempt(workspaceId, reason);
      console.log(
        `${TAG} Re-spawning ${workspaceId} ${isAuth ? 'with fresh keychain token' : `after ${reason}`} (attempt ${attempt + 1})`,
      );
      await respawn();
      recordRecoverySuccess(workspaceId);
      if (!isDropped()) nextAttempts.set(workspaceId, attempt + 1);
      return;
    } catch (error) {
      reportHandled(error);
      recordRecoveryFailure(workspaceId, error);
      if (!isRetryableRespawnError(error)) throw error;
      console.warn(
        `${TAG} Background recovery for ${workspaceId}${isAuth ? '' : ` after ${reason}`} failed with retryable error; retrying in ${respawnDelay(attempt)}ms:`,
        error,
      );
    }
  }
}

const respawnDelay = (attempt: number): number =>
  BACKGROUND_RESPAWN_DELAYS_MS[Math.min(attempt, BACKGROUND_RESPAWN_DELAYS_MS.length - 1)]!;

const RETRYABLE = [
  'fetch failed',
  'networkerror',
  'econnrefused',
  'connection refused',
  'timeout',
  'temporarily unavailable',
  'failed to check server status',
  'failed to fetch workspace status',
  'while offline',
];

/** Whether the failure may pass by itself. */
export function isRetryableRespawnError(error: unknown): boolean {
  if (mayPassLater(error)) return true;
  const cause = error instanceof Error ? error.cause : undefined;
  const text = `${errorText(error)} ${cause instanceof Error ? cause.message : ''}`.toLowerCase();
  return RETRYABLE.some((part) => text.includes(part));
}
