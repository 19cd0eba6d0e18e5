/** What each event of an execution does: to the session's permission requests, and to the caller's callbacks. */
import { randomUUID } from 'node:crypto';
import type { PanelTab, PromptResource, SessionMessage } from '../../../shared/types';
import type { InterruptRecord } from '../backend-client';
import { convertEventToMessage, isTranscriptError } from '../event-transformer';
import {
  findPendingPermission,
  type PendingPermission,
  type PendingPermissions,
  recordResolvedPermission,
} from './pending-permissions';

/**
 * The members are all optional because the event is passed on as it came, without a check at run
 * time.
 */
export interface SpawnWorkspaceEvent extends Record<string, unknown> {
  workspace_id?: string;
  path?: string;
  machine_id?: string;
  request_id?: string;
}

/** An event of an agent session that a local runtime runs on behalf of the thread. */
export interface LocalAgentStreamEvent extends Record<string, unknown> {
  event_id?: string;
  session_id?: string;
  workspace?: string;
  acp_session_id?: string;
  agent?: string;
  cwd?: string;
  event?: Record<string, unknown>;
}

/** A prompt as the stream tells of it. */
export type UserMessageFields = [
  content: string,
  eventId: string,
  queueItemId?: string,
  senderName?: string,
  channel?: string,
  authorRole?: string,
  resources?: PromptResource[],
  taskMetadata?: Record<string, unknown>,
  seq?: number,
];

/** An event whose callback is missing is read and dropped. */
export interface ExecutionStreamCallbacks {
  /** The session's own map; the handlers keep it up to date. */
  pendingPermissions: PendingPermissions;
  /**
   * Shared with the caller and added to in place. Without it, an interrupt that arrives again
   * after being settled is asked again.
   */
  resolvedPermissionIds?: Set<string>;
  onMessage: (message: SessionMessage) => void;
  /** `input` is the whole interrupt record as the service wrote it. */
  onPermissionRequest: (
    toolUseId: string,
    toolName: string,
    input: InterruptRecord,
    kind: string,
    toolCallId?: string,
  ) => void;
  /**
   * Called only for a request that was found in `pendingPermissions`, after it has been removed
   * there.
   */
  onPermissionDismissed: (toolUseId: string) => void;
  /**
   * Gets trimmed text that is never empty; an error event without usable text causes no call.
   */
  onNotificationError?: (error: { message: string; code?: string }) => void;
  onThreadId?: (threadId: string) => void;
  onExecutionComplete?: (threadId: string) => void;
  onExecutionSuspended?: (threadId: string) => void;
  onExecutionPhase?: (phase: string | undefined, workspaceCount: number) => void;
  onSpawnWorkspace?: (event: SpawnWorkspaceEvent) => void;
  onA2AConversationUpdated?: (conversationId: string, messageId?: string, status?: string) => void;
  onUserMessagePending?: (content: string, queueItemId?: string, resources?: PromptResource[]) => void;
  onUserMessage?: (...message: UserMessageFields) => void;
  onToolCallProgress?: (toolCallId: string, content: string, eventId: string) => void;
  onPanelUpdate?: (tabs: PanelTab[], targetClientId?: string, selectTabId?: string) => void;
  onPanelQuery?: (threadId: string, requestId: string, targetClientId?: string) => void;
  onUIControlCommand?: (
    threadId: string,
    requestId: string,
    action: string,
    scope?: string,
    params?: unknown,
    targetClientId?: string,
  ) => void;
  onPtyData?: (ptyId: string, data: string) => void;
  onPtyExit?: (ptyId: string, exitCode?: number, signal?: number | string) => void;
  onLocalAgentEvent?: (event: LocalAgentStreamEvent) => void;
  onPermissionModeChanged?: (threadId: string, permissionMode: string) => void;
}

type Data = Record<string, unknown>;
type Handler = (data: Data) => void;
/**
 * Partial because `fields` gives undefined for a missing callback: the key is then present but has
 * no handler.
 */
