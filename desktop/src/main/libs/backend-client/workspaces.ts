/*
 * Asks the service about workspaces and tells it how a spawn is going. Each request carries a time
 * limit; that of the long poll grows with the wait it asks for. Status queries throw on a refusal,
 * whereas spawn notices log it and return.
 */
import { reportHandled } from '../../../shared/report-handled';
import { textOf } from '../../../shared/values';
import { resolveWorkspacePathForDisplay } from '../workspace-paths';
import {
  type BackendRequestOptions,
  backendFetch,
  backendJson,
  drain,
  failureText,
  pathSegment,
  readRecord,
} from './request';
import type { ServerWorkspaceRecord, WorkspaceOnlineStatus } from './types';

export const WORKSPACE_REQUEST_TIMEOUT_MS = 10_000;
/** What a long poll may take beyond its own wait. */
export const WORKSPACE_WAIT_TRANSPORT_GRACE_MS = 5000;

const limit = { timeoutMs: WORKSPACE_REQUEST_TIMEOUT_MS };

/** A fresh credential with which a remote client of this machine connects. */
export async function createWorkspaceSpawnToken(workspaceId: string, clientId: string): Promise<string> {
  const { token } = await backendJson<{ token?: string }>('/api/workspace/spawn-token', {
    method: 'POST',
    body: { workspace_id: workspaceId, client_id: clientId },
    ui: true,
    fallback: 'Failed to create workspace spawn token',
    ...limit,
  });
  // A successful response without a token, or with an empty one, counts as a failure, so callers
  // never get an empty credential.
  if (!token) throw new Error('Workspace spawn token response missing token');
  return token;
}

export async function fetchServerWorkspaces(): Promise<ServerWorkspaceRecord[]> {
  try {
    const { workspaces } = await backendJson<{ workspaces?: ServerWorkspaceRecord[] }>('/api/workspaces', {
      fallback: 'Failed to fetch workspaces',
      ...limit,
    });
    // A response without a list reads as no workspaces, not as an error.
    if (!Array.isArray(workspaces)) return [];
    // Paths resolve in parallel and the service's order is kept. A single rejected resolution
    // fails the whole list.
    return await Promise.all(
      workspaces.map(async (workspace) => ({
        ...workspace,
        path: await resolveWorkspacePathForDisplay(textOf(workspace.workspaceId), textOf(workspace.path)),
      })),
    );
  } catch (error) {
    reportHandled(error);
    console.error('Error fetching server workspaces:', error);
    // Callers always catch an Error. A thrown null or undefined becomes an empty string here and
    // so takes the fallback text.
    throw error instanceof Error ? error : new Error(String(error ?? '') || 'Failed to fetch workspaces');
  }
}

/** One long poll; `online` false is an answer, not a failure. */
export function waitForWorkspaceOnlineOnServer(workspaceId: string, timeout = 10_000): Promise<WorkspaceOnlineStatus> {
  // The caller counts in milliseconds, the query in seconds: 10000 sends timeout=10 and lets the
  // request take 15000 ms. A negative wait becomes 0, which leaves just the 5000 ms of grace.
  const wait = Math.max(0, timeout);
  return workspaceStatus(
    `/api/workspace/${pathSegment(workspaceId)}/wait?timeout=${encodeURIComponent(wait / 1000)}`,
    Math.ceil(wait) + WORKSPACE_WAIT_TRANSPORT_GRACE_MS,
    'Failed to wait for workspace readiness',
  );
}

export const fetchWorkspaceStatusOnServer = (workspaceId: string): Promise<WorkspaceOnlineStatus> =>
  workspaceStatus(
    `/api/workspace/${pathSegment(workspaceId)}/status`,
    WORKSPACE_REQUEST_TIMEOUT_MS,
    'Failed to fetch workspace status',
  );

async function workspaceStatus(path: string, timeoutMs: number, fallback: string): Promise<WorkspaceOnlineStatus> {
  const answer = await backendFetch(path, { timeoutMs });
  if (answer.ok) return readRecord(answer);
  const message = await failureText(answer, fallback);
  console.error(message);
  throw new Error(message);
}

export const notifySpawnFailed = (workspaceId: string, error: string): Promise<void> =>
  notify('/api/workspace/spawn-failed', { workspace_id: workspaceId, error }, 'Failed to notify spawn failure');

/**
 * An empty request id is treated like a missing one.
 */
export const notifySpawnStarted = (workspaceId: string, requestId?: string): Promise<void> =>
  notify(
    '/api/workspace/spawn-started',
    { workspace_id: workspaceId, request_id: requestId || undefined },
    'Failed to notify spawn started',
  );

/** How far a spawn that the service asked for has come. */
export type SpawnPhase = 'repair_registration_sent' | 'replacing_offline_process' | 'spawning_new_process';

/**
 * Shares its path with the started notice; the body differs by carrying a phase in place of a
 * request id.
 */
export const notifySpawnPhase = (workspaceId: string, phase: SpawnPhase): Promise<void> =>
  notify('/api/workspace/spawn-started', { workspace_id: workspaceId, phase }, 'Failed to notify spawn phase');

/** A refused notice is only logged; the spawn goes on without it. */
async function notify(path: string, body: object, failure: string): Promise<void> {
  // Only a refusal is swallowed below. If the request itself rejects, the error reaches the
  // caller, who has to handle it for the spawn to go on.
  const answer = await backendFetch(path, { method: 'POST', body, ...limit } satisfies BackendRequestOptions);
  if (!answer.ok) console.error(`${failure}: ${answer.status} ${answer.statusText}`);
  drain(answer);
}
