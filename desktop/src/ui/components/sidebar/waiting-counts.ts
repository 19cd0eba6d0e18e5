/** What the rail counts: how much waits for the user behind a tab. */
import { useEffect } from 'react';
import { useA2AStore } from '../../store/useA2AStore';
import { type AppState, useAppStore } from '../../store/useAppStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { waitingPrompts } from '../PromptInput/waiting-prompts';
import { conversationBadgeCount } from './conversation-badge-count';

/**
 * `void` makes the effect return undefined, since React would take a returned value for a cleanup
 * function. The selector sums to a plain number, so a changed conversation redraws the caller only
 * when the total differs: 2 reviews and 1 unread message add 3, a hidden conversation 0.
 */
export function useUnreadMessages(): number {
  useEffect(() => void useA2AStore.getState().loadPendingCount(), []);
  return useA2AStore(({ conversations }) =>
    conversations.reduce((sum, conversation) => sum + conversationBadgeCount(conversation), 0),
  );
}

export function useWaitingConnections(): number {
  useEffect(() => void useConnectionsStore.getState().loadPendingCount(), []);
  return useConnectionsStore((state) => state.pendingCount);
}

export const useWaitingInSessions = (): number => useAppStore(waitingInSessions);

/**
 * Runs on every change of the app store, streamed text included, but an unchanged number causes no
 * redraw.
 */
function waitingInSessions({ sessions }: AppState): number {
  let count = 0;
  for (const id in sessions) count += sessions[id]!.permissionRequests.length + waitingPrompts(sessions[id]).length;
  return count;
}
