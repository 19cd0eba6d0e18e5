/**
 * The user's agent-to-agent conversations: the list with its offline copy, the selection, the number that waits
 * for the user, and the conversations linked to a thread.
 */
import { create } from 'zustand';
import { singleFlight } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { A2AListSnapshot, ServerEvent } from '../../shared/types';
import { apiFetch, backendErrorMessage } from '../services/api-client';
import { desktopBridge } from '../services/desktop-bridge';
import { registerUserReset } from './user-reset';

/** As the service sends it; these are the fields that the lists read. */
export interface A2AConversation extends Record<string, unknown> {
  id: string;
  status: string;
  created_at: string;
  updated_at: string;
  thread_id?: string | null;
  agent_name?: string | null;
  agent_slug?: string | null;
  visibility?: string | null;
  self_linked?: boolean;
  caller_identity?: string | null;
  participants?: Record<string, { identity: string; role: string; sender_name?: string }>;
  last_message?: string | null;
  pending_review_count?: number;
  unread_count?: number;
}

interface A2AData {
  conversations: A2AConversation[];
  /** There is a list to show, from the service or from the offline copy. */
  conversationsLoaded: boolean;
  cacheHydrated: boolean;
  selectedConversationId: string | null;
  /** The deal record of the conversation shown. */
  commerce: Record<string, unknown> | null;
  /**
   * Keyed by thread id. A thread that was never loaded has no entry, while one without
   * conversations has an empty list.
   */
  linkedConversations: Record<string, A2AConversation[]>;
  pendingCount: number;
  loading: boolean;
  error: string | null;
  errorCode: string | null;
  composeTarget: string | null;
  composeTargetDisplayName: string | null;
  newChatOpen: boolean;
}

interface A2AActions {
  hydrateCache: () => Promise<void>;
  loadConversations: (actionId?: string, options?: { silent?: boolean; staleMs?: number }) => Promise<void>;
  ensureConversationsLoaded: () => Promise<void>;
  loadPendingCount: (actionId?: string) => Promise<void>;
  loadLinkedConversations: (threadId: string) => Promise<void>;
  selectConversation: (id: string | null) => void;
  setComposeTarget: (address: string | null, displayName?: string) => void;
  openNewChat: () => void;
  closeNewChat: () => void;
  clearError: () => void;
  handleServerEvent: (event: ServerEvent) => void;
  resetStore: () => void;
}

export type A2AState = A2AData & A2AActions;

/**
 * Each event starts this wait anew, so events at 0, 100 and 200 ms lead to one load at 450 ms.
 */
const LIST_RELOAD_DELAY_MS = 250;

const initialData: A2AData = {
  conversations: [],
  conversationsLoaded: false,
  cacheHydrated: false,
  selectedConversationId: null,
  commerce: null,
  linkedConversations: {},
  pendingCount: 0,
  loading: false,
  error: null,
  errorCode: null,
  composeTarget: null,
  composeTargetDisplayName: null,
  newChatOpen: false,
};

/**
 * Spread into a change so that an old message and its code go together.
 */
const NO_ERROR = { error: null, errorCode: null };
const NO_SELECTION = {
  selectedConversationId: null,
  commerce: null,
  composeTarget: null,
  composeTargetDisplayName: null,
  newChatOpen: false,
};

function a2aFetch(path: string, actionId?: string): Promise<Response> {
  const headers = { 'Content-Type': 'application/json', ...(actionId ? { 'X-Action-Id': actionId } : {}) };
  return apiFetch(path, { headers });
}

/**
 * Guards what comes from the offline copy. Only the id and the update time are checked; the other
 * fields may be missing. `typeof null` is 'object' too, hence the `?.` before `id`.
 */
const isConversation = (value: unknown): value is A2AConversation => {
  const record = value as Partial<A2AConversation> | null;
  return typeof record === 'object' && typeof record?.id === 'string' && typeof record.updated_at === 'string';
};

