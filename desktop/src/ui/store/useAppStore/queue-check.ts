import { reportHandled } from '../../../shared/report-handled';
import { type ChatQueueState, fetchChatQueue } from '../../services/chat-thread';
import { desktopBridge } from '../../services/desktop-bridge';
import { isEchoed } from './queued-prompts';
import { type StoreAccess, updateSession } from './store-access';
import type { SessionState } from './types';

const checksInFlight = new Set<string>();

/** Word that the service had taken a prompt may have been lost with the connection. */
function confirmWaiting(record: SessionState, waiting: ChatQueueState['pending_messages'] = []): SessionState {
  const ids = new Set(waiting.map(({ id }) => id));
  const isNews = record.queuedPrompts.some(({ id, confirmed }) => !confirmed && ids.has(id));
  if (!isNews) return record;
  const queuedPrompts = record.queuedPrompts.map((prompt) =>
    ids.has(prompt.id) ? { ...prompt, confirmed: true } : prompt,
  );
  return { ...record, queuedPrompts };
}

/**
 * A run has ended while prompts were thought to wait. Where the service's queue turns out to be empty they have been
 * taken; prompts queued since the question was asked stay, and so does what the transcript shows.
 */
export async function reconcileQueuedPrompts(
  sessionId: string,
  store: Pick<StoreAccess, 'get' | 'set'>,
): Promise<void> {
  const asked = new Set(store.get().sessions[sessionId]?.queuedPrompts.map(({ id }) => id));
  if (asked.size === 0 || checksInFlight.has(sessionId)) return;
  checksInFlight.add(sessionId);
  try {
    const queue = await fetchChatQueue(sessionId);
    if (queue.has_pending_messages || queue.queue_size > 0) {
      updateSession(store, sessionId, (record) => confirmWaiting(record, queue.pending_messages));
      return;
    }
    const hasUnseen = store
      .get()
      .sessions[sessionId]?.queuedPrompts.some(
        ({ id }) => asked.has(id) && !isEchoed(store.get().sessions[sessionId]?.messages ?? [], id),
      );
    updateSession(store, sessionId, (record) => {
      const left = record.queuedPrompts.filter(({ id }) => !asked.has(id));
      const isTaken = record.status === 'idle' && left.length < record.queuedPrompts.length;
      return isTaken ? { ...record, queuedPrompts: left } : record;
    });
    // Taken, or taken back on another device: the transcript tells.
    if (hasUnseen) desktopBridge()?.sendClientEvent?.({ type: 'session.history', payload: { sessionId } });
  } catch (error) {
    reportHandled(error);
  } finally {
    checksInFlight.delete(sessionId);
  }
}
