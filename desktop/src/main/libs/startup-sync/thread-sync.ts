/** Brings one thread's local copy in line with the service, which is the authority on it. */
import { DESKTOP_INITIAL_PAGE_SIZE } from '../../../shared/constants';
import { reportHandled } from '../../../shared/report-handled';
import type { SessionMessage, SessionStatus } from '../../../shared/types';
import { isWindowReady } from '../../main-window';
import { getLocalAgentWorkspacePath } from '../agent-store';
import {
  type BackgroundOption,
  type ConversationSummary,
  type EventsSinceResponse,
  fetchConversationPage,
  fetchConversationSummary,
  fetchEventsSince,
  ThreadUnavailableError,
} from '../backend-client';
import { clearSessionInterrupts, hydratePendingInterrupt } from '../pending-interrupts';
import { broadcastStreamMessage, broadcastUserPrompt } from '../session-hub/events';
import { sendHistoryPage, toMessages } from '../session-hub/history-page';
import { forgetDelivered, isFirstPromptUnderWay, isSending, whileCurrent } from '../session-runtime';
import { normalizeAgentSlug, type SessionStore } from '../session-store';
import { stopSubscription } from '../subscriptions/registry';
import { resolveWorkspacePathForDisplay } from '../workspace-paths';

export interface ThreadSyncOptions extends BackgroundOption {
  /** Fetched already. */
  knownSummary?: ConversationSummary;
  /** The session's status when that summary was asked for; one that has changed since is newer than the summary. */
  knownStatus?: SessionStatus;
  /** False when the page is sent the history right after. */
  announce?: boolean;
  /** Gives an agent's folder on this machine; a sync of many threads reads the agents only once. */
  agentFolder?: (agentSlug: string) => Promise<string | undefined>;
}

/**
 * Gives the thread as the service has it, with the messages caught up and the page told of them. Null when the
 * service has no such thread; the local copy is then gone too, unless it holds a prompt that the service never took.
 */
export async function syncThreadFromServer(
  store: SessionStore,
  threadId: string,
  options: ThreadSyncOptions = {},
): Promise<ConversationSummary | null> {
  if (isFirstPromptUnderWay(store, threadId)) return { thread_id: threadId, is_executing: true };
  const fetchSummary = async () =>
    options.knownSummary ?? (await whileCurrent(store, fetchConversationSummary(threadId, options)));

  const session = store.getSession(threadId);
  if (!session) {
    const summary = await fetchSummary();
    if (!summary) return null;
    await addSession(store, summary, options);
    hydratePendingInterrupt(store, threadId, summary.pending_interrupt);
    return summary;
  }

  const statusBefore = options.knownStatus ?? session.status;
  try {
    const summary = await fetchSummary();
    if (!summary) return dropSession(store, threadId);
    const marker = session.lastEventId;
    const news = await whileCurrent(store, fetchEventsSince(threadId, marker, options));
    const current: ConversationSummary = {
      ...summary,
      last_event_id: news.last_event_id,
      is_executing: news.is_executing ?? summary.is_executing,
    };
    await applySummary(store, current, { ...options, knownStatus: statusBefore });
    hydratePendingInterrupt(store, threadId, current.pending_interrupt);
    if (marker !== news.last_event_id || news.marker_found === false) {
      await catchUpMessages(store, threadId, marker, news, options);
    }
    return current;
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/startup-sync/thread-sync:1');
    if (error instanceof ThreadUnavailableError) return dropSession(store, threadId);
    throw error;
  }
}

function dropSession(store: SessionStore, threadId: string): null {
  const session = store.getSession(threadId);
  if (!session || session.claudeSessionId) removeSession(store, threadId);
  else if (session.status === 'running' && !isSending(threadId)) {
    store.updateSession(threadId, { status: 'idle' }, { touchUpdatedAt: false });
  }
  return null;
}

/** Removes a session and all that goes on for it. */
export function removeSession(store: SessionStore, sessionId: string): boolean {
  stopSubscription(sessionId);
  clearSessionInterrupts(sessionId);
  forgetDelivered(sessionId);
  return store.deleteSession(sessionId);
}