export const useA2AStore = create<A2AState>()((set, get) => {
  /** Both are keyed by the owner. */
  const reads = singleFlight<object, void>();
  // A new owner is a new key, so a load for the next user never joins one that still runs for the
  // user before.
  const lists = singleFlight<object, void>();
  /** Replaced with each user, so that an answer meant for the one before is known. */
  let owner = {};
  // When the service last gave the list; 0 means not yet for this user. The offline copy doesn't
  // set it, so a copy never passes for a fresh list.
  let listLoadedAt = 0;
  /** Counts what the service has told of conversations. */
  let changes = 0;
  let reloadTimer: ReturnType<typeof setTimeout> | undefined;

  const scheduleListReload = () => {
    clearTimeout(reloadTimer);
    reloadTimer = setTimeout(() => void get().loadConversations(undefined, { silent: true }), LIST_RELOAD_DELAY_MS);
  };

  // Nobody waits for the writing, and a failure is only reported. Without a bridge the whole chain
  // is skipped, the `catch` included. It reads the store, so call it after `set`.
  function writeListCache(): void {
    const { conversations, pendingCount } = get();
    desktopBridge()
      ?.a2a?.setListCache({ conversations, pendingCount })
      .catch((error: unknown) => reportHandled(error, 'desktop/src/ui/store/useA2AStore:1'));
  }

  async function readListCache(): Promise<void> {
    const mine = owner;
    let copy: A2AListSnapshot | null | undefined;
    try {
      copy = await desktopBridge()?.a2a?.getListCache();
    } catch (error) {
      reportHandled(error, 'desktop/src/ui/store/useA2AStore:2');
    }
    // The user may have changed during the wait; this copy must then not reach the new user's
    // store.
    if (mine !== owner) return;
    const conversations = (copy?.conversations ?? []).filter(isConversation);
    // The service may have answered while the copy was being read, so its list and a count above 0
    // stay. An empty copy leaves `conversationsLoaded` false, and `ensureConversationsLoaded` then
    // still asks the service.
    set((state) => ({
      cacheHydrated: true,
      ...(state.conversationsLoaded ? {} : { conversations, conversationsLoaded: conversations.length > 0 }),
      pendingCount: state.pendingCount || (copy?.pendingCount ?? 0),
    }));
  }

  async function loadList(actionId: string | undefined, silent: boolean): Promise<void> {
    const mine = owner;
    // Compared with `changes` after the answer: a difference means that an event came while the
    // request was under way.
    const known = changes;
    if (!silent) set({ loading: true, ...NO_ERROR });
    // A silent load fails without a trace in the view, and so does one that was begun for an
    // earlier user.
    const fail = (text: string) => {
      if (mine === owner && !silent) set({ loading: false, error: text });
    };
    try {
      const reply = await a2aFetch('/api/a2a/conversations', actionId);
      // A failed reply may have a body that isn't JSON; it then gets the general error text. A
      // successful reply that can't be parsed is a failure and goes to the outer `catch`.
      const body = await reply.json().catch((error: unknown) => {
        if (reply.ok) throw error;
        return {};
      });
      if (!reply.ok) return fail(backendErrorMessage(body) ?? 'Failed to load conversations');
      if (mine !== owner) return;
      const conversations: A2AConversation[] = body.conversations ?? [];
      // Read after the answer, so that a selection made in the meantime is the one compared with
      // the new list. If the list no longer has it, everything that belongs to the selection is
      // cleared with it.
      const { selectedConversationId } = get();
      const isGone = selectedConversationId && !conversations.some(({ id }) => id === selectedConversationId);
      set({
        ...(isGone ? NO_SELECTION : {}),
        conversations,
        conversationsLoaded: true,
        cacheHydrated: true,
        loading: false,
      });
      listLoadedAt = Date.now();
      writeListCache();
      // The reload that the change asked for may have joined this load, whose answer can be older.
      if (known !== changes) scheduleListReload();
    } catch (error) {
      reportHandled(error, 'desktop/src/ui/store/useA2AStore:3');
      fail(backendErrorMessage(errorText(error, '')) ?? 'Failed to load conversations');
    }
  }

  return {
    ...initialData,

    hydrateCache: async () => {
      // Callers at the same time share one reading; once hydrated, this returns without touching
      // the bridge.
      if (!get().cacheHydrated) await reads(owner, readListCache);
    },

    loadConversations: async (actionId, { silent = false, staleMs = 0 } = {}) => {
      await get().hydrateCache();
      // With the default of 0 this never holds, so the list is loaded. With `staleMs` 5000, a list
      // that came 3000 ms ago is kept and one from 6000 ms ago is loaded again.
      if (listLoadedAt && Date.now() - listLoadedAt < staleMs) return;
      // Silence is granted only while there is a list to show; otherwise the user would see
      // neither progress nor an error.
      await lists(owner, () => loadList(actionId, silent && get().conversationsLoaded));
    },

    ensureConversationsLoaded: async () => {
      await get().hydrateCache();
      // Asked after hydration, because an offline copy with conversations is enough here.
      if (!get().conversationsLoaded) await get().loadConversations();
    },

    loadPendingCount: async (actionId) => {
      const mine = owner;
      try {
        const reply = await a2aFetch('/api/a2a/pending-count', actionId);
        if (!reply.ok) return;
        const { count } = await reply.json();
        if (mine !== owner) return;
        set({ pendingCount: count || 0, cacheHydrated: true });
        writeListCache();
      } catch (error) {
        reportHandled(error, 'desktop/src/ui/store/useA2AStore:4');
      }
    },

    loadLinkedConversations: async (threadId) => {
      const mine = owner;
      try {
        const reply = await a2aFetch(`/api/a2a/conversations?thread_id=${encodeURIComponent(threadId)}`);
        if (!reply.ok) return;
        const { conversations = [] } = await reply.json();
        if (mine !== owner) return;
        // Built from the current state, so that answers for two threads that arrive one after the
        // other both stay.
        set((state) => ({ linkedConversations: { ...state.linkedConversations, [threadId]: conversations } }));
      } catch (error) {
        reportHandled(error, 'desktop/src/ui/store/useA2AStore:5');
      }
    },

    // Also closes a new chat and drops the deal record, which belongs to the conversation shown
    // before.
    selectConversation: (id) => set({ ...NO_SELECTION, ...NO_ERROR, selectedConversationId: id }),
    setComposeTarget: (address, displayName) =>
      set({
        composeTarget: address || null,
        composeTargetDisplayName: (address && displayName?.trim()) || null,
        newChatOpen: false,
        ...NO_ERROR,
      }),
    openNewChat: () => set({ ...NO_SELECTION, ...NO_ERROR, newChatOpen: true }),
    closeNewChat: () => set({ newChatOpen: false, ...NO_ERROR }),
    clearError: () => set(NO_ERROR),

    // The count is asked for at once, the list only after the delay. `changes` goes up first, so
    // that a load already under way sees that its answer may be outdated.
    handleServerEvent: ({ type }) => {
      if (type !== 'a2a.conversation_updated' && type !== 'a2a.sync_required') return;
      changes += 1;
      scheduleListReload();
      void get().loadPendingCount();
    },

    resetStore: () => {
      // Replacing the owner makes answers still on their way fail their `mine === owner` check.
      // `changes` can run on, since it is only compared for equality. `set` merges, so the actions
      // survive the reset.
      owner = {};
      listLoadedAt = 0;
      clearTimeout(reloadTimer);
      set(initialData);
    },
  };
});

registerUserReset(() => useA2AStore.getState().resetStore());
