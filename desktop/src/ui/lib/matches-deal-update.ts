import type { DealUpdate } from '../../shared/types';

interface DealTarget {
  dealId?: string | null;
  conversationId?: string | null;
  threadId?: string | null;
}

/** Whether an update is about a deal, its conversation or its thread. */
export const matchesDealUpdate = (update: DealUpdate, { dealId, conversationId, threadId }: DealTarget): boolean =>
  (Boolean(dealId) && dealId === update.dealId) ||
  (Boolean(conversationId) && update.conversationIds.includes(conversationId!)) ||
  (Boolean(threadId) && update.threadIds.includes(threadId!));
