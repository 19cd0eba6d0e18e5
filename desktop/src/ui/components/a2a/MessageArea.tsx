/*
 * Shows the messages of the open conversation from the A2A store as a scrolling list, with older
 * pages loaded above and a button for news below. MessageArea picks between spinner, error, empty
 * state and rows, while useTranscriptScroll drives the scrolling. The scroll object that it
 * returns is shared with useNews, which reads and sets its pinned flag to decide whether the
 * reader has to be told of new messages. Rows cuts the list into groups and gives each message its
 * neighbours and the message that it quotes.
 */
import { ArrowDown } from 'lucide-react';
import { type KeyboardEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { A2AMessage } from '../../../shared/a2a-records';
import { isText } from '../../../shared/values';
import { announce } from '../../lib/announce';
import { useA2AStore } from '../../store/useA2AStore';
import type { TranscriptScroll } from '../conversation/ConversationPanel/transcript-scroll';
import { useTranscriptScroll } from '../conversation/ConversationPanel/useTranscriptScroll';
import { groupRows } from '../conversation/MessageList/group-rows';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { SpinnerLine } from '../shared/Spinner';
import { getReplyToMessageId } from './attachments';
import { type MessageActions, MessageRow } from './MessageRow';
import { getMessagePresentation } from './message-presentation';
import { needsReview } from './review-state';
import { truncateText } from './truncate-text';
import type { ConversationView } from './useConversationView';

interface MessageAreaProps {
  view: ConversationView;
  actions: MessageActions;
}

/** The messages of one conversation. It opens at the newest one; whoever reads older ones stays there. */
export function MessageArea({ view, actions }: MessageAreaProps) {
  const { id } = view.conversation;
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  // The selector builds a new object on each call. useShallow compares its fields, so the
  // component renders again only when one of these five has changed.
  const { messages, isLoading, isLoadingOlder, error, historyError } = useA2AStore(
    useShallow((state) => ({
      messages: state.messages,
      isLoading: state.messagesLoading,
      isLoadingOlder: state.messagesLoadingOlder,
      error: state.messagesError,
      historyError: state.messagesHistoryError,
    })),
  );
  // The list runs from oldest to newest, so its last entry is the newest one. On an empty list
  // this is undefined, and isOwnLast below becomes false.
  const newest = messages.at(-1);
  const { scroll, scrollHandlers, askForOlder } = useTranscriptScroll({
    messages,
    isOwnLast: newest?.status === 'sending',
    isRunning: false,
    isHistoryLoading: isLoadingOlder,
    hasHistoryError: historyError !== null,
    requestOlder: useCallback(requestOlderMessages, []),
    scroller,
    content,
  });
  const { hasNews, lookForEnd, goToEnd } = useNews(messages, scroll, view);

  return (
    <div className="@container relative flex min-h-0 flex-1 low:min-h-low-view flex-col">
      <section
        ref={scroller}
        aria-label="Message history"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard.
        tabIndex={0}
        {...scrollHandlers}
        onScroll={() => {
          // The transcript's own handler goes first, because lookForEnd reads scroll.pinned, which
          // tells whether the reader is at the end. This onScroll stands after the spread and
          // would otherwise replace that handler.
          scrollHandlers.onScroll();
          lookForEnd();
        }}
        className="min-h-0 flex-1 relative overflow-y-auto outline-offset-[-2px]"
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys lead from bubble to bubble. */}
        <div ref={content} onKeyDown={moveFocus} className="mx-auto min-h-full w-full max-w-[50rem] px-4 pt-4 pb-4">
          {isLoading ? (
            <SpinnerLine text="Loading messages..." className="animate-late justify-center pt-[18vh]" />
          ) : error ? (
            <EmptyState
              title="The messages could not be loaded"
              text={error}
              action={
                <Button variant="secondary" onClick={() => void useA2AStore.getState().loadMessages(id)}>
                  Retry
                </Button>
              }
            />
          ) : messages.length === 0 ? (
            <EmptyState title="No messages yet" />
          ) : (
            <>
              <OlderMessages onLoad={askForOlder} />
              <Rows messages={messages} view={view} actions={actions} />
            </>
          )}
        </div>
      </section>
      {hasNews && (
        <Button
          variant="secondary"
          size="sm"
          onClick={goToEnd}
          className="absolute bottom-2 left-1/2 -translate-x-1/2 animate-rise rounded-full bg-raised shadow-float hover:bg-raised"
        >
          <ArrowDown size={13} aria-hidden="true" />
          New messages
        </Button>
      )}
    </div>
  );
}

/** False where there is no older page, or one is on its way. */
function requestOlderMessages(): boolean {
  // Read from the store at the moment of the call, not from a render, so a request that began just
  // before is seen here. This also lets the callback above keep an empty dependency list.
  const { hasMoreMessages, messagesLoading, messagesLoadingOlder, loadOlderMessages } = useA2AStore.getState();
  if (!hasMoreMessages || messagesLoading || messagesLoadingOlder) return false;
  void loadOlderMessages();
  return true;
}

/** Above the first message: the way to those before it. */
function OlderMessages({ onLoad }: { onLoad: () => void }) {
  const isLoading = useA2AStore((state) => state.messagesLoadingOlder);
  const error = useA2AStore((state) => state.messagesHistoryError);
  const hasMore = useA2AStore((state) => state.hasMoreMessages);
  // Nothing is drawn only when all three are absent. An error keeps the row, with its retry
  // button, even where hasMore is false.
  if (!isLoading && !error && !hasMore) return null;
  return (
    <div className="flex h-9 justify-center">
      {isLoading ? (
        <SpinnerLine text="Loading older messages..." className="h-7" />
      ) : (
        <Button variant={error ? 'destructive-ghost' : 'ghost'} size="sm" onClick={onLoad}>
          {error ? `${error} Retry` : 'Load older messages'}
        </Button>
      )}
    </div>
  );
}

