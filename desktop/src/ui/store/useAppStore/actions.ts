/*
 * Builds the store's actions over a `StoreAccess`. Plain setters write fields of the store, while
 * changes to one session go through `updateSession`, which is given a function from the old record
 * to the new one. Actions that touch several places, such as opening a session or ceasing to
 * listen, read the state with `get()` at the moment of the call and depend on the order of their
 * steps. `handleServerEvent` isn't among them, so the store has to get it from elsewhere.
 */
import { tellAtOnce } from '../notify-per-frame';
import { restoreAgentTabs } from './agent-tabs';
import { changedDraft, joinPrompts, openDraft } from './drafts';
import { watchDrawing } from './held-up';
import { removeInterruptPlaceholder } from './interrupts';
import { NO_PENDING_START } from './pending-start';
import {
  appendQueuedPrompt,
  localPromptPlaceholder,
  removeLocalPromptPlaceholders,
  upsertLocalPromptPlaceholder,
} from './queued-prompts';
import { emptyTranscript, withFields } from './session-record';
import { type StoreAccess, updateSession } from './store-access';
import type { AppActions, SessionState } from './types';
import { returnUnansweredPrompts, withoutUnheard, withUnheard } from './unheard-prompts';

export const SIDEBAR_WIDTH = { min: 140, max: 400 };

/** What the session is, and the prompts that still wait; the rest comes with its history. */
const withoutTranscript = (record: SessionState): SessionState => ({
  ...record,
  ...emptyTranscript,
  error: undefined,
  errorEventId: undefined,
  messages: record.queuedPrompts.map(localPromptPlaceholder),
});

