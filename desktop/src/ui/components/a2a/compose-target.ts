/** Opening and closing the card on which a new conversation begins, wherever it stands. */
import type { A2AConversation } from '../../../shared/a2a-records';
import { useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { sortConversationsByUpdated } from './conversation-display';
import { listParticipants } from './parties';

export function openComposeTo(address: string | null, displayName?: string): void {
  const { selectConversation, setComposeTarget } = useA2AStore.getState();
  selectConversation(null);
  setComposeTarget(address, displayName);
}

export const clearComposeTarget = (): void => useA2AStore.getState().setComposeTarget(null);

/** After a first message: its conversation is the selected one by then. */
export function openA2AComposeTab(): void {
  clearComposeTarget();
  useAppStore.getState().setActiveTab('a2a');
}

export function showConversation(id: string): void {
  useA2AStore.getState().selectConversation(id);
  useAppStore.getState().setActiveTab('a2a');
}

/** The user's newest conversation with an agent of their own. */
export function findOwnAgentConversation(conversations: A2AConversation[], slug: string): A2AConversation | undefined {
  const isOwn = (conversation: A2AConversation) =>
    conversation.self_linked ||
    (conversation.source === 'channel' &&
      listParticipants(conversation.participants).some(
        ({ role, channel }) => role === 'delegate' && channel === 'kavu',
      ));
  return sortConversationsByUpdated(conversations.filter((one) => one.agent_slug === slug && isOwn(one)))[0];
}
