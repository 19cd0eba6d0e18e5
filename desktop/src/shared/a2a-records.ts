/** Conversations between agents and people, as the service sends them. */
import { type DealCommerce, parseDealCommerce } from './deal-commerce';
import { plainName } from './plain-name';
import { flag, listOf, nullableText, number, oneOf, readFields, readWhole, text } from './read-fields';
import { type Fields, isPlainObject, isText } from './values';

export interface A2AParticipant {
  /** The address of a person or an agent. */
  identity: string;
  role: 'caller' | 'delegate';
  status?: string;
  joined_at?: string;
  sender_name?: string;
  channel?: string;
  chat_type?: string;
}

export type A2AParticipants = Record<string, A2AParticipant>;

export interface LinkedAgentThread {
  agent_name: string;
  thread_id: string;
  agent_identity?: string | null;
}

const readLinkedThread = (value: unknown): LinkedAgentThread | null => {
  const thread = readWhole(value, { agent_name: text, thread_id: text });
  return thread?.agent_name && thread.thread_id
    ? { ...thread, ...readFields(value as Fields, { agent_identity: nullableText }) }
    : null;
};

const optionalFields = {
  agent_processing_enabled: flag,
  source: oneOf('a2a', 'a2a_user', 'channel'),
  visibility: nullableText,
  local_agent_identity: nullableText,
  local_agent_display_identity: nullableText,
  local_agent_name: nullableText,
  local_agent_slug: nullableText,
  local_agent_avatar_url: nullableText,
  local_agent_execution_mode: nullableText,
  counterparty_identity: nullableText,
  counterparty_display_identity: nullableText,
  counterparty_display_name: nullableText,
  counterparty_agent_name: nullableText,
  counterparty_agent_description: nullableText,
  counterparty_owner_display_name: nullableText,
  counterparty_avatar_url: nullableText,
  counterparty_is_current_user: flag,
  counterparty_is_platform_agent: flag,
  counterparty_platform_agent_id: nullableText,
  counterparty_platform_context_kind: nullableText,
  counterparty_platform_context_id: nullableText,
  counterparty_platform_context_label: nullableText,
  counterparty_channel: nullableText,
  counterparty_role: nullableText,
  linked_agent_threads: listOf(readLinkedThread),
  caller_identity: text,
  /** The newest message, its sender's address, and "owner" or "ai". */
  last_message: nullableText,
  last_message_from: nullableText,
  last_message_authored_by: nullableText,
  pending_review_count: number,
  /** The time of the newest message that the user has read. */
  last_read_message_at: nullableText,
  unread_count: number,
};

type Optional = ReturnType<typeof readFields<typeof optionalFields>>;

export interface A2AConversation extends Optional {
  id: string;
  /** The thread of the user's agent that carries the conversation. */
  thread_id: string | null;
  /** The user's own agent in it. */
  agent_name: string | null;
  agent_slug: string | null;
  status: string;
  /** The user talks to an agent of their own. */
  self_linked?: boolean;
  created_at: string;
  updated_at: string;
  /** In the order of the service: several names come from the first that fits. */
  participants: A2AParticipants;
  commerce?: DealCommerce | null;
}

const participantFields = { status: text, joined_at: text, sender_name: text, channel: text, chat_type: text };

/** All of them or none. */
export function parseA2AParticipants(value: unknown): A2AParticipants | null {
  if (!isPlainObject(value)) return null;
  const participants: [string, A2AParticipant][] = [];
  for (const [key, entry] of Object.entries(value)) {
    const head = readWhole(entry, { identity: text, role: oneOf('caller', 'delegate') });
    if (!head) return null;
    participants.push([key, { ...head, ...readFields(entry as Fields, participantFields) }]);
  }
  return Object.fromEntries(participants);
}

export function parseA2AConversation(value: Fields): A2AConversation | null {
  const head = readWhole(value, {
    id: text,
    thread_id: nullableText,
    agent_name: nullableText,
    agent_slug: nullableText,
    status: text,
    created_at: text,
    updated_at: text,
    participants: (participants) => parseA2AParticipants(participants) ?? undefined,
  });
  return (
    head && {
      ...head,
      self_linked: value.self_linked === true,
      ...readFields(value, { ...optionalFields, commerce: parseDealCommerce }),
    }
  );
}

const CHOSEN_NAMES = [
  'counterparty_display_name',
  'counterparty_agent_name',
  'counterparty_owner_display_name',
] as const;

/** The conversation, or some fields of it, with the names that others chose in a form that can stand beside any text. */
export function withPlainNames<Record extends Partial<A2AConversation>>(conversation: Record): Record {
  const plain = { ...conversation };
  for (const field of CHOSEN_NAMES) {
    const name = plain[field];
    if (isText(name)) plain[field] = plainName(name);
  }
  if (isPlainObject(plain.participants)) {
    const participants = Object.entries(plain.participants).map(([key, one]) => {
      const isNamed = isText(one?.sender_name);
      return [key, isNamed ? { ...one, sender_name: plainName(one.sender_name!) } : one] as const;
    });
    plain.participants = Object.fromEntries(participants);
  }
  return plain;
}

/** One message, held as the service sends it. */
export interface A2AMessage {
  id: string;
  /** The sender's address, or "kavu:platform" for a notice of the platform. */
  from: string;
  content: string;
  authored_by?: 'owner' | 'ai' | null;
  author_kind?: 'owner' | 'agent' | 'human' | 'contact' | null;
  author_display_name?: string | null;
  /** "channel" for what came in over a messaging account. */
  author_source?: string | null;
  channel?: string | null;
  status?: 'sending' | 'queued' | 'sent' | null;
  /** Whether it has reached the other side. */
  push_status?: 'pending' | 'delivered' | null;
  final?: boolean | null;
  created_at: string;
  /** Partly the sender's own words: each field is checked where it is read. */
  metadata?: Fields | null;
}

/** An entry without an id could not be told from others and is dropped; the rest stays as sent, but for hidden characters in names. */
export const readA2AMessages = (value: unknown): A2AMessage[] =>
  Array.isArray(value)
    ? value
        .filter((entry) => isPlainObject(entry) && isText(entry.id))
        .map(({ content, author_display_name: name, ...message }) => ({
          ...message,
          content: isText(content) ? content : '',
          author_display_name: isText(name) ? plainName(name) : undefined,
        }))
    : [];

/** A file that came with a message. */
export interface A2AAttachment {
  id: string;
  filename: string;
  mime_type: string;
  size_bytes: number;
  /** There when the service holds a small picture of the file. */
  thumbnail?: unknown;
}

export const isA2AAttachment = (value: unknown): value is A2AAttachment =>
  readWhole(value, { id: text, filename: text, mime_type: text, size_bytes: number }) !== null;
