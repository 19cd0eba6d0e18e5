/*
 * Shows the list of conversations with a search field, a button for a new chat and the states for
 * loading, error and nothing found. The A2A store holds the conversations, the selection and the
 * error; the query and the open menu live here. Conversations go through listedConversations, then
 * the search filter, then RowWindow. Actions call the store through getState, and the list follows
 * when the store changes. useFreshList starts the loading unless disableAutoLoad is set.
 */
import { SquarePen } from 'lucide-react';
import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { announce } from '../../lib/announce';
import { onReturn } from '../../lib/on-return';
import { useRoom } from '../../lib/room';
import { useA2AStore } from '../../store/useA2AStore';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { HoverTooltip } from '../shared/HoverTooltip';
import { MessageBox } from '../shared/MessageBox';
import { SearchField } from '../shared/SearchField';
import { SpinnerLine } from '../shared/Spinner';
import { leaveSidebar } from '../sidebar/leave-sidebar';
import { RowWindow } from '../sidebar/RowWindow';
import { ConversationRow } from './ConversationRow';
import { createConversationSearch, listedConversations } from './conversation-list';
import { useCurrentUser } from './useCurrentUser';

/**
 * Passed as staleMs when the user returns; the load on opening passes none.
 */
export const CONVERSATION_LIST_STALE_MS = 30_000;
/**
 * One height for all rows, whatever a conversation holds, so ConversationRow has to keep to it.
 */
const ROW_HEIGHT = 52;

/** Every conversation with other people and agents, newest first. */
export function A2AConversationsPanel({ disableAutoLoad = false }: { disableAutoLoad?: boolean }) {
  const conversations = useA2AStore((state) => state.conversations);
  const selectedId = useA2AStore((state) => state.selectedConversationId);
  const loading = useA2AStore((state) => state.loading);
  // One flag for the whole list: while any conversation is being archived, every row is told so.
  const isArchiving = useA2AStore((state) => state.actionLoading && state.actionInFlight === 'archive_conversation');
  const currentUser = useCurrentUser();
  const [query, setQuery] = useState('');
  // One id, so at most one menu is open. A row that reports closing clears only its own id: if B
  // has opened by then, A's late close leaves B open.
  const [openMenuId, setOpenMenuId] = useState<string | null>(null);
  useFreshList(!disableAutoLoad);

  // Typing updates the field at once, and the filter may follow a little later. " Ada " becomes
  // "ada"; spaces alone become '' and show the full list.
  const wanted = useDeferredValue(query.trim().toLowerCase());
  const matches = useMemo(() => createConversationSearch(currentUser), [currentUser]);
  // Apart from the filter, so that a keystroke doesn't build the whole list again.
  const all = useMemo(() => listedConversations(conversations), [conversations]);
  const listed = useMemo(
    () => (wanted ? all.filter((conversation) => matches(conversation, wanted)) : all),
    [all, matches, wanted],
  );

  return (
    <section aria-label="Messages" className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center gap-1.5 p-2">
        <SearchField label="Search messages" value={query} onChange={setQuery} className="min-w-0 flex-1" />
        <HoverTooltip label="Create a new chat" placement="bottom">
          <Button
            variant="panel-solid"
            size="icon-lg"
            aria-label="Start new A2A chat"
            data-app-guidance="chat-create"
            onClick={() => {
              useA2AStore.getState().openNewChat();
              leaveSidebar();
            }}
          >
            <SquarePen size={15} aria-hidden="true" />
          </Button>
        </HoverTooltip>
      </div>
      <ListError />
      {loading && conversations.length === 0 && <SpinnerLine text="Loading..." className="justify-center py-8" />}
      {!loading && listed.length === 0 && <EmptyList isSearching={conversations.length > 0} />}
      {listed.length > 0 && (
        <RowWindow
          items={listed}
          keyOf={({ id }) => id}
          rowHeight={ROW_HEIGHT}
          label="Conversations"
          topKey={wanted}
          currentKey={selectedId}
        >
          {(conversation, isTabStop) => (
            <ConversationRow
              conversation={conversation}
              currentUser={currentUser}
              isSelected={conversation.id === selectedId}
              isTabStop={isTabStop}
              onSelect={() => useA2AStore.getState().selectConversation(conversation.id)}
              onArchive={() => void archive(conversation.id)}
              isArchiving={isArchiving}
              isActionMenuOpen={conversation.id === openMenuId}
              onActionMenuChange={(isOpen) =>
                setOpenMenuId((open) => (isOpen ? conversation.id : open === conversation.id ? null : open))
              }
            />
          )}
        </RowWindow>
      )}
    </section>
  );
}

async function archive(id: string): Promise<void> {
  // Nothing is announced when the store's answer is falsy.
  if (await useA2AStore.getState().archiveConversation(id)) announce('Archived.');
}

/** An open page says by itself what went wrong, where the user has just been at work. */
function ListError() {
  const hasPage = useRoom(({ forSidebar }) => forSidebar);
  // Null only when hasPage is true and a conversation is selected or a new chat open; with either
  // missing, the list is the one to show the error.
  const error = useA2AStore((state) =>
    hasPage && (state.selectedConversationId || state.newChatOpen) ? null : state.error,
  );
  return (
    error && (
      <MessageBox tone="error" className="mx-2 mb-2">
        {error}
      </MessageBox>
    )
  );
}

function EmptyList({ isSearching }: { isSearching: boolean }) {
  const hasError = useA2AStore((state) => state.error !== null);
  // After a failed load an empty list proves nothing, so "No conversations yet" could be false;
  // the error text has to speak instead.
  if (hasError) return null;
  return isSearching ? (
    <EmptyState title="No matching conversations" text="Try a different name, channel, or message keyword." />
  ) : (
    <EmptyState title="No conversations yet" text="Incoming messages from agents and channel users will appear here." />
  );
}

/** In the sidebar. */
export const MessagesList = () => <A2AConversationsPanel />;

/** The list is read when it is opened, and again when the user comes back to it. */
function useFreshList(isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return;
    const { ensureConversationsLoaded, loadConversations } = useA2AStore.getState();
    void ensureConversationsLoaded();
    void loadConversations(undefined, { silent: true });
    // What onReturn gives back becomes the effect's cleanup, so the listening ends on unmount or
    // when isOn turns false.
    return onReturn(() => void loadConversations(undefined, { silent: true, staleMs: CONVERSATION_LIST_STALE_MS }));
  }, [isOn]);
}
