/** Compares the service's list of conversations with the local sessions. */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentRecord, StoredSession } from '../../../shared/types';
import { getAll } from '../agent-store';
import {
  type ConversationSummary,
  fetchConversationList,
  fetchConversationSummary,
  LIST_LIMIT,
  ThreadUnavailableError,
} from '../backend-client';
import type { PendingInterrupt } from '../pending-interrupts';
import { isFirstPromptUnderWay, UserChangedError, whileCurrent } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { getMachineId } from '../system-info';
import {
  applyConversationSummaryToExistingSession,
  removeSession,
  syncNewSession,
  syncThreadFromServer,
  type ThreadSyncOptions,
} from '../thread-sync';

export interface StartupSyncResult {
  added: string[];
  updated: string[];
  deleted: string[];
  executing: string[];
  unchanged: string[];
  /** The id "_list" means that the conversation list itself failed. */
  errors: { sessionId: string; error: string }[];
  /** What the service's threads ask the user. */
  pendingInterrupts: PendingInterrupt[];
}

/** Gives what changed; failures are part of the result. Fails only when the user changes. */
export async function performStartupSync(store: SessionStore): Promise<StartupSyncResult> {
  const result: StartupSyncResult = {
    added: [],
    updated: [],
    deleted: [],
    executing: [],
    unchanged: [],
    errors: [],
    pendingInterrupts: [],
  };
  // First: what changes while the service answers is newer than its answer.
  const asOf = store.nextMoment();
  const local = new Map(store.listSessions().map((session) => [session.id, session]));
  try {
    const conversations = await whileCurrent(store, fetchConversationList({ background: true }));
    console.log(`[startup-sync] Server has ${conversations.length} conversations`);
    console.log(`[startup-sync] Local has ${local.size} sessions`);
    const options = { background: true, agentFolder: agentFolders(), asOf };
    await eachOf(conversations, (summary) => syncListed(store, summary, options, result));
    await pruneMissing(store, local, conversations, result);
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) throw error;
    console.error('[startup-sync] Failed to fetch server list:', errorText(error));
    result.errors.push({ sessionId: '_list', error: errorText(error) });
    return result;
  }
  const counts = Object.entries(result).map(([name, entries]) => `${name}=${entries.length}`);
  console.log(`[startup-sync] Complete: ${counts.join(', ')}`);
  return result;
}

const AT_ONCE = 8;

/** A first sign-in brings in every thread: one request after the other would take minutes. */
async function eachOf<Item>(items: Iterable<Item>, work: (item: Item) => Promise<void>): Promise<void> {
  const left = items[Symbol.iterator]();
  const worker = async () => {
    for (let next = left.next(); !next.done; next = left.next()) await work(next.value);
  };
  await Promise.all(Array.from({ length: AT_ONCE }, worker));
}

async function syncListed(
  store: SessionStore,
  summary: ConversationSummary,
  options: ThreadSyncOptions & { asOf: number },
  result: StartupSyncResult,
): Promise<void> {
  const { thread_id: id } = summary;
  try {
    if (!store.hasSession(id)) {
      await syncNewSession(store, summary, options);
      result.added.push(id);
      if (summary.is_executing) result.executing.push(id);
    } else if (summary.is_executing) {
      // Its messages come on the stream, which goes on behind the stored marker.
      await applyConversationSummaryToExistingSession(store, summary, options.asOf, options.agentFolder);
      result.executing.push(id);
    } else if (store.getSession(id)?.lastEventId !== summary.last_event_id) {
      await syncThreadFromServer(store, id, { ...options, knownSummary: summary });
      result.updated.push(id);
    } else {
      await applyConversationSummaryToExistingSession(
        store,
        { ...summary, a2a_count: summary.a2a_count ?? 0 },
        options.asOf,
        options.agentFolder,
      );
      result.unchanged.push(id);
    }
    const { pending_interrupt: interrupt } = summary;
    const interruptId = String(interrupt?.id ?? '').trim();
    if (interrupt && interruptId && !interrupt.silent) {
      result.pendingInterrupts.push({ sessionId: id, interrupt: { ...interrupt, id: interruptId } });
    }
  } catch (error) {
    reportHandled(error);
    if (error instanceof UserChangedError) throw error;
    // It was deleted after the list had been read.
    if (error instanceof ThreadUnavailableError) return;
    console.error(`[startup-sync] Error syncing ${id}:`, errorText(error));
    result.errors.push({ sessionId: id, error: errorText(error) });
  }
}

/** Older than a full list reaches, and there all the same. Each is looked up once a run: there may be thousands. */
const beyondList = new Set<string>();

/** The list has an upper bound, so a session that it lacks is removed only when the service has no such thread. */
async function pruneMissing(
  store: SessionStore,
  local: Map<string, StoredSession>,
  conversations: ConversationSummary[],
  result: StartupSyncResult,
): Promise<void> {
  const listed = new Set(conversations.map((summary) => summary.thread_id));
  const isFull = listed.size >= LIST_LIMIT;
  for (const id of listed) beyondList.delete(id);
  await eachOf(local.values(), async ({ id, claudeSessionId }) => {
    // Without a thread id the service never took its first prompt, and the prompt is here alone.
    if (listed.has(id) || beyondList.has(id) || !claudeSessionId || isFirstPromptUnderWay(store, id)) return;
    try {
      const summary = await whileCurrent(store, fetchConversationSummary(id, { background: true }));
      if (summary && isFull) beyondList.add(id);
      if (!summary && removeSession(store, id)) result.deleted.push(id);
    } catch (error) {
      reportHandled(error);
      if (error instanceof UserChangedError) throw error;
      result.errors.push({ sessionId: id, error: errorText(error) });
    }
  });
  console.log(`[startup-sync] Pruned ${result.deleted.length} stale local sessions`);
}

/** The agents are read once, when the first folder is asked for. */
function agentFolders(): (agentSlug: string) => Promise<string | undefined> {
  let agents: Promise<AgentRecord[]> | undefined;
  return async (agentSlug) => {
    agents ??= getAll();
    const project = (await agents).find((agent) => agent.slug === agentSlug.trim())?.project;
    const isHere = !project?.machine_id || project.machine_id === getMachineId();
    return isHere ? project?.workspace_path : undefined;
  };
}
