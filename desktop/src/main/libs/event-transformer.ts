/** Turns the service's conversation events into transcript entries. */
import { randomUUID } from 'node:crypto';
import { reportHandled } from '../../shared/report-handled';
import type {
  AssistantMessage,
  ContentBlock,
  PromptResource,
  SessionMessage,
  ToolResultBlock,
  ToolResultMessage,
  ToolUseBlock,
} from '../../shared/types';
import { type Fields as Data, isPlainObject } from '../../shared/values';
import type { ConversationEvent } from './backend-client';

/**
 * Type-only, like the import above, so passing the type on adds no run-time dependency on the
 * backend client.
 */
export type { ConversationEvent };

/** The entry for an event, or null for one that the transcript does not show. */
export function convertEventToMessage({ type, data }: ConversationEvent): SessionMessage | null {
  // The type is matched exactly, with no trimming or change of case. The branches build new
  // objects and leave `data` untouched, so a caller may go on using the event.
  switch (type) {
    case 'user_message':
      // Optional members are left out rather than set to undefined, and members of the wrong shape
      // are dropped without failing the event: a `resources` that is text or a `task_metadata`
      // that is an array disappears, while the prompt stays. Missing content gives an empty
      // prompt.
      return {
        type: 'user_prompt',
        ...entry(data),
        prompt: data.content ? String(data.content) : '',
        ...(Array.isArray(data.resources) && { resources: data.resources as PromptResource[] }),
        ...textFields(data, 'queue_item_id', 'sender_name', 'channel'),
        ...(data.author_role ? { author_role: data.author_role as string } : {}),
        ...(isPlainObject(data.task_metadata) && { task_metadata: data.task_metadata }),
      };
    // Both types take the same path. Whether the entry has a stop reason depends on
    // `finish_reason` in the data, not on which of the two types arrived.
    case 'assistant_message':
    case 'message_chunk':
      return transformAssistantMessage(data);
    case 'tool_calls':
      return transformToolCalls(data);
    case 'tool_call_result':
      return transformToolCallResult(data);
    case 'error':
      // Checked before an entry is built, so a notification gives null here and has to be handled
      // by the caller.
      if (!isTranscriptError(data)) return null;
      return {
        type: 'system',
        subtype: 'error',
        ...entry(data),
        error: data.error ? String(data.error) : 'Unknown error',
      };
    case 'interrupt': {
      // Taken once and used for both `uuid` and `id`. For an event with neither id nor seq, a
      // second call would make up a different random id and the two would no longer match.
      const identity = entry(data);
      return {
        type: 'system',
        subtype: 'interrupt',
        ...identity,
        id: identity.uuid,
        ...(typeof data.tool_call_id === 'string' && { tool_call_id: data.tool_call_id }),
        tool_name: data.tool_name ? String(data.tool_name) : '',
        questions: data.questions,
        tool_input: data.tool_input,
      };
    }
    case 'interrupt_response':
      return { type: 'system', subtype: 'interrupt_response', ...entry(data), response: data.response };
    // Known types without a transcript entry are listed so that they return quietly. Falling
    // through to the default would log each of them as unknown.
    case 'spawn_workspace':
    case 'session_start':
    case 'execution_complete':
      return null;
    default:
      console.log(`[event-transformer] Unknown event type: ${type}`);
      return null;
  }
}

/** Whether an error event belongs into the transcript; every other one is a notification. */
export function isTranscriptError(data: Data): boolean {
  // Makes the comparison tolerant: " Transcript " counts as "transcript". A value that is not text
  // becomes empty and so matches neither word.
  const word = (value: unknown): string => (typeof value === 'string' ? value.trim().toLowerCase() : '');
  const kind = word(data.kind);
  // `kind` outranks `display`. With kind "notification" and display "transcript" the result is
  // false; with no kind, or one that is neither word, display "transcript" is enough.
  return kind === 'transcript' || (kind !== 'notification' && word(data.display) === 'transcript');
}

export function transformAssistantMessage(data: Data): AssistantMessage {
  // The entry and the message inside it must carry the same id, so the identity is worked out once
  // and reused below.
  const identity = streamEntry(data);
  const content: ContentBlock[] = [];
  // Thinking comes before text in the block list. Empty parts add no block, so an event with
  // neither still gives an entry, with an empty list.
  if (data.reasoning_content) content.push({ type: 'thinking', thinking: String(data.reasoning_content) });
  if (data.content) content.push({ type: 'text', text: String(data.content) });
  return {
    type: 'assistant',
    ...identity,
    ...(data.tc_id_trace !== undefined && { tc_id_trace: data.tc_id_trace as string }),
    ...(data.is_error !== undefined && { is_error: data.is_error as boolean }),
    message: {
      id: identity.uuid,
      type: 'message',
      role: 'assistant',
      content,
      ...(data.finish_reason ? { stop_reason: String(data.finish_reason) } : {}),
    },
  };
}

