/** The two sides of a conversation: the user's own agent, and whoever is on the other end. */
import type { A2AConversation, A2AParticipant, A2AParticipants } from '../../../shared/a2a-records';
import { isPlainObject, isText, trimmed } from '../../../shared/values';
import { agentNameFromIdentity, cleanDisplayName, differsIgnoringCase, firstText } from './names';

/** In the order of the record: the first that fits counts. */
export const listParticipants = (participants: A2AParticipants | null | undefined): A2AParticipant[] =>
  Object.values(participants ?? {}).filter(isPlainObject) as unknown as A2AParticipant[];

export const getCallerParticipant = (conversation: A2AConversation): A2AParticipant | undefined =>
  listParticipants(conversation.participants).find(({ role }) => role === 'caller');

export const getCallerChannel = (conversation: A2AConversation): string | undefined =>
  getCallerParticipant(conversation)?.channel;

/**
 * Takes the first text that isn't empty, from the caller's own name down to the first eight
 * characters of the conversation's id, and returns it untrimmed. The fallback counts only when
 * even the id gives nothing.
 */
export function getSenderName(conversation: A2AConversation, fallback = 'Unknown sender'): string {
  if (conversation.self_linked) return 'You';
  const caller = getCallerParticipant(conversation);
  const { caller_identity, agent_name, id } = conversation;
  const names = [caller?.sender_name, caller?.identity, caller_identity, agent_name, id?.slice(0, 8)];
  return names.find((name) => isText(name) && name !== '') ?? fallback;
}

/**
 * For these conversations `agent_name` and `agent_slug` aren't taken as names of the local agent;
 * the two functions below leave them out.
 */
const isFromPerson = ({ source, self_linked }: A2AConversation): boolean => source === 'a2a_user' && !self_linked;

export const getLocalAgentDetail = (conversation: A2AConversation): string => {
  const { local_agent_name, agent_name, agent_slug } = conversation;
  return firstText(local_agent_name, ...(isFromPerson(conversation) ? [] : [agent_name, agent_slug])) ?? '';
};

export const getLocalAgentName = (conversation: A2AConversation): string | null => {
  const { local_agent_name, agent_name, local_agent_identity } = conversation;
  const own = isFromPerson(conversation) ? null : agent_name;
  return firstText(local_agent_name, own, agentNameFromIdentity(local_agent_identity));
};

export function getCounterpartyIdentity(conversation: A2AConversation): string | null {
  const local = trimmed(conversation.local_agent_identity);
  const named = trimmed(conversation.counterparty_identity);
  const others = listParticipants(conversation.participants).map(({ identity }) => trimmed(identity));
  return [named, ...others].find((identity) => identity && identity !== local) ?? (named || null);
}

/**
 * Without an address this finds nobody, because a trimmed identity is a text and never equals
 * null.
 */
export function getCounterpartyParticipant(conversation: A2AConversation): A2AParticipant | undefined {
  const address = getCounterpartyIdentity(conversation);
  return listParticipants(conversation.participants).find(({ identity }) => trimmed(identity) === address);
}

export const getCounterpartyAgentName = (conversation: A2AConversation): string | null =>
  firstText(conversation.counterparty_agent_name, agentNameFromIdentity(getCounterpartyIdentity(conversation)));

export function getExternalConversationTitle(conversation: A2AConversation, fallback: string | null): string {
  const agent = getCounterpartyAgentName(conversation);
  if (conversation.counterparty_is_platform_agent && agent) return agent;
  // Cleaning can leave an empty text, so `||` is needed here to go on to the participant's name.
  const owner =
    cleanDisplayName(conversation.counterparty_owner_display_name) ||
    cleanDisplayName(getCounterpartyParticipant(conversation)?.sender_name);
  // Both names appear only if they differ: "Robin" and "Helper" give "Robin · Helper", while
  // "Scout" and "scout" fall through to a single name.
  if (agent && differsIgnoringCase(owner, agent)) return `${owner} · ${agent}`;
  const display = cleanDisplayName(conversation.counterparty_display_name);
  return firstText(display, agent, owner, cleanDisplayName(fallback)) ?? 'Conversation';
}
