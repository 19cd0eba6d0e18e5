/** Who takes part in a conversation, as its header shows them, and the agents' own sessions behind it. */

import type { A2AConversation, LinkedAgentThread } from '../../../shared/a2a-records';
import { stripLeadingAt } from '../../../shared/agent-address';
import { trimmed } from '../../../shared/values';
import type { ConversationPresentation } from './classify-conversation';
import { differsIgnoringCase, firstText, isMisleadingName, normalizeIdentity } from './names';

export interface HeaderPartyInfo {
  key: 'local' | 'counterparty' | 'person' | 'their-agent';
  name: string;
  avatarUrl: string | null;
  kind: 'own-agent' | 'agent' | 'person';
  /** Of the user's own agents. */
  slug?: string | null;
  /**
   * The address as shown, which may be the display form and not the one used for matching
   * elsewhere.
   */
  identity: string | null;
  threadId?: string | null;
  /** Of a person that the user knows. */
  contactUsername?: string | null;
  /**
   * Filled only when the conversation itself is of the type 'channel'.
   */
  channel?: string | null;
}

export interface HeaderLayout {
  left: HeaderPartyInfo[];
  /** The user's agent that answers in the conversation. */
  handler: HeaderPartyInfo | null;
  /**
   * Of the layouts built below, 'left' occurs only between two of the user's own agents.
   */
  handlerAvatarSide: 'left' | 'right';
}

/** People who write to each other need no agent. */
export const hasLocalAgent = (conversation: A2AConversation): boolean =>
  firstText(
    conversation.local_agent_name,
    conversation.local_agent_identity,
    conversation.local_agent_display_identity,
    conversation.agent_name,
    conversation.agent_slug,
  ) !== null;

/**
 * A missing address becomes an empty string, and two of those are equal. Callers therefore have to
 * rule out empty ones before they compare.
 */
const plain = (address: string | null | undefined): string => stripLeadingAt(address ?? '').toLowerCase();

/**
 * Returns the linked sessions that have both a name and an id, or, if there are none, the
 * conversation's own thread as a single entry without an address.
 */
export function getLinkedAgentThreads(conversation: A2AConversation): LinkedAgentThread[] {
  const { local_agent_name, agent_name, linked_agent_threads } = conversation;
  // An agent that runs elsewhere has no session here.
  const isExternal = conversation.local_agent_execution_mode === 'external_runtime';
  // An empty string counts as missing here and the next field is tried.
  const ownAddress = plain(conversation.local_agent_identity || conversation.local_agent_display_identity);
  const ownName = normalizeIdentity(local_agent_name || agent_name);
  // Either the address or the name is enough. The checks for empty values matter: without them, a
  // thread with no address would match a conversation with no address.
  const isOwn = ({ agent_identity, agent_name }: LinkedAgentThread) =>
    (ownAddress !== '' && plain(agent_identity) === ownAddress) ||
    (ownName !== '' && normalizeIdentity(agent_name) === ownName);
  // Trimming comes before the filter, so an id made of spaces is dropped too. The entries are
  // copies, and the conversation's records stay as they are.
  const threads = (linked_agent_threads ?? [])
    .map((thread) => ({ ...thread, agent_name: trimmed(thread.agent_name), thread_id: trimmed(thread.thread_id) }))
    .filter((thread) => thread.agent_name && thread.thread_id && !(isExternal && isOwn(thread)));
  const ownThread = trimmed(conversation.thread_id);
  // With an agent that runs elsewhere the list may end up empty; its thread_id must not be offered
  // as a session here.
  if (threads.length || isExternal || !ownThread) return threads;
  return [{ agent_name: firstText(local_agent_name, agent_name) ?? 'Agent', thread_id: ownThread }];
}

export function findAgentThreadId(
  threads: LinkedAgentThread[],
  identity: string | null,
  name: string | null,
  allowSingleFallback: boolean,
): string | null {
  const byAddress = identity && threads.find(({ agent_identity }) => plain(agent_identity) === plain(identity));
  const byName = name && threads.find(({ agent_name }) => normalizeIdentity(agent_name) === normalizeIdentity(name));
  // A lone thread that carries an address is not taken: it matched neither address nor name and
  // may belong to another agent.
  const only = allowSingleFallback && threads.length === 1 && !threads[0]!.agent_identity && threads[0];
  return (byAddress || byName || only || null)?.thread_id ?? null;
}

