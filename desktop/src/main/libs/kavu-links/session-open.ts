import type { DocumentTaskLink, SessionOpenPayload, StoredSession } from '../../../shared/types';
import { pushToMainWindow } from '../../main-window';
import { bringWindowForward } from '../bring-window-forward';
import { pendingSlot } from '../pending-slot';
import { isValidSessionThreadId } from '../session-deep-link';
import { getSessionStore } from '../session-hub';
import { syncThreadFromServer } from '../thread-sync';

const pendingSessionOpenPayload = pendingSlot<SessionOpenPayload>();

export const getPendingSessionOpen = pendingSessionOpenPayload.get;
export const clearPendingSessionOpen = pendingSessionOpenPayload.clear;

/** Tells the page what to open, now or when it starts, and brings the window forward. */
export function publishSessionOpen(
  threadId: string | null,
  requestId?: string,
  documentTask?: DocumentTaskLink,
  publicationId?: string,
): void {
  const payload = pendingSessionOpenPayload.publish({
    threadId,
    ...(requestId ? { requestId } : {}),
    ...(publicationId ? { publicationId } : {}),
    ...(documentTask ? { documentTask } : {}),
    receivedAt: new Date().toISOString(),
  });
  pushToMainWindow('session-open', payload);
  bringWindowForward();
}

/** The thread as the service knows it now, or null when it has none of that id. */
export async function resolveSessionLink(threadId: unknown): Promise<StoredSession | null> {
  if (!isValidSessionThreadId(threadId)) return null;
  const store = await getSessionStore();
  const summary = await syncThreadFromServer(store, threadId, { background: true });
  return summary ? store.getStoredSession(threadId) : null;
}
