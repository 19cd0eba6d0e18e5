/** The conversations that the user has with somebody. */

import type { A2AConversation } from '../../../shared/a2a-records';
import { isAgentAddress, normalizeAddress, parseAgentAddress, stripLeadingAt } from '../../../shared/agent-address';
import { sortConversationsByUpdated } from '../a2a/conversation-display';
import { getSenderName, listParticipants } from '../a2a/parties';

/** The other side of the conversation that the user came from. */
export interface ConversationAgentProfile {
  conversationId: string;
  address: string;
  slug: string;
  name: string;
  description: string;
  avatar_url: string | null;
}

/**
 * Gives null unless the address is that of an agent and the conversation really names it as the
 * other side, so a stale conversation lends no name or picture to a different agent.
 */
export function getConversationAgentProfile(
  conversation: A2AConversation | undefined,
  address: string | null,
): ConversationAgentProfile | null {
  const agent = parseAgentAddress(address ?? '');
  // The parsed agent supplies the slug, while the address itself is kept as it was given for the
  // comparison and the result.
  if (!agent || !address || !conversation?.id) return null;
  const { self_linked, counterparty_is_current_user, counterparty_is_platform_agent } = conversation;
  // In these cases the other side is the user or an agent of the platform, which this profile
  // isn't meant to describe.
  if (self_linked || counterparty_is_current_user || counterparty_is_platform_agent) return null;
  // The caller counts only where both identities of the counterparty are missing or empty. If one
  // is there and doesn't match, the answer is null, even when the caller would have matched.
  const named = [conversation.counterparty_identity, conversation.counterparty_display_identity].filter(Boolean);
  const candidates = named.length ? named : [conversation.caller_identity];
  if (!candidates.some((one) => one?.trim().toLowerCase() === address.toLowerCase())) return null;
  return {
    conversationId: conversation.id,
    address,
    slug: agent.slug,
    name: conversation.counterparty_agent_name?.trim() || agent.slug,
    description: conversation.counterparty_agent_description ?? '',
    avatar_url: conversation.counterparty_avatar_url || null,
  };
}

/** The platform's agents have a conversation for each thing that they talk about. */
export function findPlatformAgentConversation(
  conversations: A2AConversation[],
  address: string | null,
  selectedId: string | null,
): A2AConversation | undefined {
  // An empty address has to stop here, before it is compared as a prefix of others.
  const wanted = normalizeAddress(address ?? '');
  if (!wanted) return undefined;
  const isAbout = (identity: string | null | undefined) => {
    // A match may be the same address or one that lies below the other, in either direction. In
    // normalized form "ann" and "ann/helper" fit each other, but "anna" doesn't fit "ann", because
    // a slash must follow the shorter one.
    const known = normalizeAddress(identity ?? '');
    return known !== '' && (known === wanted || known.startsWith(`${wanted}/`) || wanted.startsWith(`${known}/`));
  };
  const fitting = conversations.filter(
    (one) =>
      one.counterparty_is_platform_agent &&
      (isAbout(one.counterparty_identity) || isAbout(one.counterparty_display_identity)),
  );
  // The selected conversation wins only if it is among the fitting ones, so that the view doesn't
  // jump to another thread. Otherwise the first in the order of sortConversationsByUpdated is
  // taken, or undefined where nothing fits.
  return fitting.find(({ id }) => id === selectedId) ?? sortConversationsByUpdated(fitting)[0];
}

/**
 * Looks for the address on every side of a conversation, as local agent, caller, participant or
 * sender, and gives the first fitting one in the order of sortConversationsByUpdated, or
 * undefined.
 */
export function findConversationForAddress(
  conversations: A2AConversation[],
  address: string,
): A2AConversation | undefined {
  const wanted = normalizeAddress(address);
  // For a person, one agent among the participants rules a conversation out, even if the person
  // takes part in it too.
  const isPerson = !isAgentAddress(address);
  const isWith = (conversation: A2AConversation): boolean => {
    const { local_agent_identity, caller_identity, participants } = conversation;
    // What is meant for a person themself is not for an agent to answer.
    if (isPerson && listParticipants(participants).some(({ identity }) => isAgentAddress(identity))) return false;
    const identities = [
      local_agent_identity,
      caller_identity,
      ...listParticipants(participants).map(({ identity }) => identity),
      getSenderName(conversation),
    ];
    // Missing identities are compared as empty text, so without the first check an empty address
    // could match any conversation that lacks one of them.
    return wanted !== '' && identities.some((identity) => normalizeAddress(identity ?? '') === wanted);
  };
  return sortConversationsByUpdated(conversations.filter(isWith))[0];
}

/** For the list on a profile, which shows only what surely belongs to it. */
export function isConversationOf(
  conversation: A2AConversation,
  address: string,
  isOwn: boolean,
  slug: string,
): boolean {
  // Apart from the leading at sign the comparison below is exact. The slug by itself is enough
  // only for an own agent, since agents of different people can share a slug; any other must
  // appear as sender or participant.
  const bare = stripLeadingAt(address);
  return (
    (isOwn && conversation.agent_slug === slug) ||
    [getSenderName(conversation), ...listParticipants(conversation.participants).map(({ identity }) => identity)].some(
      (identity) => stripLeadingAt(identity ?? '') === bare,
    )
  );
}
