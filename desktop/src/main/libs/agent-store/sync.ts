/**
 * Persona files are saved through the service, so there is nothing to push or pull; the entry points answer
 * their callers, and the tracker stands ready for a service that takes local changes.
 */
import { type FSWatcher, mkdirSync, readdirSync, statSync, watch } from 'node:fs';
import { join } from 'node:path';
import { newestWins } from '../../../shared/async';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { getAgentsDir } from './folders';
import { PERSONA_FILES } from './local-documents';
import { isWritingLocally } from './local-writes';
import { getAll } from './read';

/**
 * Notices changes to the agents' persona files and routes them to `syncAgentToServer`, which
 * itself sends nothing. `startAgentFileSync` sets up either a recursive watcher, whose events
 * `noticeChange` debounces for each agent, or a timer by which `maybeSyncAgentFiles` compares
 * modification times with the last snapshot. Both ways pass over an agent while `isWritingLocally`
 * holds for it. The watcher, timers and snapshot are shared by the module, and `stopAgentFileSync`
 * clears them so that a later start begins afresh.
 */
export async function syncAgentToServer(_slug: string): Promise<{ created: boolean }> {
  return { created: false };
}

export async function syncToServer(): Promise<{ created: number; updated: number; errors: string[] }> {
  const result = { created: 0, updated: 0, errors: [] as string[] };
  // A failure to list the agents rejects the whole call, whereas one agent's failure is noted and
  // the loop goes on.
  for (const { slug } of await getAll()) {
    try {
      result[(await syncAgentToServer(slug)).created ? 'created' : 'updated'] += 1;
    } catch (error) {
      reportHandled(error);
      result.errors.push(`${slug}: ${errorText(error)}`);
    }
  }
  const { created, updated, errors } = result;
  console.log(`[agents] Push complete: ${created} created, ${updated} updated, ${errors.length} errors`);
  return result;
}

export async function pullFromServer(): Promise<{ downloaded: number; errors: string[] }> {
  return { downloaded: 0, errors: [] };
}

/**
 * From `slug/file name` to the modification time in milliseconds.
 */
type Snapshot = Map<string, number>;

const DEBOUNCE_MS = 300;
const debounceTimers = new Map<string, NodeJS.Timeout>();
let agentWatcher: FSWatcher | null = null;
let pollTimer: NodeJS.Timeout | null = null;
let lastFileSnapshot: Snapshot | null = null;
let syncInFlight = false;
const starts = newestWins();

const isPersonaFile = (name: string | undefined): boolean => (PERSONA_FILES as readonly string[]).includes(name ?? '');

/**
 * Follows the persona files of the signed-in user's agents until that user goes. Linux watches a tree by one watch for
 * each file, and the agents' workspaces hold very many: there, and where watching fails, the few files are polled.
 */
export async function startAgentFileSync(intervalMs = 5000): Promise<void> {
  if (agentWatcher || pollTimer) return;
  const isCurrent = starts.begin();
  const agentsDir = await getAgentsDir();
  // A stop may have come during the wait; going on would start watching for a user who has gone.
  if (!isCurrent()) return;
  // Taken before the first poll, so that files which are already there do not count as changed.
  lastFileSnapshot = snapshotAgentFiles(agentsDir);
  mkdirSync(agentsDir, { recursive: true });
  const poll = () => {
    // `??=` keeps a repeated watcher error from starting a second timer, and `unref` lets the
    // process end while the timer runs.
    pollTimer ??= setInterval(() => void maybeSyncAgentFiles(), intervalMs).unref();
  };
  if (process.platform === 'linux') return poll();
  const pollInstead = (error: unknown) => {
    reportHandled(error);
    poll();
  };
  try {
    agentWatcher = watch(agentsDir, { recursive: true }, (_event, path) => noticeChange(path));
    agentWatcher.on('error', pollInstead);
    agentWatcher.unref();
  } catch (error) {
    pollInstead(error);
  }
}

export function stopAgentFileSync(): void {
  starts.cancel();
  agentWatcher?.close();
  clearInterval(pollTimer ?? undefined);
  for (const timer of debounceTimers.values()) clearTimeout(timer);
  debounceTimers.clear();
  agentWatcher = null;
  pollTimer = null;
  lastFileSnapshot = null;
}

function noticeChange(path: string | null): void {
  const parts = path?.replaceAll('\\', '/').split('/') ?? [];
  const slug = parts[0];
  // The slug is the first part of the path, so a file directly in the agents folder belongs to no
  // agent.
  if (!slug || parts.length < 2 || !isPersonaFile(parts.at(-1)) || isWritingLocally(slug)) return;
  // Each further event restarts the wait: a burst of writes leads to one sync, 300 ms after the
  // last.
  clearTimeout(debounceTimers.get(slug));
  const timer = setTimeout(() => {
    debounceTimers.delete(slug);
    void syncAgentToServer(slug);
  }, DEBOUNCE_MS);
  debounceTimers.set(slug, timer.unref());
}

function snapshotAgentFiles(agentsDir: string): Snapshot {
  const snapshot: Snapshot = new Map();
  let slugs: string[] = [];
  try {
    slugs = readdirSync(agentsDir, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? entry.name : []));
  } catch {
    return snapshot;
  }
  for (const slug of slugs) {
    for (const name of PERSONA_FILES) {
      const stat = statSync(join(agentsDir, slug, name), { throwIfNoEntry: false });
      // An absent file gets 0, so that creating or deleting it later shows as a changed time.
      snapshot.set(`${slug}/${name}`, stat?.mtimeMs ?? 0);
    }
  }
  return snapshot;
}

export async function maybeSyncAgentFiles(): Promise<void> {
  // A pass may outlast the interval; overlapping passes would replace each other's snapshot.
  if (syncInFlight) return;
  syncInFlight = true;
  try {
    const snapshot = snapshotAgentFiles(await getAgentsDir());
    const last = lastFileSnapshot;
    // Stored before the syncs, so that a file changed while they run stands out in the next pass.
    lastFileSnapshot = snapshot;
    if (!last) return;
    // When both files of `x` change, `x` appears twice here, and the set below makes that one
    // sync. An agent whose folder has vanished is not in the new snapshot and triggers nothing.
    const changed = [...snapshot].filter(([key, time]) => last.get(key) !== time).map(([key]) => key.split('/')[0]!);
    for (const slug of new Set(changed)) if (!isWritingLocally(slug)) await syncAgentToServer(slug);
  } catch (error) {
    reportHandled(error);
    console.error('[agents] Auto-sync failed:', error);
  } finally {
    syncInFlight = false;
  }
}
