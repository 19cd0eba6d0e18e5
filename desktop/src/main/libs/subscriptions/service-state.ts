/** Whether the service still works on a thread. */
import { reportHandled } from '../../../shared/report-handled';
import {
  type ConversationSummary,
  fetchConversationSummary,
  fetchQueueStatus,
  type QueueStatus,
} from '../backend-client';
import { whileCurrent } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { turnOf } from '../thread-sync';

export interface ServiceState {
  /** Null when the service has no such thread. */
  summary: ConversationSummary | null;
  /** A turn runs, or waits to run; null when that could not be found out. */
  isWorking: boolean | null;
  /** The prompts that wait there to be taken into the conversation. */
  waiting: QueueStatus['pending_messages'];
  /** The store's moment at which the service was asked. */
  asOf: number;
}

export async function askService(store: SessionStore, sessionId: string): Promise<ServiceState> {
  const asOf = store.nextMoment();
  const [summary, queue] = await whileCurrent(
    store,
    Promise.all([fetchConversationSummary(sessionId, { background: true }), readQueue(sessionId)]),
  );
  const waiting = queue?.pending_messages ?? [];
  let isWorking = queue && waiting.length > 0;
  const turn = summary && turnOf(summary);
  if (turn === 'running') isWorking = true;
  // Prompts that wait behind a question wait for the user.
  else if (turn === 'suspended') isWorking = false;
  return { summary, isWorking, waiting, asOf };
}

async function readQueue(sessionId: string): Promise<QueueStatus | null> {
  try {
    return await fetchQueueStatus(sessionId, { background: true });
  } catch (error) {
    reportHandled(error);
    console.warn(`[startup-sync] Failed to fetch queue for ${sessionId}:`, error);
    return null;
  }
}
