/** Sessions come, change their status and go. */

import { isSessionActive } from '../../../../shared/types';
import { mayHoldUpPage } from '../held-up';
import { dropEmptyAssistantMessages } from '../message-order';
import { isAwaitedStart, startOf, withoutStart } from '../pending-start';
import { reconcileQueuedPrompts } from '../queue-check';
import { upsertLocalPromptPlaceholder } from '../queued-prompts';
import { isBegun, isStartHeld, latestOf, mayOpenByItself } from '../selection';
import { createSessionRecord, refreshFromStored, withFields } from '../session-record';
import { type EventHandlers, updateSession } from '../store-access';
import { interruptPendingTools, toolsAskedAbout } from '../tool-data';
import type { SessionState, Sessions } from '../types';
import { withoutUnheard } from '../unheard-prompts';
import { applySessionPatch, forgetSessionBuffers, stashSessionPatch } from '../waiting-events';

/** An open session that the list leaves out stays while there is something in it to lose. */
const isWorthKeeping = (record: SessionState): boolean =>
  record.status === 'running' ||
  record.historyLoading ||
  record.messages.length + record.queuedPrompts.length + record.permissionRequests.length > 0;

/**
 * Records are compared by reference, and the order of the keys doesn't count. The equal number of
 * ids catches a session that has gone: `{ a, b }` against `{ a }` differs although `a` is the
 * same.
 */
const isSameMap = (before: Sessions, after: Sessions): boolean => {
  const ids = Object.keys(after);
  return ids.length === Object.keys(before).length && ids.every((id) => before[id] === after[id]);
};

/** A session that comes back begins anew, so its transcript is asked for again. */
function withoutGone(historyRequested: ReadonlySet<string>, sessions: Sessions): ReadonlySet<string> {
  const left = [...historyRequested].filter((id) => sessions[id]);
  // Where nothing has gone the given set itself is returned, so that its reference stays the same.
  return left.length < historyRequested.size ? new Set(left) : historyRequested;
}

/**
 * Handlers that bring sessions in write the records first, replay the buffered events next, and
 * then read the state anew to choose what to open, as the replay may have changed it.
 */