/**
 * Guessed height of a row, used only to reserve space for groups that have not been laid out yet.
 * A group from 0 to 20 reserves 20 * 56 = 1120px; "auto" lets the browser use the real height once
 * it has rendered the group.
 */
const USUAL_ROW_PX = 56;
const NO_TURNS: ReadonlySet<string> = new Set();

function Rows({ messages, view, actions }: MessageAreaProps & { messages: A2AMessage[] }) {
  // Quoted messages are looked up among the loaded ones only. A reply to a message on an older
  // page finds undefined until that page is loaded.
  const byId = useMemo(() => new Map(messages.map((message) => [message.id, message])), [messages]);
  const keys = useMemo(() => messageKeys(messages), [messages]);
  // One Set for the life of the component, handed to groupRows on each render. It sits in state
  // without a setter, so it is created once and changing its content causes no render.
  const [groupStarts] = useState(() => new Set<string>());
  // from is inclusive and to exclusive, both as positions in keys and in messages alike. The group
  // that ends at keys.length is the last one and is laid out in full, as it holds the newest
  // messages.
  return groupRows(keys, NO_TURNS, groupStarts).map(({ key, from, to }) => (
    <div
      key={key}
      // What is far from the reader costs no layout.
      style={
        to < keys.length
          ? { contentVisibility: 'auto', containIntrinsicHeight: `auto ${(to - from) * USUAL_ROW_PX}px` }
          : undefined
      }
    >
      {messages.slice(from, to).map((message, index) => (
        <MessageRow
          key={keys[from + index]}
          message={message}
          previous={messages[from + index - 1]}
          next={messages[from + index + 1]}
          quoted={byId.get(getReplyToMessageId(message) ?? '')}
          view={view}
          actions={actions}
          isTabStop={from + index === keys.length - 1}
        />
      ))}
    </div>
  ));
}

/** The user's own message stays the same one when the service gives it its id. */
function messageKeys(messages: A2AMessage[]): string[] {
  // A Set keeps the order of insertion, so the position of a key is the position of its message.
  // Rows depends on that when it slices messages with indices that were counted on keys.
  const keys = new Set<string>();
  for (const { id, metadata } of messages) {
    const own = metadata?.client_message_id;
    // Prefers the id that the client gave, and falls back to the message id when that is missing,
    // empty, not text or already used. Two messages "m1" and "m2" that both carry "c1" get the
    // keys "c1" and "m2".
    keys.add(isText(own) && own && !keys.has(own) ? own : id);
  }
  return [...keys];
}

/** Enough to know what has come; the rest is read in its bubble. */
const TOLD_LENGTH = 300;

/** Says what others write to someone who doesn't see it come. */
function tell(message: A2AMessage, { participants, agentName, currentUsername, presentation }: ConversationView): void {
  const context = { message, participants, agentName, currentUsername, conversation: presentation };
  const { isSelf, actionTargetName } = getMessagePresentation(context);
  // A request speaks for itself.
  if (!isSelf && !needsReview(message)) announce(`${actionTargetName}: ${truncateText(message.content, TOLD_LENGTH)}`);
}

/** Says that something new has come, also to someone who reads further up. */
function useNews(messages: A2AMessage[], scroll: TranscriptScroll, view: ConversationView) {
  const [hasNews, setNews] = useState(false);
  // The newest message at the last look. It starts with what is there on mount, so messages
  // already loaded are not announced.
  const known = useRef(messages.at(-1));
  useEffect(() => {
    const before = known.current;
    known.current = messages.at(-1);
    // Compares times rather than lengths, because an older page also makes the list longer but
    // must not count as news. After an empty list there is nothing to compare with, so the first
    // messages to arrive stay silent.
    const news = before ? messages.filter(({ created_at }) => created_at > before.created_at) : [];
    if (news.length === 0) return;
    // A reader at the end sees the message come and needs no button, but the announcement below is
    // made in both cases.
    if (!scroll.pinned) setNews(true);
    for (const message of news) tell(message, view);
  }, [messages, scroll, view]);
  return {
    hasNews,
    lookForEnd: () => {
      if (scroll.pinned) setNews(false);
    },
    goToEnd: () => {
      // Pinned is set before pinNow, so that the reader counts as being at the end from here on
      // and the next message doesn't bring the button back.
      scroll.pinned = true;
      scroll.pinNow();
      setNews(false);
    },
  };
}

/** Up and down lead from bubble to bubble. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Keys other than the two arrows give undefined, and the next check lets them pass untouched.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const bubble = event.target as HTMLElement;
  // Only a focused bubble itself moves the focus. Arrow keys pressed in a control inside a bubble
  // keep their usual meaning.
  if (!step || !bubble.matches('[data-bubble]')) return;
  const bubbles = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-bubble]')];
  const next = bubbles[bubbles.indexOf(bubble) + step];
  // Before the first bubble the index is -1 and after the last it is the length, and both give
  // undefined. Returning before preventDefault leaves the key to the browser, which can then
  // scroll the area.
  if (!next) return;
  event.preventDefault();
  next.focus();
}
