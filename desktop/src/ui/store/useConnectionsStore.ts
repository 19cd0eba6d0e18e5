/** The people that the user is connected with, and the requests on their way in both directions. */
import { create } from 'zustand';
import { onceMoreAfter } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { plainName } from '../../shared/plain-name';
import { reportHandled } from '../../shared/report-handled';
import type { ConnectionEvent } from '../../shared/types';
import { isText } from '../../shared/values';
import { apiJson, jsonRequest } from '../services/api-client';
import { userScope } from './user-scope';

interface Person {
  id: string;
  username: string;
  display_name?: string | null;
  avatar_url?: string | null;
}

export interface Connection extends Person {
  agents?: Record<string, unknown>[];
}

export interface ConnectionRequest extends Person {
  message?: string;
}

type List = 'connections' | 'received' | 'sent' | 'count';

interface ConnectionsState {
  connections: Connection[];
  pendingReceived: ConnectionRequest[];
  pendingSent: ConnectionRequest[];
  pendingCount: number;
  loading: boolean;
  /** Why a list could not be loaded the last time: what is shown of it may be missing or old. */
  failures: Partial<Record<List, string>>;
  selectedUsername: string | null;

  /** The connections and the requests in both directions. */
  loadAll: () => Promise<void>;
  loadConnections: () => Promise<void>;
  loadPendingReceived: () => Promise<void>;
  loadPendingSent: () => Promise<void>;
  loadPendingCount: () => Promise<void>;
  sendRequest: (username: string, message?: string) => Promise<{ outcome: string }>;
  /** `listed` is when they stand among the connections. Null if somebody else has signed in meanwhile. */
  accept: (id: string) => Promise<{ listed: Promise<void> } | null>;
  decline: (id: string) => Promise<void>;
  remove: (id: string) => Promise<void>;
  getStatus: (username: string) => Promise<{ status: string } & Record<string, unknown>>;
  selectUser: (username: string | null) => void;
  handleConnectionEvent: (event: ConnectionEvent) => void;
}

const BASE = '/api/connections';

/** Entries that name nobody are dropped. */
const readPeople = <Entry extends Person>(list: unknown): Entry[] =>
  Array.isArray(list)
    ? list
        .filter((entry) => isText(entry?.id) && isText(entry.username))
        .map((entry) => ({ ...entry, display_name: isText(entry.display_name) ? plainName(entry.display_name) : null }))
    : [];

export const useConnectionsStore = create<ConnectionsState>()((set, get) => {
  const user = userScope(() => set(useConnectionsStore.getInitialState(), true));

  /** Failures leave what is shown; an answer that a newer load or another user has overtaken changes nothing. */
  async function load<Reply>(
    kind: List,
    path: string,
    apply: (reply: Reply) => Partial<ConnectionsState>,
    logText: string,
  ): Promise<void> {
    const isCurrent = user.newest(kind);
    const told = (failure?: string) => ({ failures: { ...get().failures, [kind]: failure } });
    try {
      const reply = await apiJson<Reply>(`${BASE}${path}`);
      if (isCurrent()) set({ ...apply(reply), ...told() });
    } catch (error) {
      reportHandled(error);
      console.error(`[connections] ${logText}:`, error);
      if (isCurrent()) set({ ...told(errorText(error)), ...(kind === 'connections' ? { loading: false } : {}) });
    }
  }

  /** Whether the answer still belongs to whoever is signed in. A refusal fails and changes nothing. */
  async function write(method: string, path: string): Promise<boolean> {
    const isSame = user.same();
    await apiJson(`${BASE}/${path}`, { method });
    return isSame();
  }

  /** A list that was asked for before this would bring the request back: it is read once more. */
  const dropReceived = (id: string) => {
    set((state) => ({
      pendingReceived: state.pendingReceived.filter((request) => request.id !== id),
      pendingCount: Math.max(0, state.pendingCount - 1),
    }));
    void get().loadPendingReceived();
  };

  // Anybody can send many at once.
  const refreshConnections = onceMoreAfter(() => get().loadConnections());
  const refreshRequests = onceMoreAfter(() => Promise.all([get().loadPendingReceived(), get().loadPendingSent()]));

  return {
    connections: [],
    pendingReceived: [],
    pendingSent: [],
    pendingCount: 0,
    loading: false,
    failures: {},
    selectedUsername: null,

    loadAll: async () => {
      const { loadConnections, loadPendingReceived, loadPendingSent } = get();
      await Promise.all([loadConnections(), loadPendingReceived(), loadPendingSent()]);
    },
    loadConnections: () => {
      set({ loading: true });
      return load<{ connections?: unknown } | undefined>(
        'connections',
        '',
        (reply) => ({ connections: readPeople(reply?.connections), loading: false }),
        'Failed to load',
      );
    },
    loadPendingReceived: () =>
      load<unknown>(
        'received',
        '/pending',
        (reply) => {
          const pendingReceived = readPeople<ConnectionRequest>(reply);
          return { pendingReceived, pendingCount: pendingReceived.length };
        },
        'Failed to load pending',
      ),
    loadPendingSent: () =>
      load<unknown>('sent', '/sent', (reply) => ({ pendingSent: readPeople(reply) }), 'Failed to load sent'),
    loadPendingCount: () =>
      load<{ count?: number }>(
        'count',
        '/pending-count',
        ({ count }) => ({ pendingCount: count ?? 0 }),
        'Failed to load pending count',
      ),

    sendRequest: async (username, message = '') => {
      const isSame = user.same();
      const reply = await apiJson<{ outcome: string }>(`${BASE}/request`, jsonRequest('POST', { username, message }));
      if (!isSame()) return reply;
      if (reply.outcome === 'auto_accepted') void get().loadConnections();
      // It stands there at once; the list may come late, or not at all.
      if (reply.outcome === 'created') {
        set(({ pendingSent }) => ({ pendingSent: [...pendingSent, { id: `new:${username}`, username, message }] }));
      }
      if (reply.outcome === 'auto_accepted' || reply.outcome === 'created') void get().loadPendingSent();
      return reply;
    },
    accept: async (id) => {
      if (!(await write('POST', `${encodeURIComponent(id)}/accept`))) return null;
      dropReceived(id);
      return { listed: get().loadConnections() };
    },
    decline: async (id) => {
      if (await write('POST', `${encodeURIComponent(id)}/decline`)) dropReceived(id);
    },
    remove: async (id) => {
      if (!(await write('DELETE', encodeURIComponent(id)))) return;
      set((state) => ({ connections: state.connections.filter((connection) => connection.id !== id) }));
      void get().loadConnections();
    },
    getStatus: (username) => apiJson(`${BASE}/status?username=${encodeURIComponent(username)}`),
    selectUser: (selectedUsername) => set({ selectedUsername }),

    handleConnectionEvent: ({ type }) => {
      if (type === 'connection_accepted' || type === 'connection_removed') void refreshConnections();
      // A request that is withdrawn counts as removed.
      void refreshRequests();
    },
  };
});
