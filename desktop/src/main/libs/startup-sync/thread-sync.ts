/** Brings one thread's local copy in line with the service, which is the authority on it. */
import { besides } from '../../../shared/async';
import { DESKTOP_INITIAL_PAGE_SIZE } from '../../../shared/constants';
import { reportHandled } from '../../../shared/report-handled';
import type { SessionMessage, SessionStatus } from '../../../shared/types';
import { isWindowReady } from '../../main-window';
import { getLocalAgentWorkspacePath } from '../agent-store';
import {
  type BackgroundOption,
  type ConversationEvent,
  type ConversationEventsPage,
  type ConversationSummary,
  type EventsSinceResponse,
  fetchConversationPage,
  fetchConversationSummary,
  fetchEventsSince,
  ThreadUnavailableError,
} from '../backend-client';
import { createSSEHandlers, dispatchSSEEvent } from '../execution-stream';
import { clearSessionInterrupts, hydratePendingInterrupt } from '../pending-interrupts';
import { broadcast } from '../session-hub/broadcast';
import {
  broadcastPermissionRequestDismissed,
  broadcastStreamMessage,
  broadcastUserPrompt,
} from '../session-hub/events';
import { convertEventsToMessages, sendHistoryPage } from '../session-hub/history-page';
import { forgetDelivered, isFirstPromptUnderWay, isSending, whileCurrent } from '../session-runtime';
import { normalizeAgentSlug, type SessionStore } from '../session-store';
import { stopSubscription } from '../subscriptions/registry';
import { resolveWorkspacePathForDisplay } from '../workspace-paths';

export interface ThreadSyncOptions extends BackgroundOption {
  /** A summary that was fetched already. */
  knownSummary?: ConversationSummary;
  /** The store's moment at which it was asked for. */
  asOf?: number;
  /** Decides when the page is told of the news, if at all; at once without it. */
  announce?: (tell: () => void) => void;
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
  const asOf = options.asOf ?? store.nextMoment();
  const fetchSummary = async () =>
    options.knownSummary ?? (await whileCurrent(store, fetchConversationSummary(threadId, options)));

  const session = store.getSession(threadId);
  if (!session) {
    const summary = await fetchSummary();
    if (!summary) return null;
    await syncNewSession(store, summary, options);
    hydratePendingInterrupt(store, threadId, summary.pending_interrupt);
    return summary;
  }

  try {
    const marker = session.lastEventId;
    const since = marker ? besides(fetchEventsSince(threadId, marker, options)) : undefined;
    const summary = await fetchSummary();
    if (!summary) return dropSession(store, threadId);
    const news: News = await whileCurrent(store, since ?? fetchNewest(summary, options));
    // Deleted here in the meantime.
    if (!store.hasSession(threadId)) return null;
    const current: ConversationSummary = {
      ...summary,
      last_event_id: news.last_event_id,
      is_executing: news.is_executing ?? summary.is_executing,
    };
    await applyConversationSummaryToExistingSession(store, current, asOf, options.agentFolder);
    hydratePendingInterrupt(store, threadId, current.pending_interrupt);
    if (marker !== news.last_event_id || news.marker_found === false) {
      await syncExistingSession(store, current, marker, news, options);
    }
    return current;
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/startup-sync/thread-sync:1');
    if (error instanceof ThreadUnavailableError) return dropSession(store, threadId);
    throw error;
  }
}

type News = EventsSinceResponse & ConversationEventsPage;

