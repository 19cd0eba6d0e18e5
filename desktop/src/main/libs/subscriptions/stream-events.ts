/**
 * What each event of a thread's stream does here. This table alone knows the names of the events and what their data
 * hold; one that it doesn't name is read and dropped.
 */
import { randomUUID } from 'node:crypto';
import { reportHandled } from '../../../shared/report-handled';
import type { PanelTab, PermissionMode, PromptResource } from '../../../shared/types';
import { inBackground } from '../background';
import { convertEventToMessage, isTranscriptError } from '../event-transformer';
import { clearSessionActivity, markSessionActivity, type Subscription } from '../followed-sessions';
import { hydratePendingInterrupt } from '../pending-interrupts';
import { broadcast, report, settleQuestion } from '../session-hub';
import * as hub from '../session-hub/events';
import { VALID_PERMISSION_MODES } from '../valid-permission-mode';
import { applyPermissionMode } from './thread-permission-mode';
import { handleSpawnWorkspaceEvent, type SpawnWorkspaceEvent } from './workspace-wake';

/**
 * Nothing has checked these fields: each handler narrows them with `text`, converts them or casts
 * them where it reads them.
 */
type Data = Record<string, unknown>;
type StreamEvent = (subscription: Subscription, data: Data, type: string) => void;

/**
 * An empty string counts as missing, so that a `??` behind it falls back; an empty `thread_id` in
 * `panel_query` gives the session's own id.
 */
const text = (value: unknown): string | undefined => (typeof value === 'string' && value ? value : undefined);

/** A part of the transcript: kept, and shown. */
const say: StreamEvent = ({ store, sessionId }, data, type) => {
  // An event that converts to nothing is neither stored nor shown.
  const message = convertEventToMessage({ type, data });
  if (!message) return;
  try {
    store.recordMessage(sessionId, message);
  } catch (error) {
    // The cache is a copy; the page still gets what the agent says.
    reportHandled(error);
    console.error(`[startup-sync] Failed to store a message of ${sessionId}:`, error);
  }
  hub.broadcastStreamMessage(sessionId, message);
};

/**
 * A piece without content is dropped before it can become an empty message.
 */
const sayWritten: StreamEvent = (subscription, data, type) => {
  if (data.content) say(subscription, data, type);
};

/**
 * Settles the question first, so that this happens even when `say` finds no message in the event
 * and returns early.
 */
const sayAndSettle: StreamEvent = (subscription, data, type) => {
  settleQuestion(subscription.store, subscription.sessionId, { type, data });
  say(subscription, data, type);
};

/**
 * Makes the handler for both ways a turn stops. Two ends in a row report once: the first sets
 * `isAtRest`, the second returns at the check, and only a sign of life in `dispatchSSEEvent`
 * clears the flag again.
 */
const end =
  (turn: 'suspended' | 'over'): StreamEvent =>
  (subscription) => {
    // Behind the markers may lie the end of the execution before.
    if (subscription.isAtRest) return;
    const { store, sessionId } = subscription;
    subscription.isAtRest = true;
    // `readStream` adds one for each stream it opens; an end that counts shows that this one was
    // not silent.
    subscription.silentStreams = 0;
    clearSessionActivity(sessionId);
    report(store, sessionId, { type: 'ended', turn });
  };

/** Any of these shows that an execution is under way. */
const signsOfLife: Record<string, StreamEvent> = {
  session_start: ({ store, sessionId }) => void report(store, sessionId, { type: 'began' }),
  user_message: say,
  user_message_pending: ({ sessionId }, data) =>
    hub.broadcastUserMessagePending(
      sessionId,
      text(data.content),
      text(data.queue_item_id),
      data.resources as PromptResource[] | undefined,
    ),
  assistant_message: sayWritten,
  message_chunk: sayWritten,
  tool_calls: say,
  tool_call_result: sayAndSettle,
  tool_call_progress: ({ sessionId }, { tool_call_id, content, id }) =>
    hub.broadcastToolProgress(sessionId, tool_call_id as string, content as string, id as string),
  // An error that belongs to the transcript is stored and shown like a message. Any other is only
  // broadcast as a notice, and one whose text is blank after trimming is dropped.
  error: (subscription, data, type) => {
    if (isTranscriptError(data)) return say(subscription, data, type);
    const message = String(data.error ?? '').trim();
    const code = String(data.code ?? '').trim() || undefined;
    const { sessionId } = subscription;
    if (message) broadcast({ type: 'runner.error', payload: { sessionId, message, code } });
  },
  interrupt: ask,
  interrupt_response: sayAndSettle,
  // Settles the question but, unlike `interrupt_response`, adds nothing to the transcript.
  interrupt_resolved: ({ store, sessionId }, data, type) => settleQuestion(store, sessionId, { type, data }),
  spawn_workspace: ({ sessionId }, data) => {
    const event = data as SpawnWorkspaceEvent;
    console.log(`[subscriptions] Spawning workspace: ${event.workspace_id} at ${event.path}`);
    // Not awaited, so the stream's next events are handled while the workspace starts. The promise
    // rejects when the wake fails, hence the text for the failure.
    inBackground(handleSpawnWorkspaceEvent(event, { sessionId }), '[subscriptions] Failed to spawn workspace:');
  },
  local_agent_event: ({ sessionId }, data) => hub.broadcastLocalAgentEvent(sessionId, data),
  a2a_conversation_updated: ({ sessionId }, data) =>
    hub.broadcastA2AConversationUpdated(
      sessionId,
      data.conversation_id as string,
      text(data.message_id),
      text(data.status),
    ),
  panel_update: ({ store, sessionId }, data) => {
    // Without a list the stored tabs stay as they are; an empty list passes and is saved.
    if (!Array.isArray(data.tabs)) return;
    const tabs = data.tabs as PanelTab[];
    const targetClientId = text(data.target_client_id);
    store.savePanelTabs(sessionId, tabs, targetClientId);
    const selectTabId = text(data.select_tab_id);
    broadcast({ type: 'panel.update', payload: { sessionId, tabs, targetClientId, selectTabId } });
  },
  panel_query: ({ sessionId }, data) =>
    broadcast({
      type: 'panel.query',
      payload: {
        requestId: data.request_id as string,
        threadId: text(data.thread_id) ?? sessionId,
        targetClientId: text(data.target_client_id),
      },
    }),
};

