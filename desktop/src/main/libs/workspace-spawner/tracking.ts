/** The remote clients as they are written down, so that none outlives the application for long. */
import { terminatePid } from '../process-end';
import { isRecordedProgram, openProcessFile, type ProcessRecord } from '../process-file';
import { productScript } from '../script-host-runtime';

export const remoteClientCli = (): string => productScript('remote-client/dist/cli');

export const TAG = '[workspace-spawner]';

interface TrackedProcessRecord extends ProcessRecord {
  workspaceId: string;
  spawnedAt: number;
  cliPath: string;
}

const trackedProcesses = openProcessFile<TrackedProcessRecord>({
  name: 'remote-clients.json',
  tag: TAG,
  key: 'workspaceId',
  isComplete: ({ spawnedAt, cliPath }) => typeof spawnedAt === 'number' && typeof cliPath === 'string',
});

export const getTrackedProcessCount = (): number => trackedProcesses.all().length;
export const forgetTrackedProcesses = (): void => trackedProcesses.clear();

export const trackProcess = (pid: number, workspaceId: string): void =>
  trackedProcesses.set({ pid, workspaceId, spawnedAt: Date.now(), cliPath: remoteClientCli() });

/** The record may be a newer process's already. */
export function untrackProcess(workspaceId: string, pid: number | undefined): void {
  if (trackedProcesses.get(workspaceId)?.pid === pid) trackedProcesses.delete(workspaceId);
}

const isRemoteClientProcess = (record: TrackedProcessRecord): boolean => isRecordedProgram(record, 'remote-client');

/** At the start: ends what an earlier run has left behind. */
export async function cleanupOrphanedProcesses(): Promise<void> {
  const records = trackedProcesses.all();
  if (records.length === 0) return;
  console.log(`${TAG} Checking ${records.length} tracked process(es) for orphans`);
  for (const record of records) {
    const { pid, workspaceId } = record;
    if (!isRemoteClientProcess(record)) {
      console.log(`${TAG} Tracked PID ${pid} is no longer a remote-client (reused or exited)`);
      continue;
    }
    console.log(`${TAG} Killing orphaned process ${pid} (workspace: ${workspaceId})`);
    if (await terminatePid(TAG, pid, `orphaned remote client ${workspaceId}`)) continue;
    console.warn(`${TAG} Orphaned process ${pid} (workspace: ${workspaceId}) did not exit cleanly`);
  }
  trackedProcesses.clear();
}

/** Before a client starts: ends the one that is written down for its workspace. */
export async function killTrackedWorkspaceProcess(workspaceId: string): Promise<void> {
  const record = trackedProcesses.get(workspaceId);
  if (!record) return;
  const { pid } = record;
  if (isRemoteClientProcess(record)) {
    console.log(`${TAG} Replacing stale tracked process ${pid} for ${workspaceId}`);
    if (!(await terminatePid(TAG, pid, `stale remote client ${workspaceId}`))) {
      console.warn(`${TAG} Stale tracked process ${pid} for ${workspaceId} did not exit cleanly`);
    }
  }
  untrackProcess(workspaceId, pid);
}
