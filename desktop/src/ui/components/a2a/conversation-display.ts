/** How a conversation is titled, described and pictured, the same wherever it stands. */
import type { A2AConversation } from '../../../shared/a2a-records';
import { trimmed } from '../../../shared/values';
import { type ConversationKind, classifyConversation } from './classify-conversation';
import {
  agentNameFromIdentity,
  cleanDisplayName,
  differsIgnoringCase,
  firstText,
  identityDisplayLabel,
  isCurrentUserIdentity,
  isMisleadingName,
  withYouSuffix,
} from './names';
import {
  getCallerParticipant,
  getCounterpartyAgentName,
  getCounterpartyIdentity,
  getExternalConversationTitle,
  getLocalAgentDetail,
  getLocalAgentName,
  getSenderName,
  listParticipants,
} from './parties';
import { getDealContextLabel } from './platform-agents';

/**
 * The first of two stages: getConversationHeader names the other side, and conversationDisplayInfo
 * turns that into a title, detail and avatar name fit for the kind of conversation.
 */
export interface ConversationHeaderInfo {
  displayName: string;
  detail: string | null;
  agentName: string | null;
}

/**
 * The detail is null when there is nothing to add to the title, so a second line can be left out.
 */
export interface ConversationDisplayInfo {
  title: string;
  detail: string | null;
  avatarName: string;
  type: ConversationKind;
}

/**
 * Goes from what the record states outright to what must be worked out: self-linked, a stated
 * counterparty, a channel, the user as caller, and last somebody else as caller.
 */
export function getConversationHeader(
  conversation: A2AConversation,
  displayName?: string | null,
  username?: string | null,
): ConversationHeaderInfo {
  const localDetail = getLocalAgentDetail(conversation);
  // Drops the local agent's detail when it would repeat the name beside it.
  const detailBeside = (name: string) => (differsIgnoringCase(localDetail, name) ? localDetail : null);

  // The other side is the user, so no counterparty is looked for, and their own name gets the
  // suffix.
  if (conversation.self_linked) {
    const own = trimmed(displayName);
    return { displayName: own ? `${own} (You)` : 'You', detail: localDetail || null, agentName: null };
  }
  const counterparty = trimmed(conversation.counterparty_display_name);
  if (counterparty) {
    const agentName = trimmed(conversation.counterparty_agent_name) || null;
    // With an agent named, the detail is compared with the agent and not with its owner.
    return { displayName: counterparty, detail: detailBeside(agentName ?? counterparty), agentName };
  }

  const sender = getSenderName(conversation);
  // The address of the calling participant goes first; the one on the record stands in when that
  // is missing.
  const callerAddress = getCallerParticipant(conversation)?.identity || conversation.caller_identity;
  const name = withYouSuffix(sender, callerAddress, displayName, username);
  // Returned before the caller is compared with the user, so a channel conversation keeps the
  // sender's name whoever began it.
  if (conversation.source === 'channel') return { displayName: name, detail: detailBeside(name), agentName: null };
  // The user began it, so the header has to name the other end and not the caller.
  if (isCurrentUserIdentity(callerAddress, username)) {
    const delegate = listParticipants(conversation.participants).find(({ role }) => role === 'delegate');
    // The stated address goes first, then the delegate's; the caller's own is the last resort.
    const target = conversation.counterparty_display_identity || delegate?.identity || callerAddress;
    const agent = firstText(agentNameFromIdentity(target), sender);
    return {
      displayName: identityDisplayLabel(target, name, displayName, username),
      detail: detailBeside(agent ?? ''),
      agentName: agent,
    };
  }
  const agent = agentNameFromIdentity(callerAddress);
  // An agent called like its owner is mentioned once. 'Ann' with the agent 'helper' gives 'Ann ·
  // helper'; with the agent 'ann' it gives 'Ann'.
  const isNamed = agent !== null && differsIgnoringCase(agent, name);
  return {
    displayName: isNamed ? `${name} · ${agent}` : name,
    detail: detailBeside(isNamed ? agent : name),
    agentName: agent,
  };
}

/**
 * Expects the header built from the same conversation, and draws on it wherever the record has no
 * better name.
 */
export function conversationDisplayInfo(
  conversation: A2AConversation,
  header: ConversationHeaderInfo,
  username?: string | null,
): ConversationDisplayInfo {
  // The classifier needs a participants object, so a missing one becomes empty.
  const { type } = classifyConversation(conversation, conversation.participants ?? {}, username);
  const localName = getLocalAgentName(conversation);
  const peerName = getCounterpartyAgentName(conversation);
  /** Others choose their names themselves; one that reads like the user's gives way to the address. */
  const named = (title: string) =>
    isMisleadingName(title) && !conversation.counterparty_is_platform_agent
      ? identityDisplayLabel(getCounterpartyIdentity(conversation), 'Unknown sender')
      : title;

  switch (type) {
    // The title already names the agent, so there is no detail.
    case 'own_agent': {
      const { counterparty_agent_name } = conversation;
      // The local agent's name goes first. The display name, which here may be the user's own, is
      // used when no agent name or detail has text.
      const title =
        firstText(localName, header.agentName, counterparty_agent_name, header.detail) ?? header.displayName;
      return { title, detail: null, avatarName: title, type };
    }
    case 'internal_a2a': {
      // A missing name takes the ampersand with it: 'Scout' and 'Helper' give 'Scout & Helper',
      // 'Helper' alone gives 'Helper'.
      const title = [peerName, localName].filter(Boolean).join(' & ') || header.displayName;
      return { title, detail: null, avatarName: peerName ?? title, type };
    }
    case 'external_user_to_my_agent': {
      // Cleaned before it is checked, so the check sees the very title that would be shown.
      const title = named(cleanDisplayName(header.displayName));
      return { title, detail: localName ?? header.detail, avatarName: title, type };
    }
    case 'channel': {
      const title = named(header.displayName);
      // The avatar goes by the agent if the header knows one, and otherwise by the title.
      return { title, detail: header.detail, avatarName: header.agentName ?? title, type };
    }
    default: {
      const title = named(getExternalConversationTitle(conversation, header.displayName));
      // The user's agent by name, or else by the header's detail.
      const ours = cleanDisplayName(localName) || cleanDisplayName(header.detail);
      const deal = getDealContextLabel(conversation);
      // The deal comes before the user's agent. An agent called like the deal is left out, and so
      // is either text if it repeats the title. 'Deal 7' and 'Helper' under the title 'Ann' give
      // 'Deal 7 · Helper'.
      const details = [deal, differsIgnoringCase(ours, deal) ? ours : null].filter((text) =>
        differsIgnoringCase(text, title),
      );
      // With no details left the joined text is empty and becomes null.
      return { title, detail: details.join(' · ') || null, avatarName: peerName ?? title, type };
    }
  }
}

/** Newest first. */
export const sortConversationsByUpdated = (conversations: A2AConversation[]): A2AConversation[] =>
  conversations
    .map((conversation) => ({ conversation, time: Date.parse(conversation.updated_at) || 0 }))
    .sort((a, b) => b.time - a.time)
    .map(({ conversation }) => conversation);
