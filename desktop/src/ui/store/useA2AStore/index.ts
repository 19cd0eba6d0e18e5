/**
 * The user's conversations with other agents and people: the list, the open one with its messages, what the user does
 * with them, and what the service announces of them.
 */
import { create } from 'zustand';
import { matchesDealUpdate } from '../../lib/matches-deal-update';
import { userScope } from '../user-scope';
import { createConversationActions } from './conversation-actions';
import { createConversationList } from './conversation-list';
import { onReturnToView } from './in-view';
import { createOpenConversation } from './open-conversation';
import { type A2AAccess, type A2AState, initialData, NO_ERROR, NO_SELECTION } from './types';

export const useA2AStore = create<A2AState>()((set, get) => {
  const user = userScope(() => {
    list.reset();
    open.reset();
    set(initialData);
  });
  const access: A2AAccess = { get, set, user };
  const list = createConversationList(access);
  const open = createOpenConversation(access, list);
  onReturnToView(() => void open.markRead());

  return {
    ...initialData,
    ...list.actions,
    ...open.actions,
    ...createConversationActions(access, list, open),

    setComposeTarget: (address, displayName) =>
      set({
        composeTarget: address || null,
        composeTargetDisplayName: (address && displayName?.trim()) || null,
        newChatOpen: false,
        ...NO_ERROR,
      }),
    openNewChat: () => set({ ...NO_SELECTION, ...NO_ERROR, newChatOpen: true }),
    closeNewChat: () => set({ newChatOpen: false, ...NO_ERROR }),
    clearError: () => set({ ...NO_ERROR, messagesError: null, messagesHistoryError: null }),

    handleServerEvent: ({ type, payload }) => {
      const { selectedConversationId, commerce, loadPendingCount, loadMessages, catchUp } = get();
      if (type === 'a2a.conversation_updated' || type === 'a2a.sync_required') {
        list.scheduleReload();
        void loadPendingCount();
      }
      if (!selectedConversationId) return;
      if (type === 'a2a.sync_required') void catchUp();
      else if (type === 'a2a.conversation_updated') {
        const { conversationId, messageId } = payload;
        if (conversationId === selectedConversationId) open.refreshMessagesForEvent(conversationId, messageId);
      } else if (type === 'commerce.deal_updated') {
        const shown = { dealId: commerce?.deal.id, conversationId: selectedConversationId };
        if (matchesDealUpdate(payload, shown)) void loadMessages(selectedConversationId);
      }
    },

    resetStore: user.reset,
  };
});

export type { A2AAttachment, A2AConversation, A2AMessage, A2AParticipant } from '../../../shared/a2a-records';
export type * from './types';
