/*
 * Answers the page's requests for the session list and for a session's history. Both send what
 * they have first and only then look into sessions that are marked as running but followed by no
 * subscription. The user can change during any wait, so the store is checked again before more is
 * done with it.
 */
import { DESKTOP_HISTORY_PAGE_SIZE } from '../../shared/constants';
import { reportHandled } from '../../shared/report-handled';
import { fetchConversationPage } from '../libs/backend-client';
import { inBackground } from '../libs/background';
import { sendFirstHistoryPage } from '../libs/session-history';
import { broadcast, broadcastSessionList, report } from '../libs/session-hub';
import { sendHistoryPage } from '../libs/session-hub/history-page';
import {
  isBeingFilled,
  isCurrentStore,
  isSending,
  isSyncDone,
  UserChangedError,
  whileCurrent,
} from '../libs/session-runtime';
import type { SessionStore } from '../libs/session-store';
import { hurryStartupSync, sessionListError } from '../libs/startup-sync';
import { doubtSession, hasActiveSubscription, recheckSession } from '../libs/subscriptions';
import { syncThreadFromServer } from '../libs/thread-sync';
import { type ClientEventHandler, messageOf } from './handler';

/**
 * The list is shown at once as it was stored. Sessions that it calls running, and that nobody here follows, are then
 * looked up, and those of which nothing can be learnt are shown as idle until the service has told.
 */
export const sessionList: ClientEventHandler<'session.list'> = async (store) => {
  const sessions = store.listSessions();
  const isPart = isBeingFilled();
  const error = sessionListError();
  broadcast({ type: 'session.list', payload: { sessions, isFirst: !isSyncDone(), isPart, error } });
  // Somebody is looking at a list that is unfinished or failed, so the sync should not take its
  // time.
  if (!isSyncDone() || error) hurryStartupSync();
  // A list still being filled is not looked up.
  if (isPart) return;
  const isKnownToRun = (id: string) => isSending(store, id) || hasActiveSubscription(id);
  const doubtful = sessions.filter(({ id, status }) => status === 'running' && !isKnownToRun(id));
  if (doubtful.length === 0) return;
  // `lookUp` deals with a failed sync itself, so one such session does not cut short the wait for
  // the others.
  await Promise.all(doubtful.map(({ id }) => lookUp(store, id)));
  if (isCurrentStore(store)) broadcastSessionList(sessionListError());
};

async function lookUp(store: SessionStore, id: string): Promise<void> {
  // Taken before the request, so that the sync and the idle report below both speak for the time
  // when the look-up began, not when it ended.
  const asOf = store.nextMoment();
  try {
    await syncThreadFromServer(store, id, { background: true, asOf });
  } catch (error) {
    reportHandled(error);
    // A subscription that came up during the failed request follows the turn, so calling it over
    // would be wrong.
    if (hasActiveSubscription(id)) return;
    report(store, id, { type: 'summary', turn: 'over', asOf });
    doubtSession(id);
  }
}

export const sessionHistory: ClientEventHandler<'session.history'> = async (store, { sessionId, beforeSeq, limit }) => {
  try {
    // Compared with undefined and null because 0 is a position too and must not fetch the first
    // page.
    if (beforeSeq === undefined || beforeSeq === null) await sendFirstHistoryPage(store, sessionId, { limit });
    else await sendOlderPage(store, sessionId, beforeSeq, limit);
  } catch (error) {
    reportHandled(error);
    // The page now belongs to another user, who gets no error about this session.
    if (error instanceof UserChangedError) return;
    const message = messageOf(error, 'Failed to load conversation history');
    broadcast({ type: 'session.history_error', payload: { sessionId, message, beforeSeq } });
  }
  // Its start was missed, for instance while the connection was down: from here on the turn is followed.
  if (isCurrentStore(store) && store.getSession(sessionId)?.status === 'running' && !hasActiveSubscription(sessionId)) {
    inBackground(recheckSession(sessionId), `[ipc-handlers] Failed to look up ${sessionId}:`);
  }
};

async function sendOlderPage(
  store: SessionStore,
  sessionId: string,
  beforeSeq: number,
  limit = DESKTOP_HISTORY_PAGE_SIZE,
): Promise<void> {
  // A session the store does not know costs no request and is reported as deleted.
  const page = store.hasSession(sessionId)
    ? await whileCurrent(store, fetchConversationPage(sessionId, beforeSeq, limit))
    : null;
  // Asked a second time because the session can be deleted while its page is fetched.
  if (page && store.hasSession(sessionId)) sendHistoryPage(store, sessionId, page, beforeSeq);
  else broadcast({ type: 'session.deleted', payload: { sessionId } });
}
