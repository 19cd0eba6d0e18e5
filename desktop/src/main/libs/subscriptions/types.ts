import type {
  ExecutionPhaseName,
  PanelTab,
  PermissionMode,
  PromptResource,
  SessionMessage,
  SessionStatus,
  SessionStatusReason,
} from '../../../shared/types';
import type { UserMessageFields } from '../execution-stream';

/** A request of the service to start the runtime of a workspace on this machine. */
export interface SpawnWorkspaceEvent {
  workspace_id?: string;
  path?: string;
  machine_id?: string;
  request_id?: string;
}

export interface SubscriptionError {
  message: string;
  /** The execution failed, the way to it failed, or the thread is gone. */
  kind: 'backend' | 'transport' | 'unavailable';
  eventId?: string;
}

/** What a subscription reports. An event whose member is missing is read and dropped. */
export interface ExecutingSessionCallbacks {
  onMessage(sessionId: string, message: SessionMessage): void;
  onStatusChange(sessionId: string, status: SessionStatus, reason?: SessionStatusReason): void;
  onError(sessionId: string, error: SubscriptionError): void;
  onPermissionRequest(
    sessionId: string,
    toolUseId: string,
    toolName: string,
    input: Record<string, unknown>,
    kind?: string,
    toolCallId?: string,
  ): void;
  /** Without an id every open request of the session is dismissed. */
  onPermissionDismissed(sessionId: string, toolUseId?: string): void;
  onPermissionModeChanged?(sessionId: string, mode: PermissionMode): void;
  onExecutionPhase?(sessionId: string, phase: ExecutionPhaseName | null, workspaceCount: number): void;
  onNotificationError?(sessionId: string, error: { message: string; code?: string }): void;
  onSpawnWorkspace?(sessionId: string, event: SpawnWorkspaceEvent): void;
  onA2AConversationUpdated?(sessionId: string, conversationId: string, messageId?: string, status?: string): void;
  onUserMessagePending?(sessionId: string, content: string, queueItemId?: string, resources?: PromptResource[]): void;
  onUserMessagePendingCleared?(sessionId: string): void;
  onUserMessage?(sessionId: string, ...message: UserMessageFields): void;
  onToolCallProgress?(sessionId: string, toolCallId: string, content: string, eventId: string): void;
  onLocalAgentEvent?(sessionId: string, record: Record<string, unknown>): void;
  onPanelUpdate?(sessionId: string, tabs: PanelTab[], targetClientId?: string, selectTabId?: string): void;
  onPanelQuery?(sessionId: string, threadId: string, requestId: string, targetClientId?: string): void;
}
