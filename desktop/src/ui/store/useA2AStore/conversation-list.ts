/** The list of conversations with its offline copy, the number that waits for the user, and the lists of threads. */
import { type A2AConversation, withPlainNames } from '../../../shared/a2a-records';
import { getErrorMessage } from '../../../shared/api-errors';
import { singleFlight } from '../../../shared/async';
import { parseDealCommerce } from '../../../shared/deal-commerce';
import { reportHandled } from '../../../shared/report-handled';
import { isPlainObject, isText } from '../../../shared/values';
import { sessionInView } from './in-view';
import { readListCache, writeListCache } from './list-cache';
import { a2aFetch, isRefused, readJson } from './requests';
import { type A2AAccess, type A2AActions, NO_ERROR, NO_SELECTION } from './types';

const RELOAD_DELAY_MS = 250;
const RETRY_MS = 5000;
/** The copy holds the whole list: many changes in a row are written once, and the longer it is, the more of them. */
const CACHE_DELAY_MS = 500;
const CACHE_MS_PER_CONVERSATION = 5;
/** The service tells the whole list or nothing: a long one is asked for less often, so that the page stays free. */
const RELOAD_MS_PER_CONVERSATION = 2;
const PATH = '/api/a2a/conversations';

type ListActions = Pick<
  A2AActions,
  'hydrateCache' | 'loadConversations' | 'ensureConversationsLoaded' | 'loadPendingCount' | 'loadLinkedConversations'
>;

export interface ConversationList {
  actions: ListActions;
  /** Changes a conversation wherever it is listed. */
  change: (id: string, fields: Partial<A2AConversation>) => void;
  keepCopy: () => void;
  /** A write of the user's has gone through: a list that was asked for before is out of date. */
  written: () => void;
  /** Shows this value until the service has answered; gives the end of it. */
  holdAgentProcessing: (id: string, enabled: boolean) => () => void;
  /** The list as the service has it now. */
  fetch: () => Promise<A2AConversation[]>;
  /** Reads the list behind what is shown, and goes on trying. */
  refresh: () => Promise<void>;
  /** The service has told of a change. */
  scheduleReload: () => void;
  reset: () => void;
}

/** More of the newest message is never shown in a list, and it can have megabytes. */
const LONGEST_PREVIEW = 2000;

/** As the service sends them; only deals are read more closely, whose parts nobody checks again, and names. */
export const readConversations = (value: unknown): A2AConversation[] =>
  Array.isArray(value)
    ? value
        .filter((entry) => isPlainObject(entry) && isText(entry.id))
        .map((entry) => ({
          ...withPlainNames(entry),
          ...(entry.commerce ? { commerce: parseDealCommerce(entry.commerce) } : {}),
          ...(entry.last_message ? { last_message: String(entry.last_message).slice(0, LONGEST_PREVIEW) } : {}),
        }))
    : [];