export const usernameFromAddress = (address: string | null | undefined): string | null =>
  /^@([^/]+)/.exec(trimmed(address))?.[1] ?? null;

export const lastAddressSegment = (address: string | null | undefined): string | null =>
  stripLeadingAt(address ?? '')
    .split('/')
    .findLast(Boolean) ?? null;

/**
 * The type chooses the layout, and the sessions are looked up in `threads`. `knownUsernames` has
 * to be in lower case, because the username is lowered before it is looked up.
 */
export function buildHeaderParties(
  conversation: A2AConversation,
  { type }: Pick<ConversationPresentation, 'type'>,
  title: string,
  threads: LinkedAgentThread[],
  callerChannel: string | null | undefined,
  knownUsernames: ReadonlySet<string>,
): HeaderLayout {
  const ownName = firstText(conversation.local_agent_name, conversation.agent_name) ?? 'Agent';
  const ownAddress = conversation.local_agent_display_identity || conversation.local_agent_identity || null;
  // This is built even if the conversation names no agent, since two of the layouts show it
  // regardless, if need be as 'Agent'.
  const own: HeaderPartyInfo = {
    key: 'local',
    name: ownName,
    avatarUrl: conversation.local_agent_avatar_url || null,
    kind: 'own-agent',
    slug: conversation.local_agent_slug || lastAddressSegment(ownAddress),
    identity: ownAddress,
    threadId: findAgentThreadId(threads, ownAddress, ownName, true),
  };
  // The other layouts use this one, which is null when nothing points to an agent of the user's.
  const handler = hasLocalAgent(conversation) ? own : null;
  const { counterparty_agent_name, counterparty_display_name } = conversation;
  const theirs = firstText(counterparty_agent_name, counterparty_display_name, title) ?? 'Agent';
  const identity = conversation.counterparty_display_identity || conversation.counterparty_identity || null;
  const other = { avatarUrl: conversation.counterparty_avatar_url || null, identity };

  switch (type) {
    case 'own_agent':
      return { left: [own], handler: null, handlerAvatarSide: 'right' };
    case 'internal_a2a': {
      // The fallback is off for the peer. A single thread without an address goes to the local
      // agent above, and with the fallback both would open the same session.
      const threadId = findAgentThreadId(threads, identity, theirs, false);
      const slug = lastAddressSegment(identity);
      const peer = { key: 'counterparty', name: theirs, kind: 'own-agent', slug, threadId, ...other } as const;
      return { left: [peer], handler: own, handlerAvatarSide: 'left' };
    }
    case 'external_user_to_my_agent':
    case 'channel': {
      const username = usernameFromAddress(identity);
      // The lookup ignores case, but the username is handed on as the address spells it.
      const contactUsername = username && knownUsernames.has(username.toLowerCase()) ? username : null;
      const channel = type === 'channel' ? callerChannel || null : null;
      const person = { key: 'person', name: title, kind: 'person', contactUsername, channel, ...other } as const;
      return { left: [person], handler, handlerAvatarSide: 'right' };
    }
    default: {
      // With 'Reader' and the owner 'Ada' the header says 'Reader by Ada'; if the two names differ
      // only in case, the name stands alone.
      const owner = trimmed(conversation.counterparty_owner_display_name);
      // Others choose their names themselves; one that reads like the user's gives way to the title.
      const named = [theirs, owner].some(isMisleadingName)
        ? title
        : differsIgnoringCase(owner, theirs)
          ? `${theirs} by ${owner}`
          : theirs;
      // Somebody else's agent gets neither a slug nor a thread, so the header has no session to
      // open for it.
      const agent = { key: 'their-agent', name: named, kind: 'agent', ...other } as const;
      return { left: [agent], handler, handlerAvatarSide: 'right' };
    }
  }
}
