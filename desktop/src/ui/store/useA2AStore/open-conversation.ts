/**
 * The messages of the open conversation. A conversation opens with its newest page, or with what the cache holds until
 * that is there; older pages come on demand. What the service announces is read from the position reached so far, so
 * that nothing between is missed.
 */
import { type A2AMessage, readA2AMessages } from '../../../shared/a2a-records';
import { getErrorMessage } from '../../../shared/api-errors';
import { parseDealCommerce } from '../../../shared/deal-commerce';
import { reportHandled } from '../../../shared/report-handled';
import { type Fields, isText } from '../../../shared/values';
import { type ConversationList, readConversations } from './conversation-list';
import { isInView } from './in-view';
import { putCachedMessages } from './message-cache';
import { buildMessagesUrl, latestMessageTimestamp, mergeA2AMessages, parseMessagesCursor } from './message-list';
import { a2aFetch, conversationPath, isRefused, readJson } from './requests';
import { type A2AAccess, type A2AActions, NO_ERROR, NO_SELECTION } from './types';
import { forgetArrived } from './unanswered-replies';

const RETRY_MS = 5000;

interface Refresh {
  conversationId: string;
  messageId?: string;
  /** The message was there already: something about it has changed. */
  isChange: boolean;
}

type OpenActions = Pick<A2AActions, 'selectConversation' | 'loadMessages' | 'loadOlderMessages' | 'catchUp'>;

export interface OpenConversation {
  actions: OpenActions;
  isOpen: (conversationId: string) => boolean;
  /** Changes the messages of a conversation, whether it is open or only cached. */
  changeMessages: (conversationId: string, change: (messages: A2AMessage[]) => A2AMessage[]) => void;
  refreshMessagesForEvent: (conversationId: string, messageId?: string) => void;
  /** Tells the service how far the open conversation has been read. */
  markRead: () => Promise<void>;
  reset: () => void;
}

/**
 * What one load has brought: the messages of all its pages, merged, while deal, paging and
 * position come from the last page alone.
 */
interface Collected {
  messages: A2AMessage[];
  lastPage: Fields;
}

/**
 * Takes a number or a numeric text. A blank text would turn into 0, so it gives NaN like a missing
 * cursor, and NaN fails the checks that would follow or store it.
 */
const positionOf = (page: Fields): number => {
  const cursor = page.sync_cursor;
  return isText(cursor) && cursor.trim() ? Number(cursor) : typeof cursor === 'number' ? cursor : Number.NaN;
};

const pagingOf = (page: Fields) => ({
  hasMoreMessages: page.has_more === true,
  nextMessagesBefore: parseMessagesCursor(page.next_before),
});

/**
 * Without a position this reads just the newest page. With one it goes on page by page: from 40, a
 * page that reaches 90 and has more after it leads to a request from 90.
 */
async function fetchPages(conversationId: string, afterSequence: number | undefined, signal: AbortSignal) {
  const collected: Collected = { messages: [], lastPage: {} };
  for (let position = afterSequence; ; ) {
    const reply = await a2aFetch(buildMessagesUrl(conversationId, null, position), { signal });
    const page = await readJson(reply, 'Failed to load messages');
    collected.lastPage = page;
    collected.messages = mergeA2AMessages(collected.messages, readA2AMessages(page.messages));
    const reached = positionOf(page);
    // A cursor that doesn't advance ends the loop too; otherwise the same page would be asked for
    // without end.
    if (position === undefined || page.has_more_after !== true || !(reached > position)) return collected;
    position = reached;
  }
}

