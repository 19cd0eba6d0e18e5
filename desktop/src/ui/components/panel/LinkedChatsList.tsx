/*
 * Lists the conversations that are linked to a session. A change of the session id makes the store
 * load them, and the component draws whatever the store holds under that id, so the list fills by
 * a later render. Opening an entry selects the conversation and moves the application to the 'a2a'
 * tab.
 */
import { useEffect, useMemo } from 'react';
import { formatRelativeTime } from '../../lib/format';
import { type A2AConversation, useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { sortConversationsByUpdated } from '../a2a/conversation-display';
import { describeConversation } from '../a2a/conversation-list';
import { useCurrentUser } from '../a2a/useCurrentUser';
import { EmptyState } from '../shared/EmptyState';
import { List, ListItem } from '../shared/List';
import type { PanelSubject } from './panel-subject';

/**
 * One shared array. A fresh [] in the selector would be another value at each call, which the
 * store would take for a change, and the memo for the sorting would not hold.
 */
const NONE: A2AConversation[] = [];

/** The conversations with others that a session of an agent carries. */
export function LinkedChatsList({ sessionId }: Pick<PanelSubject, 'sessionId'>) {
  const linked = useA2AStore(({ linkedConversations }) => linkedConversations[sessionId ?? ''] ?? NONE);
  const currentUser = useCurrentUser();
  const sorted = useMemo(() => sortConversationsByUpdated(linked), [linked]);
  useEffect(() => {
    if (sessionId) void useA2AStore.getState().loadLinkedConversations(sessionId);
  }, [sessionId]);

  // Also shown while a first load is still under way.
  if (sorted.length === 0) {
    return <EmptyState title="No linked conversations" text="Linked conversations will appear here." />;
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-2">
      <List label="Linked Chats">
        {sorted.map((conversation) => (
          <ListItem
            key={conversation.id}
            title={describeConversation(conversation, currentUser).title}
            detail={conversation.last_message?.trim() || 'No message preview yet.'}
            end={formatRelativeTime(conversation.updated_at, { shortDate: true })}
            onOpen={() => void openConversation(conversation.id)}
          />
        ))}
      </List>
    </div>
  );
}

/**
 * The order counts: the conversation is selected only after the list has been loaded, and the tab
 * changes last. If loading fails, neither happens.
 */
async function openConversation(id: string): Promise<void> {
  const { ensureConversationsLoaded, selectConversation } = useA2AStore.getState();
  await ensureConversationsLoaded();
  selectConversation(id);
  useAppStore.getState().setActiveTab('a2a');
}
