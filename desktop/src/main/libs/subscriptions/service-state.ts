/** Whether the service still works on a thread, and what follows here when it doesn't. */
import { reportHandled } from '../../../shared/report-handled';
import type { SessionStatusReason } from '../../../shared/types';
import {
  type ConversationSummary,
  fetchConversationSummary,
  fetchQueueStatus,
  type QueueStatus,
} from '../backend-client';
import { hydratePendingInterrupt } from '../pending-interrupts';
import { whileCurrent } from '../session-runtime';
import type { SessionStore } from '../session-store';
import { normalizeAgentSlug } from '../session-store';
import { clearSessionActivity } from './registry';
import type { ExecutingSessionCallbacks } from './types';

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
  if (summary?.is_executing) isWorking = true;
  // Prompts that wait behind a question wait for the user.
  else if (isWaitingForUser(summary)) isWorking = false;
  return { summary, isWorking, waiting, asOf };
}

const isWaitingForUser = (summary: ConversationSummary | null): boolean =>
  summary?.pending_interrupt ? !summary.pending_interrupt.silent : false;

async function readQueue(sessionId: string): Promise<QueueStatus | null> {
  try {
    return await fetchQueueStatus(sessionId, { background: true });
  } catch (error) {
    reportHandled(error, 'desktop/src/main/libs/subscriptions/service-state:1');
    console.warn(`[startup-sync] Failed to fetch queue for ${sessionId}:`, error);
    return null;
  }
}

export type SettleCallbacks = Pick<
  ExecutingSessionCallbacks,
  'onStatusChange' | 'onUserMessagePendingCleared' | 'onPermissionRequest'
>;

/** Sets a session idle whose execution the service reports as over, and raises what the thread now waits for. */
export function settleSession(
  store: SessionStore,
  summary: ConversationSummary,
  hasQueue: boolean,
  callbacks: SettleCallbacks,
  reason: SessionStatusReason = 'execution_complete',
): void {
  const { thread_id: id, pending_interrupt: interrupt } = summary;
  const session = store.getSession(id);
  if (!session) return;
  store.updateSession(
    id,
    {
      status: 'idle',
      title: summary.title || session.title,
      workspaceId: summary.spawn_workspace_id,
      agentSlug: normalizeAgentSlug(summary.agent_slug) ?? session.agentSlug,
      ...(summary.a2a_count === undefined ? {} : { a2aCount: summary.a2a_count }),
    },
    { touchUpdatedAt: false },
  );
  callbacks.onStatusChange(id, 'idle', isWaitingForUser(summary) ? 'execution_suspended' : reason);
  if (!hasQueue) callbacks.onUserMessagePendingCleared?.(id);
  clearSessionActivity(id);
  const asked = hydratePendingInterrupt(store, id, interrupt);
  if (!asked) return;
  callbacks.onPermissionRequest(
    id,
    asked.id,
    asked.tool_name || 'Unknown',
    asked,
    asked.kind || 'interrupt',
    asked.tool_call_id,
  );
}
