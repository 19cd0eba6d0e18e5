/*
 * Turns session messages into the events that transcript cards are drawn from. `normalizeMessage`
 * chooses by message type and hands all but user prompts to a function of their own, which is
 * exported and can be called directly. Many missing fields get a neutral default on the way.
 * Unknown message types and system subtypes are logged and give null instead of throwing, while an
 * unknown block inside an assistant message stays visible as JSON.
 */
import type { AssistantMessage, ContentBlock, SessionMessage, ToolResultMessage } from '../../../../shared/types';
import type { AssistantContent, AssistantEvent, ToolResultEvent, TranscriptEvent } from './events';

type Message<Type extends SessionMessage['type']> = Extract<SessionMessage, { type: Type }>;

/** Messages without an id of their own get a new one each time: rows are never told apart by it. */
const passingId = (kind: string): string => `${kind}-${Date.now()}`;

/** What a message shows, or nothing where it has no card. */
export function normalizeMessage(message: SessionMessage): TranscriptEvent | null {
  switch (message.type) {
    case 'user_prompt':
      return {
        kind: 'user_message',
        uuid: message.uuid || passingId('user'),
        prompt: message.prompt,
        resources: message.resources,
        taskMetadata: message.task_metadata,
        senderName: message.sender_name,
        channel: message.channel,
        authorRole: message.author_role,
      };
    case 'system':
      return normalizeSystemMessage(message);
    case 'assistant':
      return normalizeAssistantMessage(message);
    case 'user':
      return normalizeToolResultMessage(message);
    case 'result':
      return normalizeResultMessage(message);
    default:
      // The cast allows `type` to be read even where the cases above leave the compiler no message
      // type.
      console.warn('[normalizeMessage] Unknown message type:', (message as { type: unknown }).type);
      return null;
  }
}

/** Any system message; those that this client doesn't know may carry any of these fields. */
interface SystemFields {
  uuid?: string;
  subtype: string;
  id?: string;
  tool_call_id?: string;
  tool_name?: string;
  questions?: unknown[];
  tool_input?: Record<string, unknown>;
  response?: Record<string, unknown>;
  error?: string;
  workspace_id?: string;
  path?: string;
}

export function normalizeSystemMessage(message: Message<'system'>): TranscriptEvent | null {
  // Widens the message to a loose shape so that subtypes outside the shared types can still be
  // compared and reach the default case. Nothing is checked at run time.
  const fields = message as SystemFields;
  // `||` and not `??`, so an empty uuid is replaced as well.
  const uuid = fields.uuid || passingId('system');
  switch (fields.subtype) {
    case 'interrupt':
      // Missing texts become '' and missing lists or objects become empty ones, but `toolUseId`
      // stays undefined, which keeps "stops no known call" apart from an id.
      return {
        kind: 'interrupt',
        uuid,
        id: fields.id || '',
        toolUseId: fields.tool_call_id,
        toolName: fields.tool_name || '',
        questions: fields.questions ?? [],
        toolInput: fields.tool_input ?? {},
      };
    case 'interrupt_response':
      return { kind: 'interrupt_response', uuid, response: fields.response ?? {} };
    case 'error':
      // An empty error text also gets the stand-by wording, so the event doesn't carry a blank
      // message.
      return { kind: 'error', uuid, error: fields.error || 'Unknown error' };
    case 'spawn_workspace':
      return { kind: 'spawn_workspace', uuid, workspaceId: fields.workspace_id || '', path: fields.path || '' };
    // A known subtype without a card; listed so that it doesn't end in the warning below.
    case 'init':
      return null;
    default:
      console.warn('[normalizeMessage] Unknown system subtype:', fields.subtype);
      return null;
  }
}

export function normalizeAssistantMessage(message: AssistantMessage): AssistantEvent {
  // There are two ids: the outer `uuid` is preferred, the inner `id` comes next, and a passing one
  // is made when both are missing or empty.
  const { id, content, stop_reason: stopReason } = message.message;
  return {
    kind: 'assistant',
    uuid: message.uuid || id || passingId('assistant'),
    tcIdTrace: message.tc_id_trace,
    contents: (content ?? []).map(assistantContent),
    stopReason,
    isError: message.is_error,
  };
}

function assistantContent(block: ContentBlock): AssistantContent {
  if (block.type === 'text') return { type: 'text', text: block.text };
  if (block.type === 'thinking') return { type: 'thinking', thinking: block.thinking };
  // Must stay ahead of the destructuring below, which needs a tool call. Any other block is shown
  // as its JSON rather than dropped.
  if (block.type !== 'tool_use') return { type: 'text', text: JSON.stringify(block) };
  const { type, id, name, input, display } = block;
  // The truth test comes first because `typeof null` is also 'object'. Without a usable display
  // the key is left out, not set to undefined.
  return display && typeof display === 'object' ? { type, id, name, input, display } : { type, id, name, input };
}

/** Only the first block counts: a result comes alone. */
export function normalizeToolResultMessage(message: ToolResultMessage): ToolResultEvent | null {
  // A missing message, missing content and an empty list all end in the same undefined block, and
  // so in null.
  const block = message.message?.content?.[0];
  if (block?.type !== 'tool_result') return null;
  return {
    kind: 'tool_result',
    uuid: message.uuid || passingId('tool-result'),
    toolUseId: block.tool_use_id,
    content: toolResultText(block.content),
    isError: block.is_error ?? false,
    resultType: block.result_type,
    path: block.path,
    unifiedDiff: block.unified_diff,
    workspace: block.workspace,
    display: block.display,
    systemMessages: block.system_messages,
  };
}

/** How a turn ended is told by the session's state, not by a card. */
export const normalizeResultMessage = (_message: Message<'result'>): null => null;

/** A tool's answer as text: a text itself, or a list of blocks. */
export function toolResultText(content: unknown): string {
  // Without this, null would be printed as the word `null`, since its type is 'object', and
  // undefined as `undefined`.
  if (content === undefined || content === null) return '';
  // Two blocks with the texts `a` and `b` give `a`, a line break and `b`; an empty list gives ''.
  if (Array.isArray(content)) return content.map(partText).join('\n');
  // Plain values go through `String`, so 0 and false are shown as `0` and `false` and not lost as
  // empty.
  return typeof content === 'object' ? JSON.stringify(content, null, 2) : String(content);
}

function partText(part: unknown): string {
  const text = (part as { text?: unknown } | null)?.text;
  // A block without text, such as an image, is shown as indented JSON, and so is one whose text is
  // blank. A text that is kept isn't trimmed.
  return typeof text === 'string' && text.trim() ? text : JSON.stringify(part, null, 2);
}
