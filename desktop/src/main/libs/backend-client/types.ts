/** The service's records, as far as this application reads them. Other members pass through unchanged. */
import type { PermissionAnswer, PermissionMode } from '../../../shared/types';

export interface ConversationEvent {
  type: string;
  data: Record<string, unknown>;
}

/** A question or permission request of a thread that waits for the user. */
export interface InterruptRecord extends Record<string, unknown> {
  id?: string;
  tool_name?: string;
  tool_call_id?: string;
  tool_input?: Record<string, unknown>;
  questions?: unknown[];
  kind?: string;
  /** The user is not to be asked. */
  silent?: boolean;
}

export interface ConversationSummary {
  /** The thread; also the id of the local session. */
  thread_id: string;
  title?: string;
  is_executing?: boolean;
  is_default?: boolean;
  last_event_id?: string;
  spawn_workspace_id?: string;
  spawn_workspace_path?: string;
  agent_slug?: string;
  a2a_count?: number;
  created_at?: string;
  updated_at?: string;
  pending_interrupt?: InterruptRecord | null;
}

export interface EventsSinceResponse {
  /** Oldest first. */
  events: ConversationEvent[];
  last_event_id?: string;
  is_executing?: boolean;
  /** False when the thread no longer has the marker that was asked from. */
  marker_found?: boolean;
}

export interface ConversationEventsPage {
  /** Oldest first within the page. */
  events: ConversationEvent[];
  /** Where the next older page begins; null when there is none. */
  next_before_seq?: number | null;
  has_more?: boolean;
}

export interface QueueStatus {
  pending_messages: { id: string; content: string }[];
}

export interface DefaultThreadInfo {
  thread_id: string;
  title?: string;
  spawn_workspace_id?: string;
  spawn_workspace_path?: string;
}

export interface ServerWorkspaceRecord extends Record<string, unknown> {
  workspaceId: string;
  path: string;
  machine?: string;
  deviceDisplayName?: string;
  modelIdentifier?: string;
  deviceModel?: string;
  deviceSize?: string;
  deviceYear?: string;
  deviceChip?: string;
  online?: boolean;
  lastActive?: string;
}

export interface WorkspaceOnlineStatus {
  online: boolean;
  error?: string;
}

export interface UserConfig extends Record<string, unknown> {
  /** The machine that hosts the user's root workspace. */
  default_user_scope_machine_id?: string;
}

export type InterruptFeedback = { cancel: true } | { answers: PermissionAnswer[] };

export interface ChatRequestBody {
  thread_id: string;
  /** Only the first one's content is sent. */
  messages: { role: 'user'; content: string }[];
  client_session_id: string;
  workspace_id?: string;
  workspace_path?: string;
  machine_id?: string;
  machine_name?: string;
  home_path?: string;
  agent_slug: string;
  permission_mode?: PermissionMode;
  resources?: unknown[];
  /** The page's id of the prompt. The service takes one id only once, so such a prompt may be sent again. */
  queue_item_id?: string;
}

export interface ChatAnswer {
  thread_id?: string;
}
