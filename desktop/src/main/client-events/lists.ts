import { DESKTOP_HISTORY_PAGE_SIZE } from '../../shared/constants';
import { reportHandled } from '../../shared/report-handled';
import type { StoredSession } from '../../shared/types';
import { fetchConversationPage } from '../libs/backend-client';
import { inBackground } from '../libs/background';
import { broadcast } from '../libs/session-hub';
import { sendFirstHistoryPage } from '../libs/session-hub/history';
import { sendHistoryPage } from '../libs/session-hub/history-page';
import { isCurrentStore, isSending, isSyncDone, UserChangedError, whileCurrent } from '../libs/session-runtime';
import type { SessionStore } from '../libs/session-store';
import { syncThreadFromServer } from '../libs/startup-sync';
import { hasActiveSubscription, recheckSession } from '../libs/subscriptions';
import { type ClientEventHandler, messageOf } from './handler';

/**
 * The list is shown at once as it was stored. Sessions that it calls running, and that nobody here follows, are then
 * looked up, and those that are not running after all are shown as idle.
 */
export const sessionList: ClientEventHandler<'session.list'> = async (store) => {
  const sessions = store.listSessions();
  broadcast({ type: 'session.list', payload: { sessions, isFirst: !isSyncDone() } });
  const doubtful = sessions.filter(({ id, status }) => status === 'running' && !isKnownToRun(id));
  if (doubtful.length === 0) return;
  const confirmed = new Set<string>();
  await Promise.all(
    doubtful.map(async ({ id }) => {
      if (await isExecuting(store, id)) confirmed.add(id);
    }),
  );
  if (!isCurrentStore(store)) return;
  const shown = store.listSessions().map((session): StoredSession => {
    const runs = session.status !== 'running' || confirmed.has(session.id) || isKnownToRun(session.id);
    return runs ? session : { ...session, status: 'idle' };
  });
  broadcast({ type: 'session.list', payload: { sessions: shown } });
};

const isKnownToRun = (id: string): boolean => isSending(id) || hasActiveSubscription(id);

async function isExecuting(store: SessionStore, id: string): Promise<boolean> {
  try {
    return (await syncThreadFromServer(store, id, { background: true }))?.is_executing === true;
  } catch (error) {
    reportHandled(error, 'desktop/src/main/client-events/lists:1');
    return false;
  }
}

export const sessionHistory: ClientEventHandler<'session.history'> = async (store, { sessionId, beforeSeq, limit }) => {
  try {
    if (beforeSeq === undefined || beforeSeq === null) await sendFirstHistoryPage(store, sessionId, { limit });
    else await sendOlderPage(store, sessionId, beforeSeq, limit);
  } catch (error) {
    reportHandled(error, 'desktop/src/main/client-events/lists:2');
    if (error instanceof UserChangedError) return;
    const message = messageOf(error, 'Failed to load conversation history');
    broadcast({ type: 'session.history_error', payload: { sessionId, message, beforeSeq } });
  }
  // Its start was missed, for instance while the connection was down: from here on the turn is followed.
  if (isCurrentStore(store) && store.getSession(sessionId)?.status === 'running' && !isKnownToRun(sessionId)) {
    inBackground(recheckSession(sessionId), `[ipc-handlers] Failed to look up ${sessionId}:`);
  }
};

async function sendOlderPage(
  store: SessionStore,
  sessionId: string,
  beforeSeq: number,
  limit = DESKTOP_HISTORY_PAGE_SIZE,
): Promise<void> {
  const page = store.hasSession(sessionId)
    ? await whileCurrent(store, fetchConversationPage(sessionId, beforeSeq, limit))
    : null;
  const status = store.getSession(sessionId)?.status;
  if (page && status) sendHistoryPage(store, sessionId, status, page, beforeSeq);
  else broadcast({ type: 'session.deleted', payload: { sessionId } });
}