export function createOpenConversation({ get, set, user }: A2AAccess, list: ConversationList): OpenConversation {
  let inFlight: AbortController | undefined;
  let queued: Refresh | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  /** It is known where the older pages begin. Without a next one the beginning has been reached. */
  let isPaged = false;
  /** How far each conversation has been followed. */
  const positions = new Map<string, number>();
  /** Up to when each one was told to be read. */
  const readMarks = new Map<string, string>();

  const isOpen = (id: string) => get().selectedConversationId === id;
  const isShown = (messageId: string | undefined) => get().messages.some(({ id }) => id === messageId);

  // A conversation that is neither open nor cached stays as it is. Changing a cached one also
  // makes it the last written, so it is dropped later than the others.
  const changeMessages: OpenConversation['changeMessages'] = (conversationId, change) =>
    set((state) => {
      if (state.selectedConversationId === conversationId) return withMessages(conversationId, change(state.messages));
      const cached = state.messagesByConversationId.get(conversationId);
      return cached ? { messagesByConversationId: cachedWith(conversationId, change(cached)) } : {};
    });
  const cachedWith = (conversationId: string, messages: A2AMessage[]) =>
    putCachedMessages(get().messagesByConversationId, conversationId, messages);
  const withMessages = (conversationId: string, messages: A2AMessage[]) => ({
    messages,
    messagesByConversationId: cachedWith(conversationId, messages),
  });

  function apply(conversationId: string, afterSequence: number | undefined, { messages, lastPage }: Collected): void {
    const { messages: shown } = get();
    const known = new Set(messages.map(({ id }) => id));
    // More was written since than a page holds: what lies between would be missing without a sign of it.
    const isBehind =
      afterSequence === undefined && lastPage.has_more === true && !shown.some(({ id }) => known.has(id));
    // Replies still being sent can't be expected in the page, so they stay. The other messages go,
    // because they would stand next to the new page with an unmarked gap between.
    const kept = isBehind ? shown.filter(({ status }) => status === 'sending') : shown;
    // An older page still under way belongs before the messages that are being dropped, so its
    // answer must not be merged.
    if (isBehind) user.overtake('older');
    // Only the first newest page, or one after a gap, says where older pages begin. Once someone
    // has scrolled back three pages, a plain reload would otherwise put the cursor back to the
    // start of the newest page and fetch those three again.
    const keepsPaging = !isBehind && (afterSequence !== undefined || isPaged);
    isPaged ||= !keepsPaging;
    set({
      ...withMessages(conversationId, mergeA2AMessages(kept, messages)),
      commerce: parseDealCommerce(lastPage.commerce) ?? null,
      messagesLoading: false,
      messagesError: null,
      messagesHistoryError: null,
      ...(keepsPaging ? {} : { ...pagingOf(lastPage), messagesLoadingOlder: false }),
    });
    // That it could not be sent is no longer true.
    forgetArrived(conversationId, messages, () => set(NO_ERROR));
    const position = positionOf(lastPage);
    // A plain reload that overlaps what is shown leaves a known position alone: at 40, a newest
    // page that reports 90 keeps 40, while one after a gap moves it to 90. Reading from 40 again
    // costs only repeats, which merging by id removes.
    const mayMove = isBehind || afterSequence !== undefined || !positions.has(conversationId);
    if (mayMove && Number.isFinite(position)) {
      positions.set(conversationId, Math.max(positions.get(conversationId) ?? 0, position));
    }
  }

  // One load runs at a time, and a new one aborts the one before. True means that the answer was
  // applied; a failed, aborted or overtaken load gives false.
  const loadMessages: A2AActions['loadMessages'] = async (conversationId, { afterSequence } = {}) => {
    if (queued?.conversationId === conversationId) queued = undefined;
    clearTimeout(retryTimer);
    inFlight?.abort();
    const controller = new AbortController();
    inFlight = controller;
    const isNewest = user.newest('messages');
    const isCurrent = () => isNewest() && isOpen(conversationId);
    set({ messagesLoading: get().messages.length === 0, messagesError: null, messagesHistoryError: null });
    try {
      const collected = await fetchPages(conversationId, afterSequence, controller.signal);
      if (!isCurrent()) {
        // The loading flag belongs to the newest load. An overtaken one leaves it alone, or it
        // would hide that its successor is still waiting.
        if (isNewest()) set({ messagesLoading: false });
        return false;
      }
      apply(conversationId, afterSequence, collected);
      void markRead();
      return true;
    } catch (error) {
      reportHandled(error);
      if (controller.signal.aborted) {
        // Closing the conversation aborts its load without starting another, and NO_SELECTION
        // doesn't include this flag, so it is cleared here.
        if (isNewest()) set({ messagesLoading: false });
      } else if (isCurrent()) fail(conversationId, error);
      return false;
    } finally {
      // When a later load has taken over, this holds that one's controller and must stay, so that
      // runQueued waits for it.
      if (inFlight === controller) inFlight = undefined;
      runQueued(conversationId);
    }
  };

  /** Someone who reads goes on reading, and what could not be loaded is asked for again. */
  function fail(conversationId: string, error: unknown): void {
    // With nothing to show, the error is shown and no retry is planned. Otherwise the messages
    // stay, and a new attempt follows after five seconds unless the service refused: a 404 ends
    // it, a 502 or a lost connection doesn't.
    const isEmpty = get().messages.length === 0;
    set({
      messagesLoading: false,
      messagesHistoryError: null,
      ...(isEmpty
        ? {
            commerce: null,
            hasMoreMessages: false,
            nextMessagesBefore: null,
            messagesError: getErrorMessage(error, 'Failed to load messages'),
          }
        : {}),
    });
    if (isEmpty || isRefused(error)) return;
    retryTimer = setTimeout(() => {
      if (isOpen(conversationId)) void catchUp();
    }, RETRY_MS);
  }

  function runQueued(conversationId: string): void {
    if (inFlight || queued?.conversationId !== conversationId || !isOpen(conversationId)) return;
    const { messageId, isChange } = queued;
    queued = undefined;
    // The load that just ended may have brought the announced message, and then there is nothing
    // to ask. A change is asked for regardless, since that load may have read the message before
    // it changed.
    if (isChange || !isShown(messageId)) refreshMessagesForEvent(conversationId, messageId);
  }

  function refreshMessagesForEvent(conversationId: string, messageId?: string): void {
    const isKnown = isShown(messageId);
    if (inFlight) {
      // Only one refresh waits, so a later announcement replaces the earlier one. The mark of a
      // change is carried over; without it, runQueued could skip the request once the later
      // message is shown.
      const isChange = isKnown || (queued?.conversationId === conversationId && queued.isChange);
      queued = { conversationId, messageId, isChange };
      return;
    }
    // A new message is read from the position reached. One that is shown already lies before that
    // position, so its change can only come with the newest page, which is also read when no
    // message is named or no position is known.
    const afterSequence = messageId && !isKnown ? positions.get(conversationId) : undefined;
    void loadMessages(conversationId, { afterSequence });
  }

  // Reads in two steps: first what was written after the position, then the newest page for
  // changes to messages that are already there. If the first step fails or is overtaken, the
  // second is left out.
  async function catchUp(): Promise<void> {
    const { selectedConversationId: id } = get();
    if (!id) return;
    const afterSequence = positions.get(id);
    if (afterSequence !== undefined && !(await loadMessages(id, { afterSequence }))) return;
    if (isOpen(id)) await loadMessages(id);
  }

  async function markRead(): Promise<void> {
    const { selectedConversationId: id, messages } = get();
    // One that is on its way has its time from this computer's clock.
    const newest = latestMessageTimestamp(messages.filter(({ status }) => status !== 'sending'));
    if (!id || !newest || !isInView()) return;
    // Without an earlier mark the left side is NaN, the comparison is false and the request goes
    // out.
    if (Date.parse(readMarks.get(id) ?? '') >= Date.parse(newest)) return;
    const isSame = user.same();
    // Lets a later call try again after a failure, but leaves the mark alone if a newer message
    // has replaced it or the user has changed.
    const forget = () => {
      if (isSame() && readMarks.get(id) === newest) readMarks.delete(id);
    };
    // Set before the request, so that a second call meanwhile doesn't send the same time again.
    readMarks.set(id, newest);
    try {
      const body = JSON.stringify({ last_read_message_at: newest });
      const reply = await a2aFetch(conversationPath(id, 'read'), { method: 'POST', body });
      const { conversation: changed } = await readJson(reply, 'Failed to mark as read');
      const [conversation] = readConversations([changed]);
      if (!conversation) return forget();
      if (!isSame()) return;
      list.written();
      list.change(conversation.id, conversation);
      void get().loadPendingCount();
    } catch (error) {
      reportHandled(error);
      forget();
    }
  }

  const actions: OpenActions = {
    loadMessages,
    catchUp,

    selectConversation: (id) => {
      queued = undefined;
      // The paging of the former conversation says nothing about this one, so its first newest
      // page has to supply it.
      isPaged = false;
      clearTimeout(retryTimer);
      user.overtake('older');
      inFlight?.abort();
      // Cached messages are shown at once, and loadMessages then sees a list that isn't empty and
      // leaves the loading flag off.
      const messages = (id && get().messagesByConversationId.get(id)) || [];
      set({ ...NO_SELECTION, ...NO_ERROR, selectedConversationId: id, messages });
      if (id) void loadMessages(id);
    },

    loadOlderMessages: async () => {
      const { selectedConversationId: id, hasMoreMessages, nextMessagesBefore, ...state } = get();
      if (!id || !hasMoreMessages || !nextMessagesBefore || state.messagesLoading || state.messagesLoadingOlder) return;
      const isCurrent = user.newest('older');
      set({ messagesLoadingOlder: true, messagesHistoryError: null });
      const fallback = 'Failed to load older messages';
      try {
        const page = await readJson(await a2aFetch(buildMessagesUrl(id, nextMessagesBefore)), fallback);
        if (!isCurrent() || !isOpen(id)) return;
        // Merges into the messages as they are now, since new ones may have come during the
        // request. A page without a deal keeps the present one, whereas in apply it clears it.
        set((now) => ({
          ...withMessages(id, mergeA2AMessages(now.messages, readA2AMessages(page.messages))),
          commerce: parseDealCommerce(page.commerce) ?? now.commerce,
          messagesLoadingOlder: false,
          messagesHistoryError: null,
          ...pagingOf(page),
        }));
      } catch (error) {
        reportHandled(error);
        if (!isCurrent() || !isOpen(id)) return;
        set({ messagesLoadingOlder: false, messagesHistoryError: getErrorMessage(error, fallback) });
      }
    },
  };

  return {
    actions,
    isOpen,
    changeMessages,
    refreshMessagesForEvent,
    markRead,
    // Positions and read marks belong to the user who leaves. The fields of the store itself are
    // not touched here.
    reset: () => {
      inFlight?.abort();
      inFlight = undefined;
      queued = undefined;
      isPaged = false;
      clearTimeout(retryTimer);
      positions.clear();
      readMarks.clear();
    },
  };
}