/** Takes over what the summary says of a session that is here; its messages and their marker stay. */
export async function applySummary(
  store: SessionStore,
  summary: ConversationSummary,
  options: ThreadSyncOptions = {},
): Promise<void> {
  const { thread_id: id } = summary;
  const statusBefore = options.knownStatus ?? store.getSession(id)?.status;
  const cwd = await whileCurrent(store, resolveCwd(summary, options.agentFolder));
  const session = store.getSession(id);
  if (!session) return;
  store.setDefaultThread(id, summary.is_default === true);
  const updatedAt = parseServerTimestamp(summary.updated_at);
  store.updateSession(
    id,
    {
      claudeSessionId: session.claudeSessionId || id,
      title: summary.title || session.title,
      status: session.status !== statusBefore || isSending(id) ? session.status : statusOf(summary),
      cwd: cwd || session.cwd,
      workspaceId: summary.spawn_workspace_id,
      agentSlug: normalizeAgentSlug(summary.agent_slug) ?? session.agentSlug,
      a2aCount: summary.a2a_count ?? store.getStoredSession(id)?.a2aCount ?? 0,
      ...(updatedAt === undefined ? {} : { updatedAt }),
    },
    { touchUpdatedAt: false },
  );
}

const statusOf = (summary: ConversationSummary): SessionStatus => (summary.is_executing ? 'running' : 'idle');

/** Stores a thread that is not here yet, with its newest messages. A failed request leaves nothing behind. */
export async function addSession(
  store: SessionStore,
  summary: ConversationSummary,
  options: ThreadSyncOptions = {},
): Promise<void> {
  const { thread_id: id } = summary;
  console.log(`[startup-sync] Adding new session: ${id}`);
  const page = await whileCurrent(store, fetchConversationPage(id, undefined, DESKTOP_INITIAL_PAGE_SIZE, options));
  const cwd = await whileCurrent(store, resolveCwd(summary, options.agentFolder));
  const messages = toMessages(page.events);
  store.transaction(() => {
    store.createSessionFromServer({
      id,
      title: summary.title,
      isDefaultThread: summary.is_default,
      status: statusOf(summary),
      lastEventId: summary.last_event_id,
      cwd,
      workspaceId: summary.spawn_workspace_id,
      agentSlug: summary.agent_slug,
      a2aCount: summary.a2a_count,
      createdAt: parseServerTimestamp(summary.created_at),
      updatedAt: parseServerTimestamp(summary.updated_at),
    });
    if (messages.length > 0) store.recordMessages(id, messages);
  });
  console.log(`[startup-sync] Added session ${id} with ${messages.length} messages`);
}

async function catchUpMessages(
  store: SessionStore,
  id: string,
  marker: string | undefined,
  news: EventsSinceResponse,
  options: ThreadSyncOptions,
): Promise<void> {
  const announces = options.announce !== false && isWindowReady();
  if (news.marker_found === false) {
    console.log(`[startup-sync] Marker not found for ${id}`);
    const page = await whileCurrent(store, fetchConversationPage(id, undefined, DESKTOP_INITIAL_PAGE_SIZE, options));
    const messages = toMessages(page.events);
    store.transaction(() => {
      store.replaceMessages(id, messages);
      store.updateSession(id, { lastEventId: news.last_event_id, lastSseEventId: undefined });
    });
    if (announces) sendHistoryPage(store, id, store.getSession(id)?.status ?? 'idle', page);
    console.log(`[startup-sync] Reloaded latest page for ${id}: ${messages.length} messages`);
    return;
  }
  const messages = toMessages(news.events);
  store.transaction(() => {
    // What a broken stream left of an assistant message is completed, not kept.
    for (const message of messages) store.recordMessage(id, message);
    // A subscription that has read on meanwhile knows better.
    if (news.last_event_id && store.getSession(id)?.lastEventId === marker) {
      store.updateSession(id, { lastEventId: news.last_event_id });
    }
  });
  if (announces) for (const message of messages) announce(id, message);
  console.log(`[startup-sync] Updated session ${id} with ${messages.length} messages`);
}

function announce(sessionId: string, message: SessionMessage): void {
  if (!broadcastStreamMessage(sessionId, message) || message.type !== 'user_prompt') return;
  broadcastUserPrompt(sessionId, message.prompt, message.queue_item_id);
}

async function resolveCwd(
  summary: ConversationSummary,
  agentFolder: ThreadSyncOptions['agentFolder'] = getLocalAgentWorkspacePath,
): Promise<string | undefined> {
  if (summary.spawn_workspace_path) {
    return resolveWorkspacePathForDisplay(summary.spawn_workspace_id ?? '', summary.spawn_workspace_path);
  }
  if (!summary.agent_slug) return undefined;
  try {
    return await agentFolder(summary.agent_slug);
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/startup-sync/thread-sync:2');
    return undefined;
  }
}

export function parseServerTimestamp(text: string | undefined): number | undefined {
  const time = text ? Date.parse(text) : Number.NaN;
  return Number.isFinite(time) ? time : undefined;
}
