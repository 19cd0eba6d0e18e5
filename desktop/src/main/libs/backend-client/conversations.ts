/*
 * Reads conversations, their events, their queue and their permission mode from the service. Ids
 * are encoded into the path first, then the request goes through `backendJson`, which repeats a
 * read that failed in passing; the summary calls `repeatRead` itself because it treats some
 * failures as answers. Lists missing from an answer become empty arrays, so callers can iterate
 * without checking.
 */
import type { PermissionMode } from '../../../shared/types';
import { getAuthHeader } from '../auth';
import { VALID_PERMISSION_MODES } from '../valid-permission-mode';
import { repeatRead } from './repeated-reads';
import { type BackgroundOption, backendJson, backendRequest, pathSegment, readRecord, threadSegment } from './request';
import type {
  ConversationEventsPage,
  ConversationSummary,
  DefaultThreadInfo,
  EventsSinceResponse,
  QueueStatus,
} from './types';

/**
 * Gives a function because the status is known only once an answer has failed.
 */
const withStatus = (text: string) => (answer: Response) => `${text}: ${answer.status}`;

export async function fetchPermissionMode(threadId: string): Promise<PermissionMode> {
  const { permission_mode: mode } = await backendJson<{ permission_mode?: PermissionMode }>(
    `/api/chat/permission-mode/${threadSegment(threadId)}`,
    {
      authorization: { ...(await getAuthHeader()) },
      fallback: (answer) => `Failed to fetch permission mode (${answer.status})`,
    },
  );
  // Stands outside the repeated read: an unknown mode fails at once instead of being asked for
  // again.
  if (!mode || !VALID_PERMISSION_MODES.includes(mode)) throw new Error('Invalid permission mode response');
  return mode;
}

/** The conversation, or null when the user has none of that id. */
export async function fetchConversationSummary(
  threadId: string,
  options: BackgroundOption = {},
): Promise<ConversationSummary | null> {
  const path = `/api/conversations/${threadSegment(threadId)}/summary`;
  // `backendJson` would take the body of an accepted 404 for a conversation. Parsing happens
  // inside the repetition, so a broken body is asked for again. A 403 or 404 counts only as JSON;
  // a proxy's page with that status is a failure and is repeated.
  return repeatRead(async (timeoutMs) => {
    const answer = await backendRequest(path, {
      ...options,
      timeoutMs,
      accept: [403, 404],
      fallback: withStatus('Failed to fetch conversation summary'),
    });
    return answer.ok ? readRecord<ConversationSummary>(answer) : null;
  });
}

/** How many conversations the service lists, the newest of them. */
export const LIST_LIMIT = 1000;

export async function fetchConversationList(options: BackgroundOption = {}): Promise<ConversationSummary[]> {
  const { conversations } = await backendJson<{ conversations?: ConversationSummary[] }>(
    `/api/conversations?limit=${LIST_LIMIT}`,
    { ...options, fallback: withStatus('Failed to fetch conversations') },
  );
  return Array.isArray(conversations) ? conversations : [];
}

/** The agent's main thread; the service makes it when there is none. */
export async function fetchDefaultThread(agentSlug: string): Promise<DefaultThreadInfo> {
  // A blank slug would pass `pathSegment`, which refuses only empty and dot segments, and go out
  // as `%20`.
  if (!agentSlug.trim()) throw new Error('agentSlug is required to fetch default thread');
  return backendJson(`/api/agents/${pathSegment(agentSlug)}/default-thread`, {
    fallback: withStatus('Failed to fetch default thread'),
  });
}

export async function fetchEventsSince(
  threadId: string,
  lastEventId?: string,
  options: BackgroundOption = {},
): Promise<EventsSinceResponse> {
  // An empty id counts as none and is left out of the query.
  const query = lastEventId ? `?last_event_id=${encodeURIComponent(lastEventId)}` : '';
  return withEvents(
    await backendJson<EventsSinceResponse>(`/api/conversations/${threadSegment(threadId)}/events_since${query}`, {
      ...options,
      threadId,
    }),
  );
}

/** One page of a thread's events, the newest without `beforeSeq`. */
export async function fetchConversationPage(
  threadId: string,
  beforeSeq?: number | null,
  limit = 50,
  options: BackgroundOption = {},
): Promise<ConversationEventsPage> {
  const query = new URLSearchParams({ limit: String(limit) });
  // Compared with null and undefined rather than tested for truth, since 0 is a position too.
  if (beforeSeq !== undefined && beforeSeq !== null) query.set('before_seq', String(beforeSeq));
  return withEvents(
    await backendJson<ConversationEventsPage>(`/api/conversations/${threadSegment(threadId)}/events_page?${query}`, {
      ...options,
      threadId,
    }),
  );
}

/**
 * A proper answer is returned as the same object; otherwise a copy gets the empty list and keeps
 * its other members.
 */
const withEvents = <Answer extends { events: unknown[] }>(answer: Answer): Answer =>
  Array.isArray(answer.events) ? answer : { ...answer, events: [] };

/**
 * No `threadId` is passed on, so a 404 fails as a `RequestFailedError` and not as a
 * `ThreadUnavailableError`.
 */
export const fetchConversation = (threadId: string): Promise<Record<string, unknown>> =>
  backendJson(`/api/conversations/${threadSegment(threadId)}`, {
    fallback: withStatus('Failed to fetch conversation'),
  });

/** The prompts that wait for the thread's running turn to end. */
export async function fetchQueueStatus(threadId: string, options: BackgroundOption = {}): Promise<QueueStatus> {
  const status = await backendJson<QueueStatus>(`/api/chat/queue/${threadSegment(threadId)}`, {
    ...options,
    fallback: withStatus('Failed to fetch queue status'),
  });
  return Array.isArray(status.pending_messages) ? status : { ...status, pending_messages: [] };
}