export function transformToolCalls(data: Data): AssistantMessage {
  const identity = streamEntry(data);
  // A missing list counts as no calls. The entry is still produced, with empty content and stop
  // reason "tool_use", which keeps a thread readable when one event is incomplete.
  const calls = Array.isArray(data.tool_calls) ? (data.tool_calls as Data[]) : [];
  return {
    type: 'assistant',
    ...identity,
    message: {
      id: identity.uuid,
      type: 'message',
      role: 'assistant',
      content: calls.map(
        (call): ToolUseBlock => ({
          type: 'tool_use',
          id: call.id as string,
          name: call.name as string,
          input: parseToolArgs(call.args),
          ...structured(call.display),
        }),
      ),
      stop_reason: 'tool_use',
    },
  };
}

export function transformToolCallResult(data: Data): ToolResultMessage {
  const identity = streamEntry(data);
  // `content` goes through as it came, even when empty. `is_error` is always set on the block:
  // missing or null becomes false.
  const result: ToolResultBlock = {
    type: 'tool_result',
    tool_use_id: data.tool_call_id as string,
    content: data.content,
    is_error: (data.is_error as boolean | undefined) ?? false,
    ...structured(data.display),
  };
  // Path and diff are copied for file edits alone. A result that has a `path` but no such
  // `result_type` loses it here.
  if (data.result_type === 'file_edit') {
    result.result_type = 'file_edit';
    result.path = data.path as string;
    result.unified_diff = data.unified_diff as string;
  }
  if (data.workspace) result.workspace = data.workspace as string;
  if (data.system_messages) result.system_messages = data.system_messages as string[];
  return {
    type: 'user',
    ...identity,
    message: { id: identity.uuid, type: 'message', role: 'user', content: [result] },
  };
}

/**
 * No arguments, including an empty string, mean an empty input. Text that is not valid JSON is
 * reported and kept under `raw`, so "{" becomes { raw: "{" } and one bad call does not cost the
 * other calls of the event.
 */
function parseToolArgs(args: unknown): Record<string, unknown> {
  if (!args) return {};
  try {
    return JSON.parse(args as string) as Record<string, unknown>;
  } catch (error) {
    reportHandled(error);
    return { raw: args };
  }
}

/** An event without an id is told by its place in the thread, so that it stays the same entry when it is read again. */
const eventId = (data: Data): string =>
  String(data.id || (data.seq === undefined || data.seq === null ? randomUUID() : `seq-${data.seq}`));

/**
 * The stricter identity, for entries whose sequence number must be a real number. A seq of "7"
 * without an id still gives the uuid "seq-7", but no `eventSeq`; `streamEntry` would keep the "7".
 */
const entry = (data: Data): { uuid: string; eventSeq?: number } => ({
  uuid: eventId(data),
  ...getEventSeq(data),
});

/**
 * `Number.isFinite` converts nothing, so numeric text, NaN and null all leave the member out.
 */
const getEventSeq = ({ seq }: Data): { eventSeq?: number } => (Number.isFinite(seq) ? { eventSeq: seq as number } : {});

/** What the stream sends keeps its sequence number as it came. */
const streamEntry = (data: Data): { uuid: string; eventSeq?: number } => ({
  uuid: eventId(data),
  ...(data.seq !== undefined && data.seq !== null && { eventSeq: data.seq as number }),
});

/**
 * The null check is needed because `typeof null` is also "object". Text is dropped; arrays and
 * objects pass unchanged.
 */
const structured = (display: unknown): { display?: unknown } =>
  typeof display === 'object' && display !== null ? { display } : {};

/**
 * Falsy values are left out and the others become text: 12 turns into "12", while an empty
 * `sender_name` adds no member.
 */
const textFields = <Name extends string>(data: Data, ...names: Name[]): Partial<Record<Name, string>> =>
  Object.fromEntries(names.filter((name) => data[name]).map((name) => [name, String(data[name])])) as Partial<
    Record<Name, string>
  >;
