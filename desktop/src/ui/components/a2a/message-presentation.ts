/** On which side a message stands, under which name, to whom it is addressed and what answering it is called. */
import type { A2AMessage, A2AParticipant, A2AParticipants } from '../../../shared/a2a-records';
import { trimmed } from '../../../shared/values';
import { channelLabel } from '../../lib/channels';
import type { ConversationPresentation } from './classify-conversation';
import {
  agentNameFromIdentity,
  cleanDisplayName,
  differsIgnoringCase,
  firstText,
  identityDisplayLabel,
  isCurrentUserIdentity,
  isMisleadingName,
  normalizeIdentity,
} from './names';
import { listParticipants } from './parties';

export type BubbleKind = 'owner' | 'agent' | 'external';

export interface MessagePresentation {
  bubbleKind: BubbleKind;
  isSelf: boolean;
  isAgent: boolean;
  isOwnAgentMessage: boolean;
  shouldShowSenderLabel: boolean;
  senderLabel: string | null;
  /**
   * Set even when the sender label is null, because replies and other labels still need a name.
   */
  actionTargetName: string;
  longPressReplyTitle: string;
}

export interface MessageParticipantLabels {
  instructionTargetLabel: string | null;
  privateAgentReplyLabel: string | null;
  recipientLabel: string | null;
  senderLabel: string | null;
}

export interface MessageContext {
  message: A2AMessage;
  participants: A2AParticipants;
  /** The name for an agent that nothing else names. */
  agentName: string;
  currentUsername?: string | null;
  conversation: ConversationPresentation;
}

/**
 * The address has to match to the letter here, whereas the label code further down normalizes both
 * sides.
 */
const senderOf = (message: A2AMessage, participants: A2AParticipants): A2AParticipant | undefined =>
  listParticipants(participants).find(({ identity }) => identity === message.from);

export const getAuthorDisplayName = (message: A2AMessage): string => cleanDisplayName(message.author_display_name);

/** A name made of the address, where another one is known for that agent. */
export const nameMentionsOtherAgent = (author: string, sendingAgent: string, knownAgent: string): boolean =>
  author !== '' &&
  knownAgent !== '' &&
  differsIgnoringCase(sendingAgent, knownAgent) &&
  author.toLowerCase().includes(sendingAgent.toLowerCase()) &&
  !author.toLowerCase().includes(knownAgent.toLowerCase());

/**
 * A contact or human counts as the caller even if the participants do not list them.
 */
export const isCallerAuthoredMessage = (message: A2AMessage, participants: A2AParticipants): boolean =>
  senderOf(message, participants)?.role === 'caller' ||
  message.author_kind === 'human' ||
  message.author_kind === 'contact';

/**
 * Author kinds that are not listed here leave the decision to the other signs in getBubbleKind.
 */
const KIND_BY_AUTHOR: Partial<Record<string, BubbleKind>> = {
  owner: 'owner',
  agent: 'agent',
  human: 'external',
  contact: 'external',
};

export function getBubbleKind(message: A2AMessage, participants: A2AParticipants): BubbleKind {
  const { author_kind, authored_by, from } = message;
  // author_kind comes with the message and may be a string such as 'toString'. Without hasOwn the
  // lookup would return an inherited function as the kind.
  const byAuthor = Object.hasOwn(KIND_BY_AUTHOR, author_kind ?? '') ? KIND_BY_AUTHOR[author_kind!] : undefined;
  if (byAuthor) return byAuthor;
  if (authored_by === 'owner') return 'owner';
  if (authored_by === 'ai') return 'agent';
  if (trimmed(from) === '@you') return 'owner';
  const role = senderOf(message, participants)?.role;
  if (role) return role === 'delegate' ? 'agent' : 'external';
  return agentNameFromIdentity(from) ? 'agent' : 'external';
}