export function createConversationList({ get, set, user }: A2AAccess): ConversationList {
  const reads = singleFlight<object, void>();
  const lists = singleFlight<object, boolean>();
  const held = new Map<string, boolean>();
  let loadedAt = 0;
  let writes = 0;
  /** Counts what the service has told of conversations. */
  let changes = 0;
  let reloadTimer: ReturnType<typeof setTimeout> | undefined;
  let reloadDue = Number.POSITIVE_INFINITY;
  let copyTimer: ReturnType<typeof setTimeout> | undefined;

  const withHeld = (conversations: A2AConversation[]): A2AConversation[] =>
    held.size === 0
      ? conversations
      : conversations.map((conversation) => {
          const enabled = held.get(conversation.id);
          return enabled === undefined ? conversation : { ...conversation, agent_processing_enabled: enabled };
        });

  const keepCopy = () => {
    const delay = Math.max(CACHE_DELAY_MS, get().conversations.length * CACHE_MS_PER_CONVERSATION);
    copyTimer ??= setTimeout(() => {
      copyTimer = undefined;
      const { conversations, pendingCount } = get();
      writeListCache({ conversations, pendingCount });
    }, delay);
  };

  /** Later news puts off none that is due already: who writes without a pause would keep all others' messages away. */
  const reload = (delay: number) => {
    const due = Date.now() + delay;
    if (due >= reloadDue) return;
    reloadDue = due;
    clearTimeout(reloadTimer);
    reloadTimer = setTimeout(() => {
      reloadDue = Number.POSITIVE_INFINITY;
      void refresh();
      const sessionId = sessionInView();
      if (sessionId) void get().loadLinkedConversations(sessionId);
    }, delay);
  };

  const nextReload = () => {
    const rest = get().conversations.length * RELOAD_MS_PER_CONVERSATION;
    return Math.max(RELOAD_DELAY_MS, loadedAt + rest - Date.now());
  };

  async function refresh(): Promise<void> {
    const isSame = user.same();
    const isSettled = await load(undefined, { silent: true });
    if (!isSettled && isSame()) reload(RETRY_MS);
  }

  /** Asked again when a write of the user's has overtaken it: the answer would take that back on the screen. */
  async function fetchList(actionId: string | undefined, isSame: () => boolean): Promise<A2AConversation[]> {
    for (;;) {
      const known = writes;
      const { conversations } = await readJson(await a2aFetch(PATH, {}, actionId), 'Failed to load conversations');
      if (known === writes || !isSame()) return withHeld(readConversations(conversations));
    }
  }

  /** False when it is worth another try. */
  async function loadList(actionId: string | undefined, silent: boolean): Promise<boolean> {
    const isSame = user.same();
    const known = changes;
    if (!silent) set({ loading: true, ...NO_ERROR });
    try {
      const conversations = await fetchList(actionId, isSame);
      if (!isSame()) return false;
      const { selectedConversationId } = get();
      const isGone = selectedConversationId && !conversations.some(({ id }) => id === selectedConversationId);
      set({
        ...(isGone ? NO_SELECTION : {}),
        conversations,
        conversationsLoaded: true,
        cacheHydrated: true,
        loading: false,
      });
      loadedAt = Date.now();
      keepCopy();
      // The reload that the change asked for may have joined this load, whose answer can be older.
      if (known !== changes) reload(nextReload());
      return true;
    } catch (error) {
      reportHandled(error);
      const text = getErrorMessage(error, 'Failed to load conversations');
      if (isSame() && !silent) set({ loading: false, error: text });
      return isRefused(error);
    }
  }

  async function hydrateCache(): Promise<void> {
    if (get().cacheHydrated) return;
    const isSame = user.same();
    await reads(user.owner(), async () => {
      const copy = await readListCache();
      if (!isSame()) return;
      set(({ conversations, conversationsLoaded, pendingCount }) => ({
        cacheHydrated: true,
        conversations: conversationsLoaded || !copy ? conversations : copy.conversations,
        conversationsLoaded: conversationsLoaded || Boolean(copy?.conversations.length),
        pendingCount: pendingCount || (copy?.pendingCount ?? 0),
      }));
    });
  }

  const load = async (actionId?: string, { silent = false, staleMs = 0 } = {}): Promise<boolean> => {
    await hydrateCache();
    if (loadedAt && Date.now() - loadedAt < staleMs) return true;
    return lists(user.owner(), () => loadList(actionId, silent && get().conversationsLoaded));
  };

  const actions: ListActions = {
    hydrateCache,
    loadConversations: async (actionId, options) => {
      await load(actionId, options);
    },
    ensureConversationsLoaded: async () => {
      await hydrateCache();
      if (!get().conversationsLoaded) await load();
    },

    loadPendingCount: async (actionId) => {
      const isCurrent = user.newest('count');
      try {
        const reply = await a2aFetch('/api/a2a/pending-count', {}, actionId);
        if (!reply.ok) return;
        const { count } = await reply.json();
        if (!isCurrent()) return;
        set({ pendingCount: Number(count) || 0, cacheHydrated: true });
        keepCopy();
      } catch (error) {
        reportHandled(error);
      }
    },

    loadLinkedConversations: async (threadId) => {
      const isCurrent = user.newest(`linked ${threadId}`);
      try {
        const reply = await a2aFetch(`${PATH}?thread_id=${encodeURIComponent(threadId)}`);
        if (!reply.ok) return;
        const conversations = withHeld(readConversations((await reply.json()).conversations));
        if (!isCurrent()) return;
        set((state) => ({ linkedConversations: { ...state.linkedConversations, [threadId]: conversations } }));
      } catch (error) {
        reportHandled(error);
      }
    },
  };

  return {
    actions,
    change: (id, fields) => {
      const changed = (conversations: A2AConversation[]) =>
        conversations.some((conversation) => conversation.id === id)
          ? conversations.map((conversation) =>
              conversation.id === id ? { ...conversation, ...fields } : conversation,
            )
          : conversations;
      set(({ conversations, linkedConversations }) => ({
        conversations: changed(conversations),
        linkedConversations: Object.fromEntries(
          Object.entries(linkedConversations).map(([threadId, list]) => [threadId, changed(list)]),
        ),
      }));
    },
    keepCopy,
    written: () => {
      writes += 1;
    },
    holdAgentProcessing: (id, enabled) => {
      held.set(id, enabled);
      return () => {
        if (held.get(id) === enabled) held.delete(id);
      };
    },
    fetch: () => fetchList(undefined, user.same()),
    refresh,
    scheduleReload: () => {
      changes += 1;
      reload(nextReload());
    },
    reset: () => {
      held.clear();
      loadedAt = 0;
      clearTimeout(reloadTimer);
      reloadDue = Number.POSITIVE_INFINITY;
      clearTimeout(copyTimer);
      copyTimer = undefined;
    },
  };
}
