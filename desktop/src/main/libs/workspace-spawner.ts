/**
 * Workspaces of this machine. This version starts no local runtimes: the list shows what the service knows,
 * and asking for a runtime fails with a clear text.
 */
import { EventEmitter } from 'node:events';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { WorkspaceListEntry, WorkspaceListSnapshot } from '../../shared/types';
import {
  fetchServerWorkspaces,
  fetchWorkspaceStatusOnServer,
  type ServerWorkspaceRecord,
  waitForWorkspaceOnlineOnServer,
} from './backend-client';
import { unavailable } from './unavailable';

/** Emits "change" with the merged list whenever the set of local runtimes changes. */
export const workspaceEvents = new EventEmitter<{ change: [WorkspaceListEntry[]] }>();

export async function spawnWorkspace(_workspaceId: string, _path?: string): Promise<void> {
  unavailable('Running workspaces on this computer');
}

export async function killWorkspace(_workspaceId: string): Promise<void> {}
export async function killAllWorkspaces(): Promise<void> {}
export async function cleanupOrphanedProcesses(): Promise<void> {}
export function setWorkspaceSpawnerShuttingDown(_flag: boolean): void {}
export function setUserRootRuntimeOwner(_owner: (userId: string) => Promise<boolean>): void {}
export async function signalWorkspaceReconnects(): Promise<void> {}
export function updateRemoteClientUserTokens(_accessToken: string): void {}
export function startWorkspaceReconciliationLoop(_reason: string): void {}
export function stopWorkspaceReconciliationLoop(_reason: string): void {}
export async function runWorkspaceReconciliationNow(): Promise<void> {}

/** The service's workspaces, latest activity first. Never fails: `error` tells why the list is short. */
export async function getWorkspaceListSnapshot(): Promise<WorkspaceListSnapshot> {
  try {
    const workspaces = (await fetchServerWorkspaces()).map(toListEntry);
    return { workspaces: workspaces.sort((a, b) => b.spawnedAt - a.spawnedAt), error: null };
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/workspace-spawner:1');
    return { workspaces: [], error: errorText(error, 'Failed to refresh workspace list') };
  }
}

function toListEntry(record: ServerWorkspaceRecord): WorkspaceListEntry {
  const lastActive = record.lastActive ? Date.parse(record.lastActive) : Number.NaN;
  const { modelIdentifier, deviceModel, deviceSize, deviceYear, deviceChip, deviceDisplayName } = record;
  return {
    workspaceId: record.workspaceId,
    path: record.path || record.workspaceId,
    spawnedAt: Number.isNaN(lastActive) ? Date.now() : lastActive,
    machine: deviceDisplayName || record.machine || '',
    rawMachine: record.machine || '',
    modelIdentifier,
    deviceModel,
    deviceSize,
    deviceYear,
    deviceChip,
    deviceDisplayName,
    status: record.online ? 'online' : 'offline',
    ...(Number.isNaN(lastActive) ? {} : { lastActive }),
  };
}

/** Whether the service reports the workspace online within the limit. Never fails. */
export async function waitForWorkspaceOnline(workspaceId: string, timeoutMs = 10_000): Promise<boolean> {
  try {
    return (await waitForWorkspaceOnlineOnServer(workspaceId, timeoutMs)).online === true;
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/workspace-spawner:2');
  }
  try {
    return (await fetchWorkspaceStatusOnServer(workspaceId)).online === true;
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/workspace-spawner:3');
    return false;
  }
}
