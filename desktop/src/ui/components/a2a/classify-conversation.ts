/*
 * Sorts a conversation into one of six kinds and gathers the names and addresses of both sides
 * that this rests on. The parties are worked out first; an ordered run of tests then weighs them
 * together with the record's own flags, and the first match decides. The result carries the kind
 * and the parties together, so callers needn't derive either again. Nothing is stored, and the
 * order of the tests is part of their meaning.
 */
import type { A2AConversation, A2AParticipants } from '../../../shared/a2a-records';
import { trimmed } from '../../../shared/values';
import { agentNameFromIdentity, differsIgnoringCase, isCurrentUserIdentity } from './names';
import {
  getCallerParticipant,
  getCounterpartyAgentName,
  getCounterpartyIdentity,
  getLocalAgentName,
  listParticipants,
} from './parties';

/** Who talks with whom, as the user sees it. */
export type ConversationKind =
  /** The user with an agent of their own. */
  | 'own_agent'
  /** Two agents of the user. */
  | 'internal_a2a'
  | 'external_user_to_my_agent'
  /** The user themself with somebody else's agent. */
  | 'external_agent_chat'
  | 'external_a2a'
  | 'channel';

/**
 * The first three flags after the type restate it, so at most one of them is true.
 * callerIsCurrentUser is independent of them.
 */
export interface ConversationPresentation {
  type: ConversationKind;
  isChannelConversation: boolean;
  isOwnAgentConversation: boolean;
  isInternalA2AConversation: boolean;
  callerIsCurrentUser: boolean;
  localAgentIdentity: string | null;
  localAgentName: string | null;
  counterpartyAgentIdentity: string | null;
  counterpartyAgentName: string | null;
  /** Its name is the platform's own choice. */
  counterpartyIsPlatformAgent: boolean;
}

export function classifyConversation(
  conversation: A2AConversation,
  participants: A2AParticipants,
  username?: string | null,
): ConversationPresentation {
  // The address on the record goes first. The search for a caller uses the participants passed in,
  // which replace those on the conversation.
  const callerAddress =
    conversation.caller_identity || getCallerParticipant({ ...conversation, participants })?.identity;
  // If the record names no counterparty address, the caller's stands in for it; blank addresses
  // become null, so a plain null test is enough later on.
  const parties = {
    callerIsCurrentUser: isCurrentUserIdentity(callerAddress, username),
    localAgentIdentity: trimmed(conversation.local_agent_identity) || null,
    localAgentName: getLocalAgentName(conversation),
    counterpartyAgentIdentity: getCounterpartyIdentity(conversation) ?? (trimmed(callerAddress) || null),
    counterpartyAgentName: getCounterpartyAgentName(conversation),
  };
  const type = kindOf(conversation, participants, parties, username);
  return {
    type,
    isChannelConversation: type === 'channel',
    isOwnAgentConversation: type === 'own_agent',
    isInternalA2AConversation: type === 'internal_a2a',
    counterpartyIsPlatformAgent: conversation.counterparty_is_platform_agent === true,
    ...parties,
  };
}

type Parties = Pick<
  ConversationPresentation,
  | 'callerIsCurrentUser'
  | 'localAgentIdentity'
  | 'localAgentName'
  | 'counterpartyAgentIdentity'
  | 'counterpartyAgentName'
>;

/**
 * Tests run from the surest sign to the weakest, and the last return takes whatever is left, an
 * unfamiliar source included.
 */
function kindOf(
  conversation: A2AConversation,
  participants: A2AParticipants,
  parties: Parties,
  username: string | null | undefined,
): ConversationKind {
  const { source, self_linked, counterparty_is_current_user, counterparty_role } = conversation;
  const { localAgentIdentity, localAgentName, counterpartyAgentIdentity, counterpartyAgentName } = parties;
  // An address from which no agent name can be read belongs to a person, or is missing.
  const counterpartyIsAgent = agentNameFromIdentity(counterpartyAgentIdentity) !== null;
  // Wider than the flag on the record: an agent address under the user's own name counts as well.
  const counterpartyIsCurrentUser =
    counterparty_is_current_user === true ||
    (counterpartyIsAgent && isCurrentUserIdentity(counterpartyAgentIdentity, username));

  // Stands before the channel test, so a self-linked conversation is an own-agent one whatever its
  // source.
  if (self_linked) return 'own_agent';
  if (source === 'channel') return 'channel';
  // Asks for the flag itself, not the wider value worked out above.
  if (source === 'a2a_user' && counterparty_is_current_user) return 'own_agent';
  if (source === 'a2a' && counterpartyIsCurrentUser && localAgentName) {
    // The other side is the user and no second agent is named, so the user is talking with their
    // agent in person.
    if (!counterpartyAgentName) return 'own_agent';
    // A different address or a different name is enough to tell two agents apart. If neither
    // differs, the conversation goes on to the tests below.
    const areTwo =
      (counterpartyAgentIdentity && differsIgnoringCase(localAgentIdentity, counterpartyAgentIdentity)) ||
      differsIgnoringCase(localAgentName, counterpartyAgentName);
    if (areTwo) return 'internal_a2a';
  }
  // Participants without an address are skipped and don't count against the test that follows.
  const addresses = listParticipants(participants).flatMap(({ identity }) => identity || []);
  const areAllOwn = addresses.every((address) => isCurrentUserIdentity(address, username));
  if (areAllOwn && addresses.filter((address) => address.includes('/')).length >= 2) return 'internal_a2a';
  // Neither an agent nor the user, and either in the caller's role or from a user source: an
  // outside person has come to the user's agent.
  if (
    !counterpartyIsAgent &&
    !parties.callerIsCurrentUser &&
    (counterparty_role === 'caller' || source === 'a2a_user')
  ) {
    return 'external_user_to_my_agent';
  }
  // An agent counterparty that isn't the user's makes a user-sourced conversation a direct chat;
  // all that remains is agent to agent.
  return source === 'a2a_user' && counterpartyIsAgent && !counterpartyIsCurrentUser
    ? 'external_agent_chat'
    : 'external_a2a';
}
