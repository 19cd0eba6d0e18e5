/** The places in a transcript where the agent stopped to ask. */
import type { SessionMessage, SystemInterruptMessage } from '../../../shared/types';
import type { PermissionRequest } from './types';

export const isInterrupt = (message: SessionMessage): message is SystemInterruptMessage =>
  message.type === 'system' && message.subtype === 'interrupt';

/**
 * An empty `id` falls through to `uuid`. Other messages have no key, which keeps them out of the
 * merging below.
 */
export const interruptKey = (message: SessionMessage): string | undefined =>
  isInterrupt(message) ? message.id || message.uuid || undefined : undefined;

/**
 * Either field may match, whereas `interruptKey` takes the first that is filled.
 */
const isFor = (message: SessionMessage, toolUseId: string): boolean =>
  isInterrupt(message) && (message.id === toolUseId || message.uuid === toolUseId);

export const hasInterruptPlaceholder = (messages: SessionMessage[], toolUseId: string): boolean =>
  messages.some((message) => isFor(message, toolUseId));

/** Stands for an open request until history brings the interrupt itself. */
export const interruptPlaceholder = (request: PermissionRequest): SystemInterruptMessage => ({
  type: 'system',
  subtype: 'interrupt',
  uuid: request.toolUseId,
  id: request.toolUseId,
  tool_call_id: request.toolCallId,
  tool_name: request.toolName,
  questions: request.questions,
  tool_input: request.input,
});

/**
 * Gives back the same array when there is nothing to add.
 */
export function addInterruptPlaceholders(messages: SessionMessage[], requests: PermissionRequest[]): SessionMessage[] {
  let result = messages;
  for (const request of requests) {
    // Looks in `result`, not `messages`, so two requests with one id in the same call get a single
    // placeholder.
    if (!hasInterruptPlaceholder(result, request.toolUseId)) result = [...result, interruptPlaceholder(request)];
  }
  return result;
}

export function removeInterruptPlaceholder(messages: SessionMessage[], toolUseId?: string): SessionMessage[] {
  if (!toolUseId || !hasInterruptPlaceholder(messages, toolUseId)) return messages;
  return messages.filter((message) => !isFor(message, toolUseId));
}

/** One entry for each question: what comes later fills in the first one where it has something to say. */
export function collapseDuplicateInterrupts(messages: SessionMessage[]): SessionMessage[] {
  // Maps a key to its index in `result`, which falls behind the index in `messages` once something
  // has been merged.
  const places = new Map<string, number>();
  const result: SessionMessage[] = [];
  for (const message of messages) {
    const key = interruptKey(message)?.trim();
    const place = key ? places.get(key) : undefined;
    // Place 0 is a valid one, hence the comparison with `undefined`. With `q1, text, q1` the third
    // message is merged into place 0, and `q1, text` remains. Only interrupts have a key, so both
    // casts hold.
    if (place !== undefined) {
      result[place] = mergeInterrupts(result[place] as SystemInterruptMessage, message as SystemInterruptMessage);
      continue;
    }
    if (key) places.set(key, result.length);
    result.push(message);
  }
  return result.length === messages.length ? messages : result;
}

/**
 * The later one wins, but its spread would also bring in empty values, so these fields are chosen
 * again: an empty `questions` list keeps the first one's, while an `eventSeq` of 0 counts as a
 * value.
 */
const mergeInterrupts = (first: SystemInterruptMessage, later: SystemInterruptMessage): SystemInterruptMessage => ({
  ...first,
  ...later,
  uuid: later.uuid || first.uuid,
  id: later.id || first.id,
  tool_name: later.tool_name || first.tool_name,
  questions: Array.isArray(later.questions) && later.questions.length ? later.questions : first.questions,
  tool_input: later.tool_input ?? first.tool_input,
  eventSeq: later.eventSeq ?? first.eventSeq,
});