/** The conversation's own name for an agent that speaks in it. */
function knownAgentName(message: A2AMessage, conversation: ConversationPresentation | undefined): string {
  const from = normalizeIdentity(message.from);
  const isByAgent =
    message.author_kind === 'agent' || message.authored_by === 'ai' || agentNameFromIdentity(message.from) !== null;
  // An empty sender has to stop here, or it would equal an empty local identity and take on that
  // agent's name.
  if (!conversation || !isByAgent || !from) return '';
  const { localAgentIdentity, localAgentName, counterpartyAgentIdentity, counterpartyAgentName } = conversation;
  if (from === normalizeIdentity(localAgentIdentity)) return trimmed(localAgentName);
  return from === normalizeIdentity(counterpartyAgentIdentity) ? trimmed(counterpartyAgentName) : '';
}

export function getMessageSenderLabel(
  message: A2AMessage,
  participants: A2AParticipants,
  fallbackName: string,
  username?: string | null,
  conversation?: ConversationPresentation,
): string {
  // The label is worked out in full first and judged afterwards, so the check covers a name
  // whichever field it came from.
  const label = senderLabelOf(message, participants, fallbackName, username, conversation);
  // Others choose their names themselves; one that reads like the user's gives way to the address.
  const isTrusted =
    getBubbleKind(message, participants) === 'owner' ||
    isCurrentUserIdentity(message.from, username) ||
    (conversation?.counterpartyIsPlatformAgent &&
      normalizeIdentity(message.from) === normalizeIdentity(conversation.counterpartyAgentIdentity));
  return !isTrusted && isMisleadingName(label) ? identityDisplayLabel(message.from, 'Unknown') : label;
}

/**
 * Goes from the most specific name to the least: the signature, the conversation's name for the
 * agent, 'You' for the owner, the agent name in the address, the participant's name and finally
 * the raw address. The result is not yet checked for names that imitate the user, so callers
 * should use getMessageSenderLabel.
 */
function senderLabelOf(
  message: A2AMessage,
  participants: A2AParticipants,
  fallbackName: string,
  username: string | null | undefined,
  conversation: ConversationPresentation | undefined,
): string {
  const { authored_by } = message;
  const from = trimmed(message.from);
  const identity = normalizeIdentity(from);
  // Compared in normalized form, so that a different spelling of the address still finds the
  // owner's name.
  const match = listParticipants(participants).find((entry) => normalizeIdentity(entry.identity) === identity);
  const isOwn = isCurrentUserIdentity(from, username);
  const agent = agentNameFromIdentity(from);
  const known = knownAgentName(message, conversation);
  // Only agents of others get an owner in front: 'Reader' sent for Ada becomes "Ada's Reader",
  // while the user's own agent stays 'Scout'.
  const withOwner = (name: string): string => {
    const owner = cleanDisplayName(match?.sender_name);
    return !isOwn && differsIgnoringCase(owner, name) ? `${owner}'s ${name}` : name;
  };

  const author = getAuthorDisplayName(message);
  // If the signature merely repeats the address, as 'Owner Scout' does for an agent that the
  // conversation calls 'Planner', the known name replaces it.
  if (author) return nameMentionsOtherAgent(author, agent ?? '', known) ? withOwner(known) : author;
  if (known) return withOwner(known);
  if (authored_by === 'owner') return 'You';
  if (isOwn && agent) return agent;
  if (authored_by === 'ai') {
    const sender = trimmed(match?.sender_name);
    // A sender name equal to the address tells nothing new, so the name read from the address is
    // preferred.
    if (isOwn || !sender || sender === from) return firstText(agent, from, fallbackName) ?? '';
    return differsIgnoringCase(agent, sender) ? `${sender}'s ${agent}` : sender;
  }
  // Unlike `match` above, this needs the exact address and passes over entries without a name.
  const participant = listParticipants(participants).find(
    (entry) => entry.identity === message.from && entry.sender_name,
  );
  if (participant) {
    const { sender_name = '', role } = participant;
    return role === 'caller' && differsIgnoringCase(agent, sender_name) ? `${sender_name}'s ${agent}` : sender_name;
  }
  // For an address with a colon the part after the first one is used, up to the next if there is
  // one: 'tg:7' gives '7'.
  return from.includes(':') ? from.split(':')[1]! : from || 'Unknown';
}

