import type { PromptResource } from '../../../../shared/types';

/** What one message shows: each kind has its card. */
export type TranscriptEvent =
  | UserMessageEvent
  | AssistantEvent
  | ToolResultEvent
  | InterruptEvent
  | InterruptResponseEvent
  | ErrorEvent
  | SpawnWorkspaceEvent;

export interface UserMessageEvent {
  kind: 'user_message';
  uuid: string;
  prompt: string;
  resources?: PromptResource[];
  /** Offer and delivery notices of the marketplace ride in it. */
  taskMetadata?: Record<string, unknown>;
  senderName?: string;
  channel?: string;
  authorRole?: string;
}

export type AssistantContent =
  | { type: 'text'; text: string }
  | { type: 'thinking'; thinking: string }
  | { type: 'tool_use'; id: string; name: string; input: Record<string, unknown>; display?: object };

export interface AssistantEvent {
  kind: 'assistant';
  uuid: string;
  /** Ids of the tool calls that it stands under, joined by dots. */
  tcIdTrace?: string;
  contents: AssistantContent[];
  stopReason?: string;
  isError?: boolean;
}

export interface ToolResultEvent {
  kind: 'tool_result';
  uuid: string;
  toolUseId: string;
  content: string;
  isError: boolean;
  resultType?: string;
  path?: string;
  unifiedDiff?: string;
  workspace?: string;
  display?: unknown;
  systemMessages?: string[];
}

export interface InterruptEvent {
  kind: 'interrupt';
  uuid: string;
  /** The same as the `toolUseId` of the open permission request. */
  id: string;
  /** The tool call that it stops. */
  toolUseId?: string;
  toolName: string;
  questions: unknown[];
  toolInput: Record<string, unknown>;
}

export interface InterruptResponseEvent {
  kind: 'interrupt_response';
  uuid: string;
  response: Record<string, unknown>;
}

export interface ErrorEvent {
  kind: 'error';
  uuid: string;
  error: string;
}

export interface SpawnWorkspaceEvent {
  kind: 'spawn_workspace';
  uuid: string;
  workspaceId: string;
  path: string;
}