export const lifecycleEvents: EventHandlers = {
  'session.created': (store, { session, queueItemId }) => {
    const before = store.get();
    const { sessions } = before;
    // Has to be judged on the state before the write, since the same write takes the pending start
    // out.
    const started = startOf(before, queueItemId);
    const isAwaited = isAwaitedStart(before, started);
    const record = refreshFromStored(sessions[session.id], session);
    // The prompt of the start enters the transcript as a placeholder in the very update that
    // removes it from the pending ones, so at no time is it in neither place.
    store.set({
      sessions: {
        ...sessions,
        [session.id]: started
          ? { ...record, messages: upsertLocalPromptPlaceholder(record.messages, started) }
          : record,
      },
      sessionsLoaded: true,
      ...(started ? withoutStart(before, started) : {}),
      ...(isAwaited || (isBegun(session) && !isStartHeld(before))
        ? { showStartModal: false, startCardOpened: false }
        : {}),
    });
    // Only now: before the write the session wasn't in the store, and its waiting events would
    // have been buffered again.
    store.replayBufferedEvents(session.id);
    const now = store.get();
    // An awaited session opens only if the user has opened no other one meanwhile, and takes the
    // text in view along. Any other must have begun, and opens only where `mayOpenByItself` allows
    // it.
    if (isAwaited ? !now.activeSessionId : isBegun(session) && mayOpenByItself(now)) {
      now.setActiveSessionId(session.id, { withDraft: isAwaited });
    }
  },

  'session.list': (store, { sessions: listed, isFirst, isPart, error = null }) => {
    const before = store.get();
    // On a computer that is new to the user the sessions are still on their way.
    if (isPart && (!before.sessionsLoaded || before.sessionListError)) return;
    // Begins empty, so whatever the list leaves out is dropped, apart from the open session if it
    // is worth keeping.
    const sessions: Sessions = {};
    for (const stored of listed) sessions[stored.id] = refreshFromStored(before.sessions[stored.id], stored);
    // Used both to choose a session to open and to decide on the start modal. With none here, and
    // no open session left, the modal shows, unless a start is held.
    const begun = listed.filter((session) => isBegun(session) && !mayHoldUpPage(session.id));
    // A kept list doesn't tell main threads from others yet.
    const asked = begun.filter(({ lastPrompt }) => lastPrompt);
    const active = before.sessions[before.activeSessionId ?? ''];
    if (active && !sessions[active.id] && isWorthKeeping(active)) sessions[active.id] = active;

    // An unchanged map keeps its old reference, so a repeated list doesn't look like a change. A
    // first list leaves the error of an earlier one in place and says that more sessions are
    // coming.
    store.set({
      sessions: isSameMap(before.sessions, sessions) ? before.sessions : sessions,
      historyRequested: withoutGone(before.historyRequested, sessions),
      sessionsLoaded: true,
      sessionsComing: isFirst === true,
      sessionListError: isFirst ? before.sessionListError : error,
      ...(isStartHeld(before) ? {} : { showStartModal: begun.length === 0 && !(active && sessions[active.id]) }),
    });
    for (const { id } of listed) store.replayBufferedEvents(id);

    const now = store.get();
    const isActiveGone = now.activeSessionId && !now.sessions[now.activeSessionId];
    // The text in view moves to the start of a new session; otherwise it would be filed under the
    // session that was open.
    if (isActiveGone || listed.length === 0) now.setActiveSessionId(null, { withDraft: true });
    else if (!before.activeSessionId && mayOpenByItself(now)) {
      // Sessions with a last prompt go first, and all that have begun are taken only where none
      // has one. Without either time a session counts as 0.
      const latest = latestOf(
        [...(asked.length ? asked : begun)].reverse(),
        ({ updatedAt, createdAt }) => updatedAt ?? createdAt ?? 0,
      );
      now.setActiveSessionId(latest?.id ?? null);
    }
  },

  'session.default-ready': (store, { sessionId, agentSlug, title, cwd, workspaceId }) => {
    const { sessions } = store.get();
    const held = sessions[sessionId];
    const now = Date.now();
    // An empty title keeps the held one, while directory and workspace are kept only if the event
    // doesn't give them. A new record also goes through `applySessionPatch`, the counterpart of
    // `stashSessionPatch`, which the handlers below use for sessions not yet held.
    const record = held
      ? withFields(held, {
          isDefaultThread: true,
          title: title || held.title,
          agentSlug,
          cwd: cwd ?? held.cwd,
          workspaceId: workspaceId ?? held.workspaceId,
        })
      : applySessionPatch({
          ...createSessionRecord(sessionId),
          title: title || 'Main',
          isDefaultThread: true,
          agentSlug,
          cwd,
          workspaceId,
          createdAt: now,
          updatedAt: now,
        });
    store.set({ sessions: { ...sessions, [sessionId]: record } });
    if (!held) store.replayBufferedEvents(sessionId);
    // Opening a session hides the start modal, so a start that is held must be noticed before
    // that.
    if (isStartHeld(store.get())) return;
    store.get().setActiveSessionId(sessionId);
    store.set({ activeTab: 'conversations' });
  },

  'session.deleted': (store, { sessionId }) => {
    // Comes before the check below, as events may be waiting for a session that never got into the
    // store.
    forgetSessionBuffers(sessionId);
    const { sessions, activeSessionId, historyRequested, ...state } = store.get();
    if (!sessions[sessionId]) return;
    const { [sessionId]: _gone, ...left } = sessions;
    const remaining = Object.values(left);
    // With sessions left, the modal stays only if it was opened through `setShowStartModal`; one
    // that a list brought up goes away.
    store.set({
      sessions: left,
      historyRequested: withoutGone(historyRequested, left),
      showStartModal: remaining.length === 0 || (state.showStartModal && state.startCardOpened),
    });
    if (activeSessionId === sessionId) {
      // What the user is writing was meant for the session that has gone, so no other one gets it.
      const isWriting = state.prompt.trim() !== '';
      const next = isWriting ? undefined : latestOf(remaining);
      state.setActiveSessionId(next?.id ?? null, { withDraft: isWriting });
    }
    store.set({
      unheardPrompts: withoutUnheard(store.get().unheardPrompts, (_, left) => left.sessionId === sessionId),
    });
    // Must follow the switch: while the id is still the active one, `changeDraft` would empty the
    // prompt in view instead of the draft stored for the session.
    state.changeDraft(sessionId, () => '');
    state.changeAttachments(sessionId, () => []);
  },

  'session.unavailable': (store, { sessionId, message }) => {
    const fields = {
      status: 'idle' as const,
      unavailable: true,
      unavailableMessage: message,
      updatedAt: Date.now(),
    };
    // For a session not held yet the fields are put by, so that the news isn't lost.
    if (store.get().sessions[sessionId]) updateSession(store, sessionId, (record) => ({ ...record, ...fields }));
    else stashSessionPatch(sessionId, fields);
  },

  'session.status': (store, payload) => {
    const { sessionId, status, reason } = payload;
    const before = store.get().sessions[sessionId];
    // A run that fails like the one before it has failed anew; the same failure may be told twice.
    const isToldAgain = before?.status === 'error' && before.error === payload.error;
    // An id from the service comes first. Without one, "timeout" told twice in a row keeps its
    // first id, but after a `running` in between it gets a new one, because the status before is
    // no longer `error`.
    const failure =
      status === 'error'
        ? {
            error: payload.error,
            errorEventId: payload.errorEventId ?? (isToldAgain ? before.errorEventId : crypto.randomUUID()),
          }
        : { error: undefined, errorEventId: undefined };
    if (!before) {
      const { permissionMode, updatedAt } = payload;
      stashSessionPatch(sessionId, { status, permissionMode, updatedAt, ...failure });
      return;
    }

    // A suspended run is idle but not at rest: its pending tools aren't interrupted, and no end of
    // the turn is noted.
    const hasEnded = status === 'error' || status === 'completed';
    const isSuspended = status === 'idle' && reason === 'execution_suspended';
    const isAtRest = !isSuspended && (status === 'idle' || hasEnded);
    // A list may have told already that the run is over; a question that is open then still waits.
    const waiting = before.status === 'running' ? [] : toolsAskedAbout(before);
    // Fields the event leaves out keep their value. The queue is emptied only on `completed`;
    // after an error it stays. The end of the turn is stamped only when an active status gives way
    // to rest.
    updateSession(store, sessionId, (record) =>
      withFields(record, {
        status,
        title: payload.title ?? record.title,
        isDefaultThread: payload.isDefaultThread ?? record.isDefaultThread,
        cwd: payload.cwd ?? record.cwd,
        workspaceId: payload.workspaceId ?? record.workspaceId,
        agentSlug: payload.agentSlug ?? record.agentSlug,
        permissionMode: payload.permissionMode ?? record.permissionMode,
        updatedAt: payload.updatedAt ?? record.updatedAt,
        ...failure,
        // A transcript that couldn't be loaded is still missing, whatever the agent does.
        ...(record.hydrated || status === 'error' ? {} : { error: record.historyError }),
        unavailable: false,
        unavailableMessage: undefined,
        messages: hasEnded ? dropEmptyAssistantMessages(record.messages) : record.messages,
        toolData: isAtRest ? interruptPendingTools(record.toolData, waiting) : record.toolData,
        queuedPrompts: status === 'completed' && record.queuedPrompts.length ? [] : record.queuedPrompts,
        executionPhase: undefined,
        ...(isAtRest && isSessionActive(before.status) ? { turnEndedAt: Date.now() } : {}),
      }),
    );
    // Goes by the queue as it was before the update, and isn't waited for.
    if (status === 'idle' && before.queuedPrompts.length) void reconcileQueuedPrompts(sessionId, store);
  },

  'session.execution-phase': (store, { sessionId, phase, workspaceCount }) =>
    updateSession(store, sessionId, (record) => ({
      ...record,
      executionPhase: phase ? { type: phase, workspaceCount: Math.max(1, workspaceCount ?? 1) } : undefined,
    })),
};