export function createActions(store: StoreAccess): Omit<AppActions, 'handleServerEvent'> {
  const { get, set } = store;
  return {
    setMarketplaceView: (marketplaceView) => set({ marketplaceView }),
    // Tab and view change in one `set`, so the marketplace never shows with the view it had
    // before.
    openMarketplaceListing: (listingId) =>
      set({ activeTab: 'marketplace', marketplaceView: { tab: 'postings', listingId } }),
    openMarketplaceProposal: (id, publicationId) =>
      set({
        activeTab: 'marketplace',
        marketplaceView: { tab: 'proposals', proposal: { id, publication_id: publicationId } },
      }),

    setPrompt: (prompt) => set({ prompt }),
    // The next key makes the store's text that of the field: what the field doesn't show by then would be lost.
    changeDraft: (id, change) => tellAtOnce(() => set(changedDraft(get(), id, change))),
    // `change` gets the session's own list, or an empty one. Where it returns nothing the key goes
    // too: from `{ a: [x], b: [y] }`, emptying `a` leaves `{ b: [y] }`.
    changeAttachments: (id, change) => {
      const { attachments } = get();
      const { [id]: own = [], ...others } = attachments;
      const next = change(own);
      set({ attachments: next.length ? { ...others, [id]: next } : others });
    },
    // A directory set by itself ends the choice of a workspace; `setStartTarget` sets the two
    // together.
    setCwd: (cwd) => set({ cwd, draftWorkspaceId: null }),
    setDraftWorkspaceId: (draftWorkspaceId) => set({ draftWorkspaceId }),
    setStartTarget: (cwd, draftWorkspaceId) => set({ cwd, draftWorkspaceId }),
    setAgentSlug: (agentSlug) => set({ agentSlug }),
    setDraftPermissionMode: (draftPermissionMode) => set({ draftPermissionMode }),

    // Without an `item` the list and the prompt stay as they are; with one, it joins the end of
    // the list and its content becomes the prompt.
    setPendingStart: (pendingStart, item) =>
      set({
        pendingStart,
        ...(item ? { pendingStartItems: [...get().pendingStartItems, item], pendingStartPrompt: item.content } : {}),
      }),
    setPendingStartPrompt: (pendingStartPrompt) => set({ pendingStartPrompt }),
    setGlobalError: (globalError) => set({ globalError, globalErrorSessionId: null }),

    setShowStartModal: (shown) => set({ showStartModal: shown, startCardOpened: shown }),

    // `openDraft` must see the state before the id changes, as it files the text in view under the
    // old id. Going from `a` with "hi" to `b` with the draft "yo" shows "yo" and keeps "hi" for
    // `a`; with `withDraft` the prompt becomes "yo", a blank line and "hi", and `a` keeps nothing.
    setActiveSessionId: (id, { withDraft } = {}) => {
      if (id) watchDrawing(id);
      set({
        ...openDraft(get(), id, withDraft),
        activeSessionId: id,
        // What went wrong elsewhere says nothing of this conversation.
        ...(id === get().activeSessionId ? {} : { globalError: null, globalErrorSessionId: null }),
        ...(id ? { showStartModal: false, startCardOpened: false } : {}),
      });
      if (id) get().retryFailedHistory(id);
      // A null id finds no session, so the panel is cleared and gets no tabs back.
      restoreAgentTabs(get().sessions[id ?? '']);
    },
    setActiveTab: (activeTab) => set({ activeTab, selectedWorkspaceId: null }),
    toggleSidebar: () => set({ sidebarCollapsed: !get().sidebarCollapsed }),
    // Held within the limits: 100 becomes 140, and 500 becomes 400.
    setSidebarWidth: (px) => set({ sidebarWidth: Math.min(SIDEBAR_WIDTH.max, Math.max(SIDEBAR_WIDTH.min, px)) }),
    selectWorkspace: (selectedWorkspaceId) => set({ selectedWorkspaceId }),

    setSessionPermissionMode: (id, permissionMode) =>
      updateSession(store, id, (record) => withFields(record, { permissionMode, pendingPermissionMode: undefined })),
    setSessionWorkspaceTarget: (id, workspaceId, cwd) =>
      updateSession(store, id, (record) =>
        withFields(record, { workspaceId: workspaceId || record.workspaceId, cwd: cwd || record.cwd }),
      ),

    markHistoryRequested: (id) => set({ historyRequested: new Set([...get().historyRequested, id]) }),
    // Loads nothing itself: it takes off the mark that the transcript was asked for. Without an id
    // this goes for every session whose loading failed.
    retryFailedHistory: (id) => {
      const { sessions, historyRequested } = get();
      // A transcript that was read once, or is being loaded now, doesn't count as failed, even if
      // an error is noted.
      const isFailed = (candidate: string) => {
        const record = sessions[candidate];
        return Boolean(record?.historyError && !record.hydrated && !record.historyLoading);
      };
      // With `s` and `t` both failed, the id `s` leaves `t` marked; no id leaves neither.
      const left = [...historyRequested].filter((asked) => !(id === undefined || id === asked) || !isFailed(asked));
      if (left.length < historyRequested.size) set({ historyRequested: new Set(left) });
    },
    // Prompts without an answer are handed back first, and the state is read only after that,
    // since those calls get the store and may write to it. Prompts of a pending start go above the
    // draft of a new session before the transcripts and marks are emptied.
    stopListening: () => {
      for (const record of Object.values(get().sessions)) returnUnansweredPrompts(store, record);
      const { sessions, pendingStartItems, changeDraft } = get();
      const started = pendingStartItems.map(({ content }) => content);
      if (started.length) changeDraft(null, (text) => joinPrompts(...started, text));
      set({
        sessions: Object.fromEntries(Object.entries(sessions).map(([id, record]) => [id, withoutTranscript(record)])),
        historyRequested: new Set(),
        ...NO_PENDING_START,
      });
    },
    setHistoryLoading: (id, historyLoading) =>
      updateSession(store, id, (record) => withFields(record, { historyLoading })),

    resolvePermissionRequest: (id, toolUseId) =>
      updateSession(store, id, (record) => ({
        ...record,
        messages: removeInterruptPlaceholder(record.messages, toolUseId),
        permissionRequests: record.permissionRequests.filter((request) => request.toolUseId !== toolUseId),
      })),

    // An unconfirmed prompt is also noted in `unheardPrompts`. Without a prompt the queue is
    // emptied, but the messages and the unheard prompts stay.
    setQueuedPrompt: (id, prompt) => {
      if (prompt && !prompt.confirmed) set({ unheardPrompts: withUnheard(get().unheardPrompts, id, prompt) });
      updateSession(store, id, (record) =>
        prompt
          ? {
              ...record,
              queuedPrompts: appendQueuedPrompt(record.queuedPrompts, prompt),
              messages: upsertLocalPromptPlaceholder(record.messages, prompt),
            }
          : { ...record, queuedPrompts: [] },
      );
    },
    removeQueuedPrompts: (id, queueItemIds) => {
      // Ids are compared as trimmed strings, and blank ones drop out: `[' 7 ', '', '7']` gives
      // just `7`.
      const ids = new Set(queueItemIds.map((queueItemId) => String(queueItemId).trim()).filter(Boolean));
      if (ids.size === 0) return;
      // An id left here would still count as on its way when the history is read, and its
      // placeholder would stay.
      set({ unheardPrompts: withoutUnheard(get().unheardPrompts, (queueItemId) => ids.has(queueItemId)) });
      updateSession(store, id, (record) => ({
        ...record,
        queuedPrompts: record.queuedPrompts.filter((prompt) => !ids.has(prompt.id)),
        messages: removeLocalPromptPlaceholders(record.messages, ids),
      }));
    },
  };
}
