/** Who has written a message: their name, their picture and the profile that it leads to. */

import type { A2AConversation, A2AMessage, A2AParticipant, A2AParticipants } from '../../../shared/a2a-records';
import { normalizeAddress, parseAgentAddress } from '../../../shared/agent-address';
import type { AgentRecord } from '../../../shared/types';
import { trimmed } from '../../../shared/values';
import { channelLabel } from '../../lib/channels';
import { getMessageSenderLabel } from './message-presentation';
import {
  agentNameFromIdentity,
  differsIgnoringCase,
  identityDisplayLabel,
  isCurrentUserIdentity,
  isMisleadingName,
} from './names';
import { listParticipants } from './parties';

export interface ChannelSenderInfo {
  kind: 'owner' | 'agent' | 'external';
  /**
   * An owner's message has null here unless it was written on the channel and carries a display
   * name.
   */
  label: string | null;
}

export type SenderProfileTarget = { label: string } & (
  | { kind: 'user'; username: string }
  | { kind: 'own-agent'; slug: string }
  | { kind: 'external-agent'; identity: string }
);

/** "Ada's Scout": the name that a participant goes by, with the agent that speaks for them. */
function nameWithAgent(participant: A2AParticipant | null | undefined, name: string): string {
  const agent = agentNameFromIdentity(participant?.identity);
  // A misleading name gives way to the label of the identity, and the next line then adds no agent
  // to it.
  const shown = isMisleadingName(name) ? identityDisplayLabel(participant?.identity, 'Unknown sender') : name;
  // The name Ada with the agent Scout gives "Ada's Scout"; where differsIgnoringCase finds no
  // difference, the name stands alone.
  return differsIgnoringCase(agent, shown) && !isMisleadingName(name) ? `${shown}'s ${agent}` : shown;
}

export function channelSenderLabel(participant: A2AParticipant | null | undefined, fallback: string): string {
  const name = trimmed(participant?.sender_name) || trimmed(fallback) || 'Unknown sender';
  const channel = channelLabel(participant?.channel);
  // An empty channel label adds nothing. It has to be an empty string, since null or undefined
  // would be joined on as a word.
  return nameWithAgent(participant, name) + (channel && ` via ${channel}`);
}

/**
 * Unlike channelSenderLabel it names no channel, takes both names untrimmed and has no last resort
 * for an empty fallback.
 */
export const requesterLabel = (participant: A2AParticipant | null | undefined, fallback: string): string =>
  nameWithAgent(participant, participant?.sender_name || fallback);

/** Who has written in a conversation over a messaging service, where people, agents and the user share one side. */
export function getChannelSenderInfo(
  message: A2AMessage,
  participants: A2AParticipants,
  agentName: string,
): ChannelSenderInfo {
  // Worked out only in the branches that need it; the owner's branches never call it.
  const name = () => getMessageSenderLabel(message, participants, agentName);
  const { author_kind, authored_by, author_source } = message;
  // The kind of author outweighs authored_by: a message with author_kind "human" and authored_by
  // "owner" is external.
  if (author_kind === 'agent') return { kind: 'agent', label: name() };
  if (author_kind === 'human' || author_kind === 'contact') return { kind: 'external', label: name() };
  if (author_kind === 'owner' || authored_by === 'owner') {
    // Yields false for another source and may be an empty string; both become null in the label
    // below.
    const own = author_source === 'channel' && trimmed(message.author_display_name);
    return { kind: 'owner', label: own || null };
  }
  // Reached only when neither author_kind nor an owner in authored_by has settled it. The identity
  // must equal the sender's address exactly, as nothing is normalized here.
  const sender = listParticipants(participants).find(({ identity }) => identity === message.from);
  if (sender?.role === 'caller') {
    return { kind: 'external', label: channelSenderLabel(sender, sender.sender_name || name()) };
  }
  if (sender?.role === 'delegate' || authored_by === 'ai') return { kind: 'agent', label: agentName };
  // What no rule above has claimed counts as the owner's, such as a message from an unlisted
  // address that isn't marked as written by the AI.
  return { kind: 'owner', label: null };
}

interface SenderContext {
  message: A2AMessage;
  conversation: A2AConversation;
  currentUsername: string | null;
  /** The user's own agents. */
  localAgents: AgentRecord[];
}

/**
 * Finds the user's agent behind a message. The address has to belong to the user, by their
 * username or by that of the conversation's local agent, and its slug has to be among the local
 * agents.
 */
