/** What the page is told of a followed thread. */
import { reportHandled } from '../../../shared/report-handled';
import { convertEventToMessage } from '../event-transformer';
import { broadcast } from '../session-hub/broadcast';
import * as hub from '../session-hub/events';
import { currentSessionStore } from '../session-runtime';
import type { ExecutingSessionCallbacks, SubscriptionError } from './types';
import { handleSpawnWorkspaceEvent } from './wake';

/** For subscriptions that start by themselves. The label names their origin in the log. */
export function buildExecutingSessionCallbacks(label: string): ExecutingSessionCallbacks {
  const { onNotificationError: _announcedAtTheEnd, ...callbacks } = allCallbacks(label);
  return callbacks;
}

/** For a turn that was sent, or a question that was answered, from here. */
export const buildTurnCallbacks = (): ExecutingSessionCallbacks => allCallbacks('runner-fallback');

/** For a thread that stays followed: the page looks after its queue when the session turns idle. */
export function buildThreadCallbacks(): ExecutingSessionCallbacks {
  const { onUserMessagePendingCleared: _leftToThePage, ...callbacks } = allCallbacks('session.subscribe-thread');
  return callbacks;
}

const allCallbacks = (label: string): ExecutingSessionCallbacks => ({
  onMessage: hub.broadcastStreamMessage,
  onStatusChange: hub.broadcastSessionStatus,
  onError: (sessionId, error) => emitSubscriptionError(label, sessionId, error),
  onPermissionRequest: (sessionId, toolUseId, toolName, input, kind, toolCallId) =>
    hub.broadcastPermissionRequest(sessionId, toolUseId, toolName, input, undefined, kind, toolCallId),
  onPermissionDismissed: (sessionId, toolUseId) =>
    toolUseId
      ? hub.broadcastPermissionRequestDismissed(sessionId, toolUseId)
      : hub.broadcastPermissionDismissed(sessionId),
  onPermissionModeChanged: (sessionId, permissionMode) =>
    broadcast({ type: 'permission.mode', payload: { sessionId, permissionMode } }),
  onExecutionPhase: hub.broadcastSessionExecutionPhase,
  onNotificationError: (sessionId, { message, code }) =>
    broadcast({ type: 'runner.error', payload: { sessionId, message, code } }),
  onSpawnWorkspace: (sessionId, event) => {
    console.log(`[${label}] Spawning workspace: ${event.workspace_id} at ${event.path}`);
    handleSpawnWorkspaceEvent(event, { sessionId }).catch((error) => {
      reportHandled(error, 'desktop/src/main/libs/subscriptions/callbacks:1');
      console.error(`[${label}] Failed to spawn workspace:`, error);
    });
  },
  onA2AConversationUpdated: hub.broadcastA2AConversationUpdated,
  onUserMessagePending: hub.broadcastUserMessagePending,
  onUserMessagePendingCleared: hub.broadcastUserMessagePendingCleared,
  onUserMessage: (
    sessionId,
    content,
    eventId,
    queueItemId,
    senderName,
    channel,
    authorRole,
    resources,
    taskMetadata,
    seq,
  ) => {
    const data = {
      id: eventId,
      seq,
      content,
      queue_item_id: queueItemId,
      sender_name: senderName,
      channel,
      author_role: authorRole,
      resources: resources?.length ? resources : undefined,
      task_metadata: taskMetadata,
    };
    // The same entry as in the history, also where it has files alone.
    const message = convertEventToMessage({ type: 'user_message', data });
    if (message?.type !== 'user_prompt' || !hub.broadcastStreamMessage(sessionId, message)) return;
    currentSessionStore()?.notePrompt(sessionId, message.prompt);
    hub.broadcastUserPrompt(sessionId, message.prompt, message.queue_item_id);
  },
  onToolCallProgress: hub.broadcastToolProgress,
  onLocalAgentEvent: hub.broadcastLocalAgentEvent,
  onPanelUpdate: (sessionId, tabs, targetClientId, selectTabId) => {
    if (!Array.isArray(tabs)) return;
    currentSessionStore()?.savePanelTabs(sessionId, tabs, targetClientId);
    broadcast({ type: 'panel.update', payload: { sessionId, tabs, targetClientId, selectTabId } });
  },
  onPanelQuery: (sessionId, threadId, requestId, targetClientId) =>
    broadcast({ type: 'panel.query', payload: { requestId, threadId: threadId || sessionId, targetClientId } }),
});

/** Connections that end like this are taken up again without a word. */
const BENIGN_TRANSPORT_ERROR_PATTERNS =
  /\b(terminated|the operation was aborted|aborted|body stream already read|premature close|socket hang up)\b/i;

/** The page clears an error with the next idle status, so that status goes first. */
export function emitSubscriptionError(label: string, sessionId: string, error: SubscriptionError): void {
  const { kind, message } = error;
  console.error(`[${label}] ${sessionId} error:`, error);
  if (kind === 'transport') {
    // The agent works on: only the way to it is broken, and the session stays as it is.
    if (BENIGN_TRANSPORT_ERROR_PATTERNS.test(message)) {
      console.info(`[${label}] ${sessionId} suppressed benign transport error: ${message}`);
      return;
    }
  } else {
    hub.broadcastSessionStatus(sessionId, 'idle');
  }
  if (kind === 'unavailable') hub.broadcastSessionUnavailable(sessionId, message);
  else broadcast({ type: 'runner.error', payload: { sessionId, message } });
}
