/** Brings one thread's local copy in line with the service, which is the authority on it. */
import { besides } from '../../shared/async';
import { DESKTOP_INITIAL_PAGE_SIZE } from '../../shared/constants';
import { reportHandled } from '../../shared/report-handled';
import type { SessionMessage } from '../../shared/types';
import { isWindowReady } from '../main-window';
import { getLocalAgentWorkspacePath } from './agent-store';
import {
  type BackgroundOption,
  type ConversationEventsPage,
  type ConversationSummary,
  type EventsSinceResponse,
  fetchConversationPage,
  fetchConversationSummary,
  fetchEventsSince,
  ThreadUnavailableError,
} from './backend-client';
import { stopSubscription } from './followed-sessions';
import { clearSessionInterrupts, hydratePendingInterrupt } from './pending-interrupts';
import { toLocalTime } from './service-clock';
import {
  broadcast,
  broadcastSessionStatus,
  broadcastStreamMessage,
  dismissQuestions,
  report,
  settleQuestion,
} from './session-hub';
import { convertEventsToMessages, sendHistoryPage } from './session-hub/history-page';
import { forgetDelivered, isFirstPromptUnderWay, whileCurrent } from './session-runtime';
import { normalizeAgentSlug, type SessionStore, type Turn } from './session-store';
import { resolveWorkspacePathForDisplay } from './workspace-paths';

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
    await syncNewSession(store, summary, { ...options, asOf });
    hydratePendingInterrupt(store, threadId, summary.pending_interrupt);
    return summary;
  }

  const hadThread = Boolean(session.claudeSessionId);
  /** The service had no such thread when it was asked; its first prompt may have arrived since. */
  const missing = () => {
    const hasThread = Boolean(store.getSession(threadId)?.claudeSessionId);
    if (hasThread && !hadThread) return syncThreadFromServer(store, threadId, { background: options.background });
    return dropSession(store, threadId);
  };
  try {
    const marker = session.lastEventId;
    const { knownSummary } = options;
    const isUpToDate = marker !== undefined && knownSummary?.last_event_id === marker;
    const since = marker && !isUpToDate ? besides(fetchEventsSince(threadId, marker, options)) : undefined;
    const summary = await fetchSummary();
    if (!summary) return missing();
    const news: News | undefined = isUpToDate
      ? undefined
      : await whileCurrent(store, since ?? fetchNewest(summary, options));
    // Deleted here in the meantime.
    if (!store.hasSession(threadId)) return null;
    const current: ConversationSummary = {
      ...summary,
      last_event_id: news ? news.last_event_id : marker,
      is_executing: news?.is_executing ?? summary.is_executing,
    };
    if (news && (marker !== news.last_event_id || news.marker_found === false)) {
      await syncExistingSession(store, current, marker, news, options);
    }
    await applyConversationSummaryToExistingSession(store, current, asOf, options.agentFolder);
    hydratePendingInterrupt(store, threadId, current.pending_interrupt);
    return current;
  } catch (error) {
    reportHandled(error);
    if (error instanceof ThreadUnavailableError) return missing();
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
  // The service never took its prompt, which is here alone.
  else report(store, threadId, { type: 'gone' });
  return null;
}

/** Removes a session and all that goes on for it, here and in the page. */
export function removeSession(store: SessionStore, sessionId: string): boolean {
  stopSubscription(sessionId);
  clearSessionInterrupts(sessionId);
  forgetDelivered(sessionId);
  const isRemoved = store.deleteSession(sessionId);
  if (isRemoved) broadcast({ type: 'session.deleted', payload: { sessionId } });
  return isRemoved;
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
  const { title, workspaceId, status } = session;
  store.setDefaultThread(id, summary.is_default === true);
  const updatedAt = parseServerTimestamp(summary.updated_at);
  store.updateSession(
    id,
    {
      claudeSessionId: session.claudeSessionId || id,
      title: summary.title || session.title,
      cwd: cwd || session.cwd,
      workspaceId: summary.spawn_workspace_id,
      agentSlug: normalizeAgentSlug(summary.agent_slug) ?? session.agentSlug,
      a2aCount: summary.a2a_count ?? store.getStoredSession(id)?.a2aCount ?? 0,
      ...(updatedAt === undefined ? {} : { updatedAt }),
    },
    { touchUpdatedAt: false },
  );
  const isTold = report(store, id, { type: 'summary', turn: turnOf(summary), asOf }) !== status;
  if (!isTold && (session.title !== title || session.workspaceId !== workspaceId)) broadcastSessionStatus(id);
  // Nobody waits for an answer in a thread that is at rest.
  if (session.work.turn === 'over') dismissQuestions(store, id, summary.pending_interrupt?.id, asOf);
}

export const turnOf = ({ is_executing: isExecuting, pending_interrupt: question }: ConversationSummary): Turn => {
  if (isExecuting) return 'running';
  return question && !question.silent ? 'suspended' : 'over';
};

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
  report(store, id, { type: 'summary', turn: turnOf(summary), asOf: options.asOf ?? 0 });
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
    const page = news.has_more
      ? news
      : await whileCurrent(store, fetchConversationPage(id, undefined, DESKTOP_INITIAL_PAGE_SIZE, options));
    // Nobody waits for the answer to a question that went with its transcript.
    if (marker) dismissQuestions(store, id, question?.id);
    for (const event of page.events) settleQuestion(store, id, event);
    const messages = convertEventsToMessages(page.events);
    store.transaction(() => {
      store.replaceMessages(id, messages);
      const markers = { lastEventId: news.last_event_id, lastSseEventId: undefined };
      store.updateSession(id, markers, { touchUpdatedAt: false });
    });
    announceNews(() => sendHistoryPage(store, id, page));
    console.log(`[startup-sync] Reloaded latest page for ${id}: ${messages.length} messages`);
    return;
  }
  for (const event of news.events) settleQuestion(store, id, event);
  const messages = convertEventsToMessages(news.events);
  store.transaction(() => {
    // What a broken stream left of an assistant message is completed, not kept.
    for (const message of messages) store.recordMessage(id, message);
    // A subscription that has read on meanwhile knows better.
    if (news.last_event_id && store.getSession(id)?.lastEventId === marker) {
      store.updateSession(id, { lastEventId: news.last_event_id }, { touchUpdatedAt: false });
    }
  });
  announceNews(() => {
    for (const message of messages) announce(store, id, message);
  });
  if (news.events.length === 0) console.log(`[startup-sync] No new events for ${id}`);
  else console.log(`[startup-sync] Updated session ${id} with ${messages.length} messages`);
}

function announce(store: SessionStore, sessionId: string, message: SessionMessage): void {
  const isQuestion = message.type === 'system' && message.subtype === 'interrupt';
  // The page has let go of a question that is answered.
  if (isQuestion && store.getSession(sessionId)?.resolvedPermissionIds.has(message.id)) return;
  broadcastStreamMessage(sessionId, message);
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
    reportHandled(error);
    return undefined;
  }
}

export function parseServerTimestamp(text: string | undefined): number | undefined {
  const time = text ? Date.parse(text) : Number.NaN;
  return Number.isFinite(time) ? toLocalTime(time) : undefined;
}