export function getMessagePresentation(context: MessageContext): MessagePresentation {
  const { message, participants, agentName, currentUsername, conversation } = context;
  const { type, isOwnAgentConversation, isChannelConversation, callerIsCurrentUser } = conversation;
  const bubbleKind = getBubbleKind(message, participants);
  const isSelf = bubbleKind === 'owner';
  const isAgent = bubbleKind === 'agent';
  const isWithOthersAgent = type === 'external_a2a' || type === 'external_agent_chat';
  const localIdentity = normalizeIdentity(conversation.localAgentIdentity);
  // A delegate counts as the user's own agent only when the other side is not somebody else's
  // agent, since there the delegate may be theirs. The empty check keeps a missing local identity
  // from matching a missing sender.
  const isOwnAgentMessage =
    isAgent &&
    ((localIdentity !== '' && normalizeIdentity(message.from) === localIdentity) ||
      (senderOf(message, participants)?.role === 'delegate' && !isWithOthersAgent) ||
      isCurrentUserIdentity(message.from, currentUsername));
  const isByCaller = isCallerAuthoredMessage(message, participants);
  const delegates = listParticipants(participants).filter(({ role }) => role === 'delegate').length;
  // The user's own messages carry no label, and with an own agent only what a caller wrote does.
  // Elsewhere an agent's label is left out only if it would tell nothing: one delegate at most,
  // the caller is the user, and neither a channel nor somebody else's agent is involved.
  const shouldShowSenderLabel =
    !isSelf &&
    (!isOwnAgentConversation || isByCaller) &&
    ((isAgent && isWithOthersAgent) ||
      isChannelConversation ||
      isByCaller ||
      delegates > 1 ||
      !isAgent ||
      !callerIsCurrentUser);
  const name = getMessageSenderLabel(message, participants, agentName, currentUsername, conversation);
  // Between two own agents the peer can be instructed as well, even if it does not count as the
  // own agent of this conversation.
  const isInstructed = isOwnAgentMessage || (isAgent && type === 'internal_a2a');
  return {
    bubbleKind,
    isSelf,
    isAgent,
    isOwnAgentMessage,
    shouldShowSenderLabel,
    senderLabel: shouldShowSenderLabel ? name : null,
    actionTargetName: name,
    longPressReplyTitle: isInstructed ? `Instruct ${name}` : `Reply directly to ${name}`,
  };
}

/**
 * Names sender, recipient or instruction target by the type of the conversation. The quoted
 * message runs through the same presentation as the message itself, so both are named by the same
 * rules.
 */
