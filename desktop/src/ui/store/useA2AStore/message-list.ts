/** Lists of messages: their order, their pages, and the copy of a reply that stands there until the service has it. */
import { type A2AMessage, readA2AMessages } from '../../../shared/a2a-records';
import { isPlainObject, isText } from '../../../shared/values';
import { a2aFetch, conversationPath, readJson } from './requests';
import type { MessagesCursor } from './types';

const PAGE_SIZE = 50;
const TEMPORARY_ID = 'a2a_tmp_';

const isTemporary = (id: unknown): id is string => isText(id) && id.startsWith(TEMPORARY_ID);

export function buildMessagesUrl(conversationId: string, before?: MessagesCursor | null, afterSequence?: number) {
  const query = new URLSearchParams({
    limit: String(PAGE_SIZE),
    ...(before ? { before_created_at: before.created_at, before_id: before.id } : {}),
    ...(afterSequence === undefined ? {} : { after_sequence: String(afterSequence) }),
  });
  return `${conversationPath(conversationId, 'messages')}?${query}`;
}

export async function fetchNewestMessages(conversationId: string): Promise<A2AMessage[]> {
  const page = await readJson(await a2aFetch(buildMessagesUrl(conversationId)), 'Failed to load messages');
  return readA2AMessages(page.messages);
}

export const parseMessagesCursor = (value: unknown): MessagesCursor | null =>
  isPlainObject(value) && isText(value.created_at) && isText(value.id)
    ? { created_at: value.created_at, id: value.id }
    : null;

let newestTemporaryTime = 0;

/** Two replies within a millisecond still need different ids. */
export function newTemporaryId(): string {
  newestTemporaryTime = Math.max(Date.now(), newestTemporaryTime + 1);
  return TEMPORARY_ID + newestTemporaryTime;
}

export const buildOptimisticMessage = (id: string, content: string, replyTo?: string | null): A2AMessage => ({
  id,
  from: 'You',
  content,
  authored_by: 'owner',
  author_kind: 'owner',
  author_display_name: 'You',
  status: 'sending',
  push_status: null,
  created_at: new Date().toISOString(),
  metadata: { client_message_id: id, ...(replyTo ? { reply_to_message_id: replyTo } : {}) },
});

/** The service has given the reply an id. A reload may have brought it already. */
export function confirmOptimisticMessage(messages: A2AMessage[], temporaryId: string, id: string): A2AMessage[] {
  if (messages.some((message) => message.id === id)) return messages.filter((message) => message.id !== temporaryId);
  return messages.map((message) =>
    message.id === temporaryId ? { ...message, id, status: 'sent', push_status: 'pending' } : message,
  );
}

/** What is on its way stands behind all that the service has, whatever this computer's clock says. */
const timeOf = ({ id, status, created_at }: A2AMessage): number =>
  isTemporary(id) && status === 'sending' ? Number.POSITIVE_INFINITY : Date.parse(created_at) || 0;

/** Each message once, in one order; later ones replace earlier ones, and the service's copy the own one. */
export function mergeA2AMessages(earlier: A2AMessage[], later: A2AMessage[]): A2AMessage[] {
  const merged = new Map([...earlier, ...later].map((message) => [message.id, message]));
  for (const { id, metadata } of [...merged.values()]) {
    const own = metadata?.client_message_id;
    if (!isTemporary(id) && isTemporary(own)) merged.delete(own);
  }
  return [...merged.values()]
    .map((message) => ({ message, time: timeOf(message) }))
    .sort((a, b) => (a.time === b.time ? 0 : a.time - b.time) || a.message.id.localeCompare(b.message.id))
    .map(({ message }) => message);
}

export function latestMessageTimestamp(messages: A2AMessage[]): string | undefined {
  let latest: { time: number; text: string } | undefined;
  for (const { created_at } of messages) {
    const text = isText(created_at) ? created_at.trim() : '';
    const time = Date.parse(text);
    if (time > (latest?.time ?? Number.NEGATIVE_INFINITY)) latest = { time, text };
  }
  return latest?.text;
}