/**
 * Kept apart because these must not clear `isAtRest`. Were the two ends among the signs of life,
 * the flag would be false each time `end` looks at it, and a repeated end would be reported again.
 */
const otherEvents: Record<string, StreamEvent> = {
  execution_complete: end('over'),
  execution_suspended: end('suspended'),
  // Every phase but `waking_workspaces` is sent as null. A count that is missing or no number
  // becomes 0: `Number(undefined)` is NaN, and `NaN || 0` is 0.
  execution_phase: ({ sessionId }, { phase, workspace_count: count }) =>
    hub.broadcastSessionExecutionPhase(sessionId, phase === 'waking_workspaces' ? phase : null, Number(count) || 0),
  permission_mode_changed: (subscription, { thread_id: threadId, permission_mode: value }) => {
    const mode = VALID_PERMISSION_MODES.find((valid): valid is PermissionMode => valid === value);
    if (threadId !== subscription.sessionId || !mode) return;
    // Set before the mode is applied, so that a `refreshPermissionMode` still waiting for its
    // answer drops it instead of overwriting this one.
    subscription.knowsPermissionMode = true;
    applyPermissionMode(subscription, mode);
  },
};

/**
 * Puts a question to the user, unless it has been resolved already, as when a stream brings it a
 * second time. A question that comes without an id gets a random one, so a repeat of it cannot be
 * recognised.
 */
function ask(subscription: Subscription, data: Data, type: string): void {
  const { store, sessionId } = subscription;
  const session = store.getSession(sessionId);
  const toolUseId = data.id ? String(data.id) : randomUUID();
  if (!session || session.resolvedPermissionIds.has(toolUseId)) return;
  // The transcript, the pending entry and the page must all name the question by the same id, also
  // when it was made up here.
  const interrupt = { ...data, id: toolUseId };
  say(subscription, interrupt, type);
  // A blank id counts as none, but a usable one is passed on untrimmed, as the service wrote it.
  const toolCallId = text(data.tool_call_id)?.trim() ? (data.tool_call_id as string) : undefined;
  session.pendingPermissions.set(toolUseId, {
    toolUseId,
    toolCallId,
    eventId: toolUseId,
    asOf: store.nextMoment(),
  });
  // A silent question is in the transcript and pending by now; only the request to the page is
  // left out.
  if (data.silent) return;
  // Kept for a page that is loaded anew.
  hydratePendingInterrupt(store, sessionId, interrupt);
  const toolName = text(data.tool_name) ?? 'AskUserQuestion';
  hub.broadcastPermissionRequest(sessionId, toolUseId, toolName, interrupt, undefined, text(data.kind), toolCallId);
}

/** Does what an event means for the session that a stream belongs to. */
export function dispatchSSEEvent(subscription: Subscription, name: string, data: Data): void {
  // The name comes from the stream. A plain lookup would also find inherited members, so an event
  // called `toString` would run a function that is no handler.
  if (Object.hasOwn(signsOfLife, name)) {
    markSessionActivity(subscription.sessionId);
    // Cleared before the handler runs, so that the next end counts as the end of this execution.
    subscription.isAtRest = false;
    subscription.silentStreams = 0;
    signsOfLife[name]!(subscription, data, name);
  } else if (Object.hasOwn(otherEvents, name)) {
    otherEvents[name]!(subscription, data, name);
  }
}
