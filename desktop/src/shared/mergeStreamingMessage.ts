/** Folds the successive versions of one streamed assistant message into one entry. */
import type { AssistantMessage } from './types';

/**
 * Every version carries all the text so far; the final one has a stop reason and replaces what was there.
 * A version that is older, or whose text is shorter, has been overtaken.
 */
export function mergeStreamingAssistantMessage(
  existing: AssistantMessage,
  incoming: AssistantMessage,
): AssistantMessage {
  if (isSeq(existing.eventSeq) && isSeq(incoming.eventSeq) && incoming.eventSeq < existing.eventSeq) return existing;
  const eventSeq = isSeq(incoming.eventSeq) || !isSeq(existing.eventSeq) ? incoming.eventSeq : existing.eventSeq;
  if (incoming.message && 'stop_reason' in incoming.message) {
    return withSeq({ ...existing, ...incoming, message: { ...incoming.message } }, eventSeq);
  }
  const before = textLength(existing);
  const after = textLength(incoming);
  if (before !== null && after !== null && after < before) return withSeq({ ...existing }, eventSeq);
  const message = { ...existing.message, content: incoming.message?.content ?? [] };
  return withSeq({ ...existing, ...incoming, message }, eventSeq);
}

const isSeq = (value: unknown): value is number => Number.isFinite(value);

function withSeq(entry: AssistantMessage, eventSeq: number | undefined): AssistantMessage {
  if (eventSeq === undefined) delete entry.eventSeq;
  else entry.eventSeq = eventSeq;
  return entry;
}

/** Length of all text blocks together; null without any. */
function textLength({ message }: AssistantMessage): number | null {
  let length: number | null = null;
  for (const block of message?.content ?? []) {
    if (block.type === 'text') length = (length ?? 0) + block.text.length;
  }
  return length;
}
