import type { A2AConversation } from '../../store/useA2AStore';

const countOf = (value: unknown): number => Math.max(0, Number(value) || 0);

/** What waits for the user in one conversation. */
export const conversationBadgeCount = (conversation: A2AConversation): number =>
  conversation.visibility === 'hidden'
    ? 0
    : countOf(conversation.pending_review_count) + countOf(conversation.unread_count);
