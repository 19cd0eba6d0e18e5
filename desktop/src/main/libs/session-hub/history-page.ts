/*
 * Turns conversation history into `session.history` broadcasts for the page. A page of events is
 * converted and noted first, while a local transcript goes out as it is, with an empty events
 * page, so that no older page is announced. Both end in `sendMessages`, where the absence of a
 * place decides between replacing the transcript and putting older messages in front.
 */
import type { SessionMessage } from '../../../shared/types';
import type { ConversationEvent, ConversationEventsPage } from '../backend-client';
import { convertEventToMessage } from '../event-transformer';
import type { SessionStore } from '../session-store';
import { broadcast } from './broadcast';
import { noteMessage } from './events';

/**
 * Events that convert to null drop out, so a page can bring fewer messages than events, even none,
 * and still say that more follow.
 */
export const convertEventsToMessages = (events: ConversationEvent[]): SessionMessage[] =>
  events.map(convertEventToMessage).filter((message) => message !== null);

/** Sends the newest page of a session's history, which also brings the panel tabs, or the one before a place. */
export function sendHistoryPage(
  store: SessionStore,
  sessionId: string,
  page: ConversationEventsPage,
  beforeSeq?: number,
): void {
  const messages = convertEventsToMessages(page.events);
  for (const message of messages) noteMessage(sessionId, message);
  sendMessages(store, sessionId, messages, page, beforeSeq);
}

/** The whole transcript of a session that the service does not have yet. */
export function sendLocalHistory(store: SessionStore, sessionId: string, messages: SessionMessage[]): void {
  sendMessages(store, sessionId, messages, { events: [] });
}

function sendMessages(
  store: SessionStore,
  sessionId: string,
  messages: SessionMessage[],
  { next_before_seq: nextBeforeSeq, has_more: hasMore }: ConversationEventsPage,
  beforeSeq?: number,
): void {
  // Only `undefined` means the first page: a place of 0 still counts as pagination and leaves the
  // tabs out.
  const isFirst = beforeSeq === undefined;
  broadcast({
    type: 'session.history',
    payload: {
      sessionId,
      beforeSeq,
      status: store.getSession(sessionId)?.status ?? 'idle',
      messages,
      panelTabs: isFirst ? store.getPanelTabs(sessionId) : undefined,
      nextBeforeSeq: nextBeforeSeq ?? null,
      hasMore: hasMore === true,
      source: isFirst ? 'hydrate' : 'pagination',
      mode: isFirst ? 'replace' : 'prepend',
    },
  });
}
