/*
 * Bounds the messages held per conversation by building a changed copy of the map, so that whoever
 * holds the former map sees no change.
 */
import type { A2AMessage } from '../../../shared/a2a-records';

type MessageCache = ReadonlyMap<string, A2AMessage[]>;

const CONVERSATIONS = 10;
const MESSAGES = 50;

/** Keeps the newest messages of the conversations that were written last. */
export function putCachedMessages(cache: MessageCache, conversationId: string, messages: A2AMessage[]): MessageCache {
  if (!conversationId.trim()) return cache;
  const next = new Map(cache);
  // Setting an existing key would leave it in its old place, and the loop below drops from the
  // front.
  next.delete(conversationId);
  next.set(conversationId, messages.slice(-MESSAGES));
  for (const id of next.keys()) if (next.size > CONVERSATIONS) next.delete(id);
  return next;
}