export type ExecutionStreamHandlers = Partial<Record<string, Handler>>;

/** Hands an event to its handler; one without is dropped. */
export function dispatchSSEEvent(name: string, data: unknown, handlers: ExecutionStreamHandlers): void {
  // The name comes from the stream. The own-key test keeps a name such as "constructor" from
  // reaching what objects inherit, and the optional call covers keys whose handler is undefined.
  if (Object.hasOwn(handlers, name)) handlers[name]?.(data as Data);
}

/** The handlers of one stream. */
export function createSSEHandlers(callbacks: ExecutionStreamCallbacks): ExecutionStreamHandlers {
  const { pendingPermissions, resolvedPermissionIds } = callbacks;
  // Belongs to this set of handlers, so a new set reports its thread id afresh.
  let started = false;

  // Builds a handler that sends the event through the transformer. A null result, meaning nothing
  // to show, ends there without a callback.
  const pass =
    (type: string): Handler =>
    (data) => {
      const message = convertEventToMessage({ type, data });
      if (message) callbacks.onMessage(message);
    };

  // Drops events without content before they are transformed, so one that has only
  // `reasoning_content` or a `finish_reason` gives no message.
  const passText =
    (type: string): Handler =>
    (data) => {
      if (data.content) pass(type)(data);
    };

  // Takes undefined so that callers can pass a lookup result directly. The id is recorded and
  // removed from the map before the callback runs, so a callback that looks at the map finds the
  // request already gone.
  const dismiss = (permission: PendingPermission | undefined): void => {
    if (!permission) return;
    recordResolvedPermission(resolvedPermissionIds, permission.toolUseId);
    pendingPermissions.delete(permission.toolUseId);
    callbacks.onPermissionDismissed(permission.toolUseId);
  };

  return {
    session_start: (data) => {
      // Later starts in the same stream are ignored, so the thread id is reported at most once.
      if (started) return;
      started = true;
      callbacks.onThreadId?.(data.thread_id as string);
    },
    execution_complete: fields(callbacks.onExecutionComplete, 'thread_id'),
    execution_suspended: fields(callbacks.onExecutionSuspended, 'thread_id'),
    // A count that is missing or not numeric becomes 0, while "3" becomes 3.
    execution_phase: (data) =>
      callbacks.onExecutionPhase?.(data.phase as string | undefined, Number(data.workspace_count) || 0),

    user_message: fields(
      callbacks.onUserMessage,
      'content',
      'id',
      'queue_item_id',
      'sender_name',
      'channel',
      'author_role',
      'resources',
      'task_metadata',
      'seq',
    ),
    user_message_pending: fields(callbacks.onUserMessagePending, 'content', 'queue_item_id', 'resources'),
    assistant_message: passText('assistant_message'),
    message_chunk: passText('message_chunk'),
    tool_calls: pass('tool_calls'),
    tool_call_progress: fields(callbacks.onToolCallProgress, 'tool_call_id', 'content', 'id'),
    // A result for a tool call settles the question asked about it. The dismissal goes out before
    // the result's own message; a result with no pending question just passes through.
    tool_call_result: (data) => {
      dismiss(findPendingPermission(pendingPermissions, data.tool_call_id));
      pass('tool_call_result')(data);
    },
    error: (data) => {
      // Transcript errors become messages and stop here, so the same error is not also raised as a
      // notification.
      if (isTranscriptError(data)) return pass('error')(data);
      const message = trimmed(data.error);
      const code = trimmed(data.code);
      // " broke " is reported as "broke". A blank code is left out of the object altogether.
      if (message) callbacks.onNotificationError?.({ message, ...(code && { code }) });
    },

    interrupt: (data) => {
      // Fixed at the start because the message, the request and the map entry must all use the
      // same id, including when it has to be made up.
      const toolUseId = data.id ? String(data.id) : randomUUID();
      // An interrupt that was already settled may come again when events are repeated. It is
      // skipped whole: no message, no request, no map entry.
      if (resolvedPermissionIds?.has(toolUseId)) return;
      // Writes the id into a copy. Otherwise the transformer would choose its own for an event
      // without one, and the transcript entry could not be matched to the request.
      const interrupt: InterruptRecord = { ...data, id: toolUseId };
      pass('interrupt')(interrupt);
      // Blank text counts as no tool call id. Other text is kept exactly as sent, without
      // trimming, so that it still equals the id in a later result.
      const toolCallId =
        typeof data.tool_call_id === 'string' && data.tool_call_id.trim() ? data.tool_call_id : undefined;
      // A silent interrupt skips only the request to the user. It still appears in the transcript
      // and is still pending, so its later resolution reaches `dismiss`.
      if (!data.silent) {
        const { tool_name: toolName, kind } = interrupt;
        callbacks.onPermissionRequest(
          toolUseId,
          toolName || 'AskUserQuestion',
          interrupt,
          kind || 'interrupt',
          toolCallId,
        );
      }
      // Set after the callbacks, so the map does not hold this request yet while they run. The
      // same id coming again replaces the earlier entry.
      pendingPermissions.set(toolUseId, { toolUseId, toolCallId, eventId: toolUseId });
    },
    // The response is added to the transcript whether or not its question is still pending. The
    // lookup goes straight by map key, so an id that is not text dismisses nothing.
    interrupt_response: (data) => {
      pass('interrupt_response')(data);
      if (typeof data.id === 'string') dismiss(pendingPermissions.get(data.id));
    },
    interrupt_resolved: (data) => {
      // `interrupt_id` comes first because `id` may be that of the resolving event itself; it
      // serves only when the former is missing or empty.
      const id = (data.interrupt_id || data.id) as string | undefined;
      // Recorded even when nothing is pending, so that an interrupt which arrives after its own
      // resolution is skipped.
      recordResolvedPermission(resolvedPermissionIds, id);
      // Falls back to the tool call when the id finds nothing. `dismiss` then records the id of
      // the request it found, which can differ from the one recorded above.
      dismiss(
        findPendingPermission(pendingPermissions, id) ?? findPendingPermission(pendingPermissions, data.tool_call_id),
      );
    },

    // Gets the whole event, not chosen members. The callback is looked up when the event arrives,
    // whereas `fields` takes it once, when the handlers are created.
    spawn_workspace: (data) => callbacks.onSpawnWorkspace?.(data),
    local_agent_event: (data) => callbacks.onLocalAgentEvent?.(data),
    a2a_conversation_updated: fields(callbacks.onA2AConversationUpdated, 'conversation_id', 'message_id', 'status'),
    permission_mode_changed: fields(callbacks.onPermissionModeChanged, 'thread_id', 'permission_mode'),
    panel_update: fields(callbacks.onPanelUpdate, 'tabs', 'target_client_id', 'select_tab_id'),
    panel_query: fields(callbacks.onPanelQuery, 'thread_id', 'request_id', 'target_client_id'),
    ui_control_command: fields(
      callbacks.onUIControlCommand,
      'thread_id',
      'request_id',
      'action',
      'scope',
      'params',
      'target_client_id',
    ),
    pty_data: fields(callbacks.onPtyData, 'pty_id', 'data'),
    pty_exit: fields(callbacks.onPtyExit, 'pty_id', 'exit_code', 'signal'),
  };
}

/**
 * Other types become text first, so a numeric code 42 gives "42". Missing and null both give the
 * empty string.
 */
const trimmed = (value: unknown): string => (value === undefined || value === null ? '' : String(value).trim());

/** Calls back with the named members of the event, in this order. */
function fields<Args extends unknown[]>(
  callback: ((...args: Args) => void) | undefined,
  ...names: { [Index in keyof Args]: string }
): Handler | undefined {
  // Values are neither checked nor converted, and a missing member arrives as undefined in its
  // place. A `pty_exit` with pty_id "p" and exit_code 0 calls back with "p", 0 and undefined.
  return callback && ((data) => callback(...((names as string[]).map((name) => data[name]) as Args)));
}
