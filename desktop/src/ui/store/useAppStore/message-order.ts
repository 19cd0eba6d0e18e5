/**
 * The order and identity of a transcript's messages. Nothing here changes its input, and what stays the same comes
 * back as the very same list.
 */
import { mergeStreamingAssistantMessage } from '../../../shared/mergeStreamingMessage';
import type { SessionMessage } from '../../../shared/types';
import { interruptKey } from './interrupts';
import { isLocalPromptPlaceholder } from './queued-prompts';

export const messageEventSeq = ({ eventSeq }: SessionMessage): number | undefined =>
  Number.isFinite(eventSeq) ? eventSeq : undefined;

export const messageIdentity = (message: SessionMessage): string | undefined =>
  (message.type === 'assistant' || message.type === 'user' ? message.message?.id : undefined) ||
  message.uuid ||
  undefined;

/** In rising sequence; a message without one stays behind those that stood before it. */
export function sortByEventSeq(messages: SessionMessage[]): SessionMessage[] {
  let highest = Number.NEGATIVE_INFINITY;
  let previous = highest;
  let isSorted = true;
  const keyed = messages.map((message) => {
    const seq = messageEventSeq(message);
    const key = seq ?? highest;
    if (key < previous) isSorted = false;
    if (key > highest) highest = key;
    previous = key;
    return { key, message };
  });
  if (isSorted) return messages;
  return keyed.sort((a, b) => (a.key < b.key ? -1 : Number(a.key > b.key))).map(({ message }) => message);
}

/** Sorts only when the message just appended belongs further up, which is rare. */
export function resortAfterInsert(
  messages: SessionMessage[],
  appended: SessionMessage,
  replaced: boolean,
): SessionMessage[] {
  const seq = messageEventSeq(appended);
  if (replaced || seq === undefined) return messages;
  for (let index = messages.length - 2; index >= 0; index -= 1) {
    const earlier = messageEventSeq(messages[index]!);
    if (earlier !== undefined) return seq >= earlier ? messages : sortByEventSeq(messages);
  }
  return messages;
}

export interface Upsert {
  messages: SessionMessage[];
  /** An existing entry stands for the message. */
  replaced: boolean;
}

/**
 * Puts in one message; a version of it that is there already keeps its place. A queued prompt that the agent has now
 * taken up moves behind what was said while it waited.
 */
export function upsertSessionMessage(messages: SessionMessage[], message: SessionMessage): Upsert {
  const known = namesIn(messages);
  const isKnown = namesOf(message).some((name) => known.has(name));
  const index = isKnown ? indexOfSame(messages, message) : -1;
  const held = messages[index];
  const next = held ? newerOf(held, message) : message;
  if (next === held) return { messages, replaced: true };
  const isTakenUp = held !== undefined && isLocalPromptPlaceholder(held.uuid) && !isLocalPromptPlaceholder(next.uuid);
  const isInPlace = held !== undefined && !isTakenUp;
  const result = isInPlace ? messages.with(index, next) : [...(held ? messages.toSpliced(index, 1) : messages), next];
  for (const name of namesOf(next)) known.add(name);
  namesByList.delete(messages);
  namesByList.set(result, known);
  return { messages: result, replaced: isInPlace };
}

/**
 * The names by which a list's messages are found, handed on from each list to the next one, so that adding to a long
 * transcript needs no search. One may hold names that have gone; the search then finds nothing.
 */
const namesByList = new WeakMap<SessionMessage[], Set<string>>();

const namesOf = (message: SessionMessage): string[] =>
  [
    message.uuid,
    messageIdentity(message),
    interruptKey(message),
    message.type === 'user_prompt' ? message.queue_item_id : undefined,
  ].filter((name) => name !== undefined);

const namesIn = (messages: SessionMessage[]): Set<string> =>
  namesByList.get(messages) ?? new Set(messages.flatMap(namesOf));

/** Searches from the end: what streams in concerns the newest entries. */
function indexOfSame(messages: SessionMessage[], message: SessionMessage): number {
  if (message.type === 'user_prompt') {
    const { uuid, queue_item_id: queueItemId } = message;
    const same = messages.findLastIndex(
      (entry) => entry.type === 'user_prompt' && Boolean(uuid) && entry.uuid === uuid,
    );
    if (same >= 0 || !queueItemId) return same;
    return messages.findLastIndex((entry) => entry.type === 'user_prompt' && entry.queue_item_id === queueItemId);
  }
  const key = interruptKey(message);
  if (key) return messages.findIndex((entry) => interruptKey(entry) === key);
  const identity = messageIdentity(message);
  if (!identity) return -1;
  return messages.findLastIndex((entry) => entry.type === message.type && messageIdentity(entry) === identity);
}

function newerOf(held: SessionMessage, message: SessionMessage): SessionMessage {
  if (held.type === 'assistant' && message.type === 'assistant') return mergeStreamingAssistantMessage(held, message);
  if (held.type !== 'user_prompt') return message;
  const isRepeated = held.uuid === message.uuid;
  const isOvertaken = isLocalPromptPlaceholder(message.uuid) && !isLocalPromptPlaceholder(held.uuid);
  return isRepeated || isOvertaken ? held : message;
}

/**
 * Joins a newest page of history with what streamed in before it came. Messages that the page should hold and does
 * not are gone; newer ones stay.
 */
export function mergeHydratedHistory(page: SessionMessage[], shown: SessionMessage[]): SessionMessage[] {
  if (shown.length === 0) return page;
  const result = [...page];
  const places = new Map<string, number>();
  let highest = Number.NEGATIVE_INFINITY;
  page.forEach((message, index) => {
    const identity = messageIdentity(message);
    if (identity && !places.has(identity)) places.set(identity, index);
    highest = Math.max(highest, messageEventSeq(message) ?? highest);
  });
  const promptsOnPage = new Set(page.flatMap((entry) => (entry.type === 'user_prompt' && entry.queue_item_id) || []));
  for (const message of shown) {
    const identity = messageIdentity(message);
    const place = identity ? places.get(identity) : undefined;
    if (place !== undefined) {
      const onPage = result[place]!;
      result[place] =
        onPage.type === 'assistant' && message.type === 'assistant'
          ? mergeStreamingAssistantMessage(onPage, message)
          : message;
      continue;
    }
    const seq = messageEventSeq(message);
    if (seq !== undefined && seq <= highest) continue;
    const isEchoed =
      message.type === 'user_prompt' &&
      isLocalPromptPlaceholder(message.uuid) &&
      promptsOnPage.has(message.queue_item_id ?? '');
    if (isEchoed) continue;
    if (identity) places.set(identity, result.length);
    result.push(message);
  }
  return sortByEventSeq(result);
}

const isEmptyAssistantMessage = (message: SessionMessage) =>
  message.type === 'assistant' && !message.message?.content?.length;

export const dropEmptyAssistantMessages = (messages: SessionMessage[]): SessionMessage[] =>
  messages.some(isEmptyAssistantMessage) ? messages.filter((message) => !isEmptyAssistantMessage(message)) : messages;
