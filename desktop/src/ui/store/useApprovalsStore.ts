/**
 * Requests that wait for the user outside any conversation, and the centre where they are decided. The list comes
 * whole from the service and changes by pushes and by the user's own decisions, which always know more than a load
 * that began before them.
 */
import { create } from 'zustand';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type { PendingSystemRequest } from '../../shared/types';
import { readSystemRequest } from '../lib/system-requests';
import { apiJson, jsonRequest } from '../services/api-client';
import { desktopBridge } from '../services/desktop-bridge';
import { useAuthStore } from './useAuthStore';
import { userScope } from './user-scope';

interface ApprovalsData {
  requests: PendingSystemRequest[];
  /** The request whose decision is on its way; one at a time. */
  decidingId: string | null;
  /** The user waits for the list: there has been none yet, or a link names a request that may be new. */
  loading: boolean;
  loadFailed: boolean;
  /** Why the decision last made did not go through. */
  error: string;
  isOpen: boolean;
  selectedId: string | null;
}

interface ApprovalsActions {
  load: () => Promise<void>;
  /** Loads where the user has to wait for it. */
  reload: () => void;
  /** Takes in what the service has pushed, if it is a request of the kind that was announced. */
  add: (pushed: unknown, kind: PendingSystemRequest['kind']) => void;
  remove: (requestId: string) => void;
  open: () => void;
  openRequest: (requestId: string) => void;
  close: () => void;
  select: (requestId: string | null) => void;
  decide: (request: PendingSystemRequest, allow: boolean) => Promise<void>;
  reset: () => void;
}

const initialData: ApprovalsData = {
  requests: [],
  decidingId: null,
  loading: false,
  loadFailed: false,
  error: '',
  isOpen: false,
  selectedId: null,
};

const without = (requests: PendingSystemRequest[], requestId: string) => requests.filter(({ id }) => id !== requestId);

export const useApprovalsStore = create<ApprovalsData & ApprovalsActions>()((set, get) => {
  const user = userScope(() => set(initialData));
  let changes = 0;

  /** Who reads the only request goes on reading it when others join it. */
  function show(requests: PendingSystemRequest[]): void {
    const { requests: before, isOpen, selectedId } = get();
    const onlyId = isOpen && !selectedId && before.length === 1 ? before[0]!.id : null;
    const isJoined = requests.length > 1 && requests.some(({ id }) => id === onlyId);
    set({ requests, ...(isJoined ? { selectedId: onlyId } : {}) });
  }

  function change(requests: PendingSystemRequest[]): void {
    changes += 1;
    set({ error: '' });
    show(requests);
  }

  return {
    ...initialData,

    load: async () => {
      if (!useAuthStore.getState().isAuthenticated) return;
      const isNewest = user.newest();
      try {
        let requests: PendingSystemRequest[];
        let known: number;
        do {
          known = changes;
          const reply = await apiJson<{ permissions: unknown[] }>('/api/permissions?status=pending&limit=100');
          if (!isNewest()) return;
          requests = reply.permissions.flatMap((permission) => readSystemRequest(permission) ?? []);
        } while (known !== changes);
        if (JSON.stringify(requests) !== JSON.stringify(get().requests)) show(requests);
        set({ loading: false, loadFailed: false });
      } catch (error) {
        reportHandled(error);
        console.error('Failed to load local agent approvals:', error);
        if (isNewest()) set({ loading: false, loadFailed: true });
      }
    },

    reload: () => {
      set({ loading: true });
      void get().load();
    },

    add: (pushed, kind) => {
      const request = readSystemRequest(pushed);
      if (request?.kind !== kind) return;
      const { requests } = get();
      change(requests.some(({ id }) => id === request.id) ? requests : [request, ...requests]);
    },

    remove: (requestId) => {
      const { decidingId, requests } = get();
      // The service tells of the user's own decision before it answers; the answer takes the request out.
      change(requestId === decidingId ? requests : without(requests, requestId));
    },

    open: () => set(({ decidingId }) => ({ isOpen: true, selectedId: decidingId, error: '' })),
    openRequest: (selectedId) => {
      set({ isOpen: true, selectedId, error: '' });
      get().reload();
    },
    close: () => set({ isOpen: false, selectedId: null }),
    select: (selectedId) => set({ selectedId, error: '' }),

    decide: async (request, allow) => {
      if (get().decidingId) return;
      const isCurrent = user.same();
      // Selected, so that the outcome is told where the decision was made.
      set({ decidingId: request.id, selectedId: request.id, error: '' });
      try {
        if (request.kind === 'wallet_user_action') await continueInBrowser(request.id, isCurrent);
        else await sendDecision(request.id, allow);
        if (!isCurrent()) return;
        change(without(get().requests, request.id));
        set(({ selectedId }) => ({ decidingId: null, selectedId: selectedId === request.id ? null : selectedId }));
      } catch (error) {
        reportHandled(error);
        console.error('Failed to resolve local agent approval:', error);
        if (!isCurrent()) return;
        set({ decidingId: null, error: errorText(error, 'Could not update this connection request.') });
        void get().load();
      }
    },

    reset: user.reset,
  };
});

const sendDecision = (requestId: string, allow: boolean): Promise<unknown> =>
  apiJson(
    `/api/local-agent-runtime/connection-requests/${encodeURIComponent(requestId)}/decision`,
    jsonRequest('POST', { allow }),
  );

/** The user enters payment and identity details in the browser alone. */
async function continueInBrowser(requestId: string, isCurrent: () => boolean): Promise<void> {
  const path = `/api/billing/user-actions/${encodeURIComponent(requestId)}/launch`;
  const reply = await apiJson<{ url?: unknown } | undefined>(path, { method: 'POST' });
  if (!isCurrent()) return;
  const url = String(reply?.url);
  // Anything else would be opened as a file of this computer.
  if (!/^https?:\/\//i.test(url)) throw new Error('The secure page is not available right now. Please try again.');
  await desktopBridge()?.openExternal(url);
}