export function findSendingOwnAgent(context: SenderContext): AgentRecord | null {
  const { message, conversation, currentUsername, localAgents } = context;
  const sender = parseAgentAddress(message.from);
  if (!sender) return null;
  // Without a local address the comparison below is with undefined, which equals no username, so
  // only isCurrentUserIdentity can still make the sender the user's own.
  const local = parseAgentAddress(conversation.local_agent_identity || conversation.local_agent_display_identity || '');
  const isOwn =
    isCurrentUserIdentity(message.from, currentUsername) ||
    sender.username.toLowerCase() === local?.username.toLowerCase();
  return (isOwn && localAgents.find(({ slug }) => slug === sender.slug)) || null;
}

/**
 * Both sides are normalized before they are compared. A message without a sender matches nothing;
 * otherwise it would match any address that the conversation lacks.
 */
const isFromAnyAddress = (message: A2AMessage, ...addresses: (string | null | undefined)[]): boolean => {
  const from = normalizeAddress(message.from ?? '');
  return from !== '' && addresses.some((address) => normalizeAddress(address ?? '') === from);
};

const authorKind = (message: A2AMessage): string => trimmed(message.author_kind).toLowerCase();
const isPerson = (kind: string): boolean => kind === 'human' || kind === 'contact';

interface Pictures {
  currentUserAvatarUrl: string | null;
  counterpartyUserAvatarUrl: string | null;
}

/**
 * Goes from the surest sign to the weakest: the kind of author, then an own agent, then the
 * addresses of the conversation, and last who is said to have written it. Moving a step up changes
 * whose face is shown.
 */
export function resolveMessageAvatarUrl(context: SenderContext & Pictures): string | null {
  const { message, conversation, currentUsername } = context;
  const kind = authorKind(message);
  // Being authored by the owner is not enough by itself: the address must be the user's too, and
  // the kind must not say that a person on the other side wrote it.
  const isOwner =
    kind === 'owner' ||
    (!isPerson(kind) && message.authored_by === 'owner' && isCurrentUserIdentity(message.from, currentUsername));
  if (isOwner) return context.currentUserAvatarUrl;
  if (isPerson(kind)) return context.counterpartyUserAvatarUrl;
  const agent = findSendingOwnAgent(context);
  // An own agent without a picture ends the search with null, so the conversation's pictures are
  // not tried for it.
  if (agent) return agent.card.avatar_url || null;
  const { local_agent_avatar_url: ours = null, counterparty_avatar_url: theirs = null } = conversation;
  if (isFromAnyAddress(message, conversation.local_agent_identity, conversation.local_agent_display_identity)) {
    return ours;
  }
  const { counterparty_identity, counterparty_display_identity, caller_identity } = conversation;
  if (isFromAnyAddress(message, counterparty_identity, counterparty_display_identity, caller_identity)) return theirs;
  // An own agent that was deleted meanwhile never wears the other side's face.
  if (isCurrentUserIdentity(message.from, currentUsername)) return ours;
  // For an agent's message with ours null and theirs "b.png" the result is "b.png"; for any other
  // message ours is not considered at all.
  return message.authored_by === 'ai' || kind === 'agent' ? ours || theirs : theirs;
}

/** Nothing where there is no profile to open. */
export function resolveMessageSenderProfile(
  context: SenderContext & { counterpartyUsername: string | null },
): SenderProfileTarget | null {
  // Follows the order of the picture above, but an owner is recognized by author_kind alone,
  // without a look at authored_by.
  const { message, currentUsername, counterpartyUsername } = context;
  const kind = authorKind(message);
  const label = trimmed(message.author_display_name) || 'sender';
  if (kind === 'owner') {
    return currentUsername ? { kind: 'user', username: currentUsername, label: 'your profile' } : null;
  }
  // A person without a known username gets null at once and is never taken for an agent by their
  // address.
  if (isPerson(kind)) return counterpartyUsername ? { kind: 'user', username: counterpartyUsername, label } : null;
  const agent = findSendingOwnAgent(context);
  if (agent) return { kind: 'own-agent', slug: agent.slug, label: agent.card.name || agent.slug };
  // The address only has to parse; it is handed on as the message has it, not normalized.
  return parseAgentAddress(message.from ?? '') ? { kind: 'external-agent', identity: message.from, label } : null;
}