/** Without a marker the whole history would be news; what is shown of it is the newest page. */
async function fetchNewest(summary: ConversationSummary, options: BackgroundOption): Promise<News> {
  const page = await fetchConversationPage(summary.thread_id, undefined, DESKTOP_INITIAL_PAGE_SIZE, options);
  const { last_event_id, is_executing } = summary;
  return { ...page, last_event_id, is_executing, marker_found: !page.has_more };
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
export async function applyConversationSummaryToExistingSession(
  store: SessionStore,
  summary: ConversationSummary,
  asOf: number,
  agentFolder: ThreadSyncOptions['agentFolder'],
): Promise<void> {
  const { thread_id: id } = summary;
  const cwd = await whileCurrent(store, resolveCwd(summary, agentFolder));
  const session = store.getSession(id);
  if (!session) return;
  store.setDefaultThread(id, summary.is_default === true);
  const updatedAt = parseServerTimestamp(summary.updated_at);
  store.updateSession(
    id,
    {
      claudeSessionId: session.claudeSessionId || id,
      title: summary.title || session.title,
      // What the session's own stream or the user has done since is newer than the summary.
      ...(session.statusAsOf > asOf || isSending(id) ? {} : { status: statusOf(summary) }),
      cwd: cwd || session.cwd,
      workspaceId: summary.spawn_workspace_id,
      agentSlug: normalizeAgentSlug(summary.agent_slug) ?? session.agentSlug,
      a2aCount: summary.a2a_count ?? store.getStoredSession(id)?.a2aCount ?? 0,
      ...(updatedAt === undefined ? {} : { updatedAt }),
    },
    { touchUpdatedAt: false, asOf },
  );
}

const statusOf = (summary: ConversationSummary): SessionStatus => (summary.is_executing ? 'running' : 'idle');

/** Stores a thread that is not here yet, with its newest messages. A failed request leaves nothing behind. */
export async function syncNewSession(
  store: SessionStore,
  summary: ConversationSummary,
  options: ThreadSyncOptions = {},
): Promise<void> {
  const { thread_id: id } = summary;
  console.log(`[startup-sync] Adding new session: ${id}`);
  const page = await whileCurrent(store, fetchConversationPage(id, undefined, DESKTOP_INITIAL_PAGE_SIZE, options));
  const cwd = await whileCurrent(store, resolveCwd(summary, options.agentFolder));
  const messages = convertEventsToMessages(page.events);
  // Another sync was faster; what it knows may be newer.
  if (store.hasSession(id)) return;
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

async function syncExistingSession(
  store: SessionStore,
  { thread_id: id, pending_interrupt: question }: ConversationSummary,
  marker: string | undefined,
  news: News,
  options: ThreadSyncOptions,
): Promise<void> {
  console.log(`[startup-sync] Updating session: ${id} behind ${marker ?? 'nothing'}`);
  const announceNews = (tell: () => void) => {
    if (options.announce) options.announce(tell);
    else if (isWindowReady()) tell();
  };
  if (news.marker_found === false) {
    console.log(`[startup-sync] Marker not found for ${id}`);
    // Cleared on another device, for instance. What the page shows would mix with the page that is read after this.
    if (marker && !options.announce) {
      forgetDelivered(id);
      broadcast({ type: 'session.clear_messages', payload: { sessionId: id } });
    }
    const asked = marker ? [...(store.getSession(id)?.pendingPermissions.keys() ?? [])] : [];
    const page = news.has_more
      ? news
      : await whileCurrent(store, fetchConversationPage(id, undefined, DESKTOP_INITIAL_PAGE_SIZE, options));
    // Nobody waits for the answer to a question that went with its transcript.
    const gone = asked
      .filter((askedId) => askedId !== question?.id && !page.events.some(({ data }) => data.id === askedId))
      .map((askedId) => ({ type: 'interrupt_resolved', data: { interrupt_id: askedId } }));
    settleQuestions(store, id, [...page.events, ...gone]);
    const messages = convertEventsToMessages(page.events);
    store.transaction(() => {
      store.replaceMessages(id, messages);
      store.updateSession(id, { lastEventId: news.last_event_id, lastSseEventId: undefined });
    });
    announceNews(() => sendHistoryPage(store, id, store.getSession(id)?.status ?? 'idle', page));
    console.log(`[startup-sync] Reloaded latest page for ${id}: ${messages.length} messages`);
    return;
  }
  settleQuestions(store, id, news.events);
  const messages = convertEventsToMessages(news.events);
  store.transaction(() => {
    // What a broken stream left of an assistant message is completed, not kept.
    for (const message of messages) store.recordMessage(id, message);
    // A subscription that has read on meanwhile knows better.
    if (news.last_event_id && store.getSession(id)?.lastEventId === marker) {
      store.updateSession(id, { lastEventId: news.last_event_id });
    }
  });
  announceNews(() => {
    for (const message of messages) announce(store, id, message);
  });
  if (news.events.length === 0) console.log(`[startup-sync] No new events for ${id}`);
  else console.log(`[startup-sync] Updated session ${id} with ${messages.length} messages`);
}

const SETTLING_EVENTS = new Set(['tool_call_result', 'interrupt_response', 'interrupt_resolved']);

/** Takes back what the user was asked here and has answered on another device. */
function settleQuestions(store: SessionStore, id: string, events: ConversationEvent[]): void {
  const session = store.getSession(id);
  if (!session) return;
  const { pendingPermissions, resolvedPermissionIds } = session;
  const handlers = createSSEHandlers({
    pendingPermissions,
    resolvedPermissionIds,
    onMessage: () => undefined,
    onPermissionRequest: () => undefined,
    onPermissionDismissed: (toolUseId) => broadcastPermissionRequestDismissed(id, toolUseId),
  });
  for (const { type, data } of events) if (SETTLING_EVENTS.has(type)) dispatchSSEEvent(type, data, handlers);
}

function announce(store: SessionStore, sessionId: string, message: SessionMessage): void {
  const isQuestion = message.type === 'system' && message.subtype === 'interrupt';
  // The page has let go of a question that is answered.
  if (isQuestion && store.getSession(sessionId)?.resolvedPermissionIds.has(message.id)) return;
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
