import { besides } from '../../shared/async';
import { DESKTOP_INITIAL_PAGE_SIZE } from '../../shared/constants';
import { reportHandled } from '../../shared/report-handled';
import { fetchConversationPage, fetchPermissionMode, fetchQueueStatus } from './backend-client';
import { broadcast, broadcastHydratedPendingInterrupt, broadcastUserMessagePending } from './session-hub';
import { sendHistoryPage, sendLocalHistory } from './session-hub/history-page';
import { currentSessionStore, isCurrentStore, isFirstPromptUnderWay, whileCurrent } from './session-runtime';
import type { SessionStore } from './session-store';
import { syncThreadFromServer } from './thread-sync';

/** Sends the first page of a session that the page should load again. */
export async function broadcastSessionHistory(sessionId: string): Promise<void> {
  const store = currentSessionStore();
  if (store) await sendFirstHistoryPage(store, sessionId, { background: true });
}

/** Brings a session up to date and sends its newest page, or tells the page that the session is gone. */
export async function sendFirstHistoryPage(
  store: SessionStore,
  sessionId: string,
  { limit = DESKTOP_INITIAL_PAGE_SIZE, background = false } = {},
): Promise<void> {
  if (isFirstPromptUnderWay(store, sessionId)) {
    sendLocalHistory(store, sessionId, []);
    return;
  }
  // What the page does not hold yet, or would have held, is told after it.
  let tellNews: (() => void) | undefined;
  const announce = (tell: () => void) => {
    tellNews = tell;
  };
  const newestPage = besides(fetchConversationPage(sessionId, undefined, limit));
  void checkPermissionMode(store, sessionId);
  const summary = await syncThreadFromServer(store, sessionId, { background, announce });
  if (!summary) {
    sendRefusedPrompt(store, sessionId);
    return;
  }
  const page = await whileCurrent(store, newestPage).catch((error) => {
    if (isCurrentStore(store)) tellNews?.();
    throw error;
  });
  if (!store.hasSession(sessionId)) {
    broadcast({ type: 'session.deleted', payload: { sessionId } });
    return;
  }
  sendHistoryPage(store, sessionId, page);
  tellNews?.();
  broadcastHydratedPendingInterrupt(store, sessionId, summary.pending_interrupt);
  await sendWaitingPrompts(store, sessionId);
}

/** The service acts by the thread's mode, which may have been set on another device; the page must not show another. */
export async function checkPermissionMode(store: SessionStore, sessionId: string): Promise<void> {
  if (isFirstPromptUnderWay(store, sessionId)) return;
  const known = store.getSession(sessionId)?.permissionMode;
  try {
    const permissionMode = await whileCurrent(store, fetchPermissionMode(sessionId));
    // Changed here in the meantime.
    if (store.getSession(sessionId)?.permissionMode !== known || permissionMode === known) return;
    store.updateSession(sessionId, { permissionMode }, { touchUpdatedAt: false });
    broadcast({ type: 'permission.mode', payload: { sessionId, permissionMode } });
  } catch (error) {
    reportHandled(error);
  }
}

/** They are in no transcript yet: without this they would be out of sight after a restart and on other devices. */
async function sendWaitingPrompts(store: SessionStore, sessionId: string): Promise<void> {
  try {
    const { pending_messages: waiting } = await whileCurrent(store, fetchQueueStatus(sessionId));
    for (const { id, content } of waiting) broadcastUserMessagePending(sessionId, content, id);
  } catch (error) {
    reportHandled(error);
  }
}

/** A session whose first prompt the service never took is empty, and the prompt still to be sent; any other one is gone. */
function sendRefusedPrompt(store: SessionStore, sessionId: string): void {
  const session = store.getSession(sessionId);
  if (!session) {
    broadcast({ type: 'session.deleted', payload: { sessionId } });
    return;
  }
  sendLocalHistory(store, sessionId, []);
  const { lastPrompt: prompt } = session;
  if (prompt) broadcast({ type: 'prompt.returned', payload: { sessionId, prompt } });
}