export function messageParticipantLabels(
  context: MessageContext & { quotedMessage?: A2AMessage | null },
): MessageParticipantLabels {
  const { message, participants, agentName, currentUsername, conversation, quotedMessage } = context;
  const shown = getMessagePresentation(context);
  const quoted = quotedMessage ? getMessagePresentation({ ...context, message: quotedMessage }) : null;
  const { isSelf, isOwnAgentMessage, actionTargetName: target } = shown;
  const localIdentity = normalizeIdentity(conversation.localAgentIdentity);
  const peerIdentity = normalizeIdentity(conversation.counterpartyAgentIdentity);
  const localName = trimmed(conversation.localAgentName) || null;
  const peerName = trimmed(conversation.counterpartyAgentName) || null;
  const remote = trimmed(message.metadata?.remote_context_target_identity);
  const isForOwnerOnly = message.metadata?.local_owner_only === true;

  // Names an address as if it had sent the message. The author fields are taken out first, because
  // otherwise the real author's signature would be returned for the other address.
  const labelOf = (address: string): string => {
    const { author_display_name, author_kind, authored_by, ...unsigned } = message;
    const sent = { ...unsigned, from: address };
    return getMessageSenderLabel(sent, participants, agentName, currentUsername, conversation);
  };
  // A match with a nameless agent gives null and not `otherwise`, which is kept for addresses that
  // belong to neither agent.
  const nameOf = (address: string, otherwise: string | null): string | null => {
    const identity = normalizeIdentity(address);
    if (identity && identity === localIdentity) return localName;
    return identity && identity === peerIdentity ? peerName : otherwise;
  };
  // The shown name also counts, which catches an agent writing from an address that the
  // conversation does not know.
  const isFrom = (identity: string, name: string | null): boolean =>
    (identity !== '' && normalizeIdentity(message.from) === identity) ||
    (name !== null && !differsIgnoringCase(name, target));

  const labels: MessageParticipantLabels = {
    instructionTargetLabel: null,
    privateAgentReplyLabel: null,
    recipientLabel: null,
    senderLabel: shown.senderLabel,
  };
  // The private label already contains the sender's name, so the sender label is cleared beside
  // it. With null the sender label stays.
  const withPrivateReply = (label: string | null): MessageParticipantLabels => {
    labels.privateAgentReplyLabel = label;
    if (label) labels.senderLabel = null;
    return labels;
  };

  switch (conversation.type) {
    case 'own_agent':
      return labels;

    case 'channel': {
      const isToCaller = quotedMessage && senderOf(quotedMessage, participants)?.role === 'caller';
      // `quoted` cannot be null here, since isToCaller holds only when there is a quoted message.
      if (isSelf && isToCaller) labels.recipientLabel = quoted!.actionTargetName;
      // What the other side never reads must not look as if it had gone there.
      if (isSelf && quoted?.isOwnAgentMessage) labels.instructionTargetLabel = quoted.actionTargetName;
      // This returns before the channel is added: a message that stays with the user must not read
      // "via Telegram".
      if (isOwnAgentMessage && isForOwnerOnly) return withPrivateReply(`${target} to you only`);
      if (!isSelf && message.channel && shown.senderLabel) {
        labels.senderLabel = `${shown.senderLabel} via ${channelLabel(message.channel)}`;
      }
      return labels;
    }

    case 'internal_a2a': {
      // A target equal to the sender says nothing about an addressee and is treated as if there
      // were none.
      const isToOther = remote !== '' && normalizeIdentity(remote) !== normalizeIdentity(message.from);
      const addressee = isToOther ? (nameOf(remote, null) ?? labelOf(remote)) : null;
      if (isSelf) {
        // The user's message goes to the quoted agent if there is one, otherwise to the local
        // agent. An explicit addressee overrules both.
        const answered = quoted?.isAgent ? nameOf(quotedMessage!.from, quoted.actionTargetName) : localName;
        labels.recipientLabel = addressee ?? answered;
        return labels;
      }
      // Without an addressee, the local agent is taken to speak to the user, and the peer to the
      // local agent, provided that one has a name. With Scout as the local agent, this gives
      // 'Scout to you' and plain 'Planner'.
      const isToUser = shown.isAgent && !addressee && isFrom(localIdentity, localName);
      const isToLocal = shown.isAgent && !addressee && !isToUser && isFrom(peerIdentity, peerName) && localName;
      if (isForOwnerOnly || isToUser) return withPrivateReply(`${target} to you`);
      return withPrivateReply(addressee || isToLocal ? target : null);
    }

    default: {
      // A remote target means that the own agent's message goes out to the other side, so it must
      // not be labelled as private.
      if (!isSelf) return withPrivateReply(isOwnAgentMessage && !remote ? `${target} to you only` : null);
      // When a person writes to the user's agent, the remote target is ignored and only a quoted
      // message of that agent makes an instruction.
      const isToLocal = conversation.type !== 'external_user_to_my_agent' && remote !== '';
      if (isToLocal && normalizeIdentity(remote) === localIdentity) {
        labels.instructionTargetLabel = localName ?? labelOf(remote);
      } else if (quoted?.isOwnAgentMessage) labels.instructionTargetLabel = quoted.actionTargetName;
      return labels;
    }
  }
}
