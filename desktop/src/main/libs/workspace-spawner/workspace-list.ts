/** The user's workspaces on all computers: the clients that run here, and what the service knows of. */
import { EventEmitter } from 'node:events';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { WorkspaceListEntry, WorkspaceListSnapshot } from '../../../shared/types';
import { fetchServerWorkspaces, type ServerWorkspaceRecord } from '../backend-client';
import { getMachineDisplayName, getMachineName } from '../system-info';
import { currentEra, type SpawnedClient, spawnedClients } from './clients';

/** Emits "change" with the merged list whenever a client starts or ends here. */
export const workspaceEvents = new EventEmitter<{ change: [WorkspaceListEntry[]] }>();

/** Never waits. A list that cannot be had is not sent: the next change or question brings a whole one again. */
export function emitChange(): void {
  const era = currentEra();
  if (era.aborted) return;
  getMergedWorkspaces().then(
    // The next user must not see it.
    (workspaces) => era.aborted || workspaceEvents.emit('change', workspaces),
    (error) => reportHandled(error),
  );
}

/** Never fails: `error` tells why only the clients of this computer are listed. */
export async function getWorkspaceListSnapshot(): Promise<WorkspaceListSnapshot> {
  try {
    return { workspaces: await getMergedWorkspaces(), error: null };
  } catch (error) {
    reportHandled(error);
    const workspaces = newestFirst([...spawnedClients.values()].map((client) => localEntry(client)));
    return { workspaces, error: errorText(error, 'Failed to refresh workspace list') };
  }
}

export const getSpawnedWorkspaces = async (): Promise<WorkspaceListEntry[]> =>
  (await getWorkspaceListSnapshot()).workspaces;

async function getMergedWorkspaces(): Promise<WorkspaceListEntry[]> {
  const clients = [...spawnedClients.values()];
  const records = new Map((await fetchServerWorkspaces()).map((record) => [record.workspaceId, record]));
  const local = clients.map((client) => localEntry(client, records.get(client.workspaceId)));
  const listed = new Set(local.map(placeOf));
  const entries = [...local];
  for (const { workspaceId } of clients) records.delete(workspaceId);
  for (const record of records.values()) {
    const entry = serviceEntry(record);
    const place = placeOf(entry);
    // A folder that was served under another id before.
    if (entry.status === 'offline' && place && listed.has(place)) continue;
    listed.add(place);
    entries.push(entry);
  }
  return newestFirst(entries);
}

function localEntry(client: SpawnedClient, record?: ServerWorkspaceRecord): WorkspaceListEntry {
  const { workspaceId, path, spawnedAt, process } = client;
  return {
    ...deviceFields(record),
    workspaceId,
    path,
    spawnedAt,
    pid: process.pid,
    machine: record?.deviceDisplayName || record?.machine || getMachineDisplayName(),
    rawMachine: record?.machine || getMachineName(),
    status: record?.online ? 'online' : 'reconnecting',
  };
}

function serviceEntry(record: ServerWorkspaceRecord): WorkspaceListEntry {
  const device = deviceFields(record);
  return {
    ...device,
    workspaceId: record.workspaceId,
    path: record.path || record.workspaceId,
    spawnedAt: device.lastActive ?? Date.now(),
    machine: record.deviceDisplayName || record.machine || '',
    rawMachine: record.machine || '',
    status: record.online ? 'online' : 'offline',
  };
}

function deviceFields(record: ServerWorkspaceRecord | undefined): Partial<WorkspaceListEntry> {
  if (!record) return {};
  const { modelIdentifier, deviceModel, deviceSize, deviceYear, deviceChip, deviceDisplayName } = record;
  const lastActive = Date.parse(record.lastActive ?? '');
  return {
    modelIdentifier,
    deviceModel,
    deviceSize,
    deviceYear,
    deviceChip,
    deviceDisplayName,
    ...(Number.isNaN(lastActive) ? {} : { lastActive }),
  };
}

/** Machine and folder; empty when either is unknown. */
function placeOf({ rawMachine, path }: WorkspaceListEntry): string {
  const machine = rawMachine?.trim();
  const folder = path.replace(/[\\/]+/g, '/').replace(/\/$/, '');
  return machine && folder ? `${machine}::${folder}` : '';
}

const timeOf = ({ lastActive, spawnedAt }: WorkspaceListEntry): number => lastActive ?? spawnedAt;

const newestFirst = (entries: WorkspaceListEntry[]): WorkspaceListEntry[] =>
  entries.sort((a, b) => timeOf(b) - timeOf(a));
