import { reportHandled } from '../../../shared/report-handled';
import { fetchChatQueue } from '../../services/chat-thread';
import { type StoreAccess, updateSession } from './store-access';

const checksInFlight = new Set<string>();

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
    if (queue.has_pending_messages || queue.queue_size > 0) return;
    updateSession(store, sessionId, (record) => {
      const left = record.queuedPrompts.filter(({ id }) => !asked.has(id));
      const isTaken = record.status === 'idle' && left.length < record.queuedPrompts.length;
      return isTaken ? { ...record, queuedPrompts: left } : record;
    });
  } catch (error) {
    reportHandled(error, 'desktop/src/ui/store/useAppStore/queue-check:1');
  } finally {
    checksInFlight.delete(sessionId);
  }
}
