/** One attachment of a prompt, uploaded to the thread before the prompt is sent. */
export interface PromptResource {
  uri: string;
  title?: string;
  size?: number;
  type?: string;
}

export type PermissionMode = 'default' | 'autoReview' | 'acceptEdits' | 'bypassPermissions' | 'dontAsk';

/** The back end writes the first three; "completed" and "syncing" are understood by the page and the active-status rule. */
export type SessionStatus = 'idle' | 'running' | 'error' | 'completed' | 'syncing';

export type SessionStatusReason = 'execution_complete' | 'execution_suspended' | 'subscription_ended';

/** A session as the local cache keeps it and the page receives it. Times are milliseconds since the epoch. */
export interface StoredSession {
  id: string;
  title: string;
  isDefaultThread: boolean;
  status: SessionStatus;
  cwd?: string;
  workspaceId?: string;
  allowedTools?: string;
  lastPrompt?: string;
  claudeSessionId?: string;
  lastEventId?: string;
  lastSseEventId?: string;
  agentSlug?: string;
  a2aCount: number;
  permissionMode?: PermissionMode;
  createdAt: number;
  updatedAt: number;
}

export interface PanelTaskItem {
  id: string;
  subject: string;
  status: string;
  activeForm?: string;
  depth?: number;
}

/** A tab that a running agent puts into the right panel. Stored as it came; only the page looks inside. */
export interface PanelTab {
  id: string;
  label: string;
  type: 'file' | 'url' | 'tasks' | 'markdown' | 'html';
  path?: string;
  workspace?: string;
  url?: string;
  items?: PanelTaskItem[];
  content?: string;
}

/** Panel tabs by the client id they are meant for; "__default__" holds those meant for any client. */
export type PanelTabsByClient = Record<string, PanelTab[]>;

export type ContentBlock = ThinkingBlock | TextBlock | ToolUseBlock | ToolResultBlock;

export interface ThinkingBlock {
  type: 'thinking';
  thinking: string;
}

export interface TextBlock {
  type: 'text';
  text: string;
}

export interface ToolUseBlock {
  type: 'tool_use';
  id: string;
  name: string;
  input: Record<string, unknown>;
  display?: unknown;
}

export interface ToolResultBlock {
  type: 'tool_result';
  tool_use_id: string;
  content: unknown;
  is_error: boolean;
  display?: unknown;
  result_type?: 'file_edit';
  path?: string;
  unified_diff?: string;
  workspace?: string;
  system_messages?: string[];
}

interface MessageBase {
  uuid: string;
  /** Sequence number in the thread of the event this entry came from. */
  eventSeq?: number;
}

export interface UserPromptMessage extends MessageBase {
  type: 'user_prompt';
  prompt: string;
  resources?: PromptResource[];
  queue_item_id?: string;
  sender_name?: string;
  channel?: string;
  author_role?: 'self' | 'external' | 'platform' | string;
  task_metadata?: Record<string, unknown>;
}

export interface AssistantMessage extends MessageBase {
  type: 'assistant';
  tc_id_trace?: string;
  is_error?: boolean;
  message: { id: string; type: 'message'; role: 'assistant'; content: ContentBlock[]; stop_reason?: string };
}

export interface ToolResultMessage extends MessageBase {
  type: 'user';
  message: { id: string; type: 'message'; role: 'user'; content: ContentBlock[] };
}

export interface SystemInitMessage extends MessageBase {
  type: 'system';
  subtype: 'init';
  session_id: string;
  tools: string[];
  mcp_servers: unknown[];
}

export interface SystemErrorMessage extends MessageBase {
  type: 'system';
  subtype: 'error';
  error: string;
}

export interface SystemInterruptMessage extends MessageBase {
  type: 'system';
  subtype: 'interrupt';
  id: string;
  tool_call_id?: string;
  tool_name: string;
  questions?: unknown;
  tool_input?: unknown;
}

export interface SystemInterruptResponseMessage extends MessageBase {
  type: 'system';
  subtype: 'interrupt_response';
  response?: unknown;
}

export interface ResultMessage extends MessageBase {
  type: 'result';
  subtype: 'success' | 'error';
  result?: string;
  error?: string;
  session_id: string;
}

/** One entry of a session's transcript. */
export type SessionMessage =
  | UserPromptMessage
  | AssistantMessage
  | ToolResultMessage
  | SystemInitMessage
  | SystemErrorMessage
  | SystemInterruptMessage
  | SystemInterruptResponseMessage
  | ResultMessage;

/** Whether an agent is at work in the session. */
export const isSessionActive = (status: SessionStatus | null | undefined): boolean =>
  status === 'running' || status === 'syncing';
