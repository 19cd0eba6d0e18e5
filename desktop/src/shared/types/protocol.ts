/**
 * What the page and the back end say to each other about sessions: client events go one way,
 * server events the other. A field without a value is left out of the JSON text.
 */
import type {
  PanelTab,
  PanelTabsByClient,
  PermissionMode,
  PromptResource,
  SessionMessage,
  SessionStatus,
  SessionStatusReason,
  StoredSession,
} from './session';
import type { WorkspaceListEntry } from './workspace';

export interface PermissionRequest {
  sessionId: string;
  /** Id of the request; the answer names it. */
  toolUseId: string;
  toolName: string;
  /** The whole interrupt record as the service wrote it. */
  input: Record<string, unknown>;
  questions?: unknown[];
  kind: string;
  toolCallId?: string;
}

export interface PermissionAnswer {
  header: string;
  label?: string;
  labels?: string[];
  message?: string;
}

export interface PermissionResult {
  behavior: 'allow' | 'deny';
  updatedInput?: { answers?: PermissionAnswer[]; cancel?: boolean } & Record<string, unknown>;
  message?: string;
}

/** One event of an agent session that a local runtime runs on behalf of a thread. */
export interface LocalAgentEvent {
  eventId?: string;
  sessionId: string;
  workspace?: string;
  localSessionId: string;
  acpSessionId?: string;
  agent?: string;
  cwd?: string;
  event: Record<string, unknown> & { type?: string };
}

export interface DealUpdate {
  dealId: string;
  state?: string;
  updatedAt?: string;
  conversationIds: string[];
  threadIds: string[];
}

export interface ContentChangedEvent {
  sessionId: string;
  workspaceIds: string[];
  tabs: string[];
  paths: string[];
}

export interface AdHocPanelTab {
  id: string;
  label: string;
  type: string;
  path?: string;
}

interface PromptFields {
  queueItemId?: string;
  resources?: PromptResource[];
  actionId?: string;
}

export interface ClientEventPayloads {
  'session.list': undefined;
  'session.history': { sessionId: string; beforeSeq?: number; limit?: number };
  'session.start': PromptFields & {
    agentSlug: string;
    prompt: string;
    cwd?: string;
    workspaceId?: string;
    allowedTools?: string;
    permissionMode?: PermissionMode;
  };
  'session.continue': PromptFields & { sessionId: string; prompt: string };
  'session.stop': { sessionId: string };
  'session.delete': { sessionId: string };
  'permission.mode': { sessionId: string; permissionMode: PermissionMode };
  /** The user begins to write: what the composer says of the mode should be what the service has. */
  'permission.mode.check': { sessionId: string };
  'session.ensure-default': { agentSlug: string };
  'session.subscribe-thread': { threadId: string; agentSlug: string };
  'workspace.list': undefined;
  'workspace.ensure-user-root': undefined;
  'workspace.select': { sessionId: string; workspaceId: string; path?: string };
  'workspace.kill': { workspaceId: string };
  'workspace.kill-all': undefined;
  'ui.ready': undefined;
  'permission.response': { sessionId: string; toolUseId: string; result: PermissionResult };
  'panel.response': { requestId: string; threadId: string; llmTabs: PanelTab[]; adhocTabs: AdHocPanelTab[] };
}

/** In `reconnecting` the agent may be at work, but the service can't be reached. */
export type ExecutionPhaseName = 'waking_workspaces' | 'reconnecting';

export interface ServerEventPayloads {
  /**
   * `isFirst`: the service has not been asked yet, so more may come. `isPart`: more will come, as nothing was kept
   * here. `error`: it could not hand out its list, and is asked again.
   */
  'session.list': { sessions: StoredSession[]; isFirst?: boolean; isPart?: boolean; error?: string };
  /** `queueItemId` is that of the start which made the session, when this client started it. */
  'session.created': { session: StoredSession; queueItemId?: string };
  /** `beforeSeq` is what an older page was asked for with. */
  'session.history': {
    sessionId: string;
    beforeSeq?: number;
    status: SessionStatus;
    messages: SessionMessage[];
    panelTabs?: PanelTabsByClient;
    nextBeforeSeq: number | null;
    hasMore: boolean;
    source: 'hydrate' | 'pagination';
    mode: 'replace' | 'prepend';
  };
  'session.history_error': { sessionId: string; message: string; beforeSeq?: number };
  'session.status': {
    sessionId: string;
    status: SessionStatus;
    title?: string;
    isDefaultThread?: boolean;
    cwd?: string;
    workspaceId?: string;
    agentSlug?: string;
    permissionMode?: PermissionMode;
    updatedAt?: number;
    error?: string;
    errorEventId?: string;
    reason?: SessionStatusReason;
  };
  'session.deleted': { sessionId: string };
  'session.clear_messages': { sessionId: string };
  'session.default-ready': {
    sessionId: string;
    agentSlug: string;
    title: string;
    cwd?: string;
    workspaceId?: string;
  };
  'session.execution-phase': { sessionId: string; phase: ExecutionPhaseName | null; workspaceCount?: number };
  'session.unavailable': { sessionId: string; message: string };
  'session.panel_content_changed': ContentChangedEvent;
  'session.sync_recovered': { sessionId: string; message: string };
  /** `queueItemId` names the refused start when there is no session yet. */
  'runner.error': { message: string; sessionId?: string; code?: string; queueItemId?: string };
  /**
   * The service has not taken a prompt: it goes back to where it was written. `queueItemId` is missing where it is
   * one of an earlier run of the application.
   */
  'prompt.returned': { sessionId: string; prompt: string; queueItemId?: string; resources?: PromptResource[] };
  'permission.request': PermissionRequest;
  'permission.dismissed': { sessionId: string; toolUseId?: string };
  'permission.mode': { sessionId: string; permissionMode: PermissionMode };
  'permission.mode.pending': { sessionId: string; permissionMode: PermissionMode };
  'permission.mode.failed': { sessionId: string };
  'stream.message': { sessionId: string; message: SessionMessage };
  'stream.user_prompt': { sessionId: string; prompt: string; queueItemId?: string };
  'stream.user_message_pending': {
    sessionId: string;
    content: string;
    queueItemId?: string;
    resources?: PromptResource[];
  };
  'stream.user_message_pending_cleared': { sessionId: string };
  'stream.user_message_pending_canceled': { sessionId: string; queueItemIds: string[] };
  'stream.tool_progress': { sessionId: string; toolCallId: string; content: string; eventId: string };
  'a2a.conversation_updated': { sessionId: string; conversationId: string; messageId?: string; status?: string };
  'a2a.sync_required': Record<string, never>;
  'commerce.deal_updated': DealUpdate;
  'local_agent.event': LocalAgentEvent;
  'workspace.list': { workspaces: WorkspaceListEntry[]; error?: string | null };
  'panel.update': { sessionId: string; tabs: PanelTab[]; targetClientId?: string; selectTabId?: string };
  'panel.query': { requestId: string; threadId: string; targetClientId?: string };
  'ui.ready': Record<string, never>;
}

type Events<Payloads> = {
  [Type in keyof Payloads]: Payloads[Type] extends undefined ? { type: Type } : { type: Type; payload: Payloads[Type] };
}[keyof Payloads];

export type ClientEventType = keyof ClientEventPayloads;
export type ServerEventType = keyof ServerEventPayloads;
export type ClientEvent = Events<ClientEventPayloads>;
export type ServerEvent = Events<ServerEventPayloads>;
