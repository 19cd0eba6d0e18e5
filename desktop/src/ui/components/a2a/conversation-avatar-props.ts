/*
 * Chooses the pictures, names and layout of a conversation's avatar from its kind. The main name
 * comes from the display info, so it follows what was worked out there.
 */
import type { A2AConversation } from '../../../shared/a2a-records';
import type { ConversationAvatarProps } from './ConversationAvatar';
import type { ConversationDisplayInfo } from './conversation-display';
import { getCallerChannel } from './parties';

/** Whose pictures stand for a conversation. */
export function conversationAvatarProps(
  conversation: A2AConversation,
  { type, avatarName: mainName }: ConversationDisplayInfo,
): ConversationAvatarProps {
  const { counterparty_avatar_url: theirs, local_agent_avatar_url: ours } = conversation;
  // The user's agent as the second picture, spread in just for peers and for the badge.
  const sub = { subName: conversation.local_agent_name || conversation.local_agent_slug, subImageUrl: ours };
  switch (type) {
    case 'own_agent':
      // One picture is enough here; the other side's fills in when the local agent has none.
      return { mainName, mainImageUrl: ours || theirs };
    case 'internal_a2a':
      return { mainName, mainImageUrl: theirs, variant: 'peers', ...sub };
    case 'channel': {
      const channel = getCallerChannel(conversation)?.trim();
      // Compared without regard to case. A blank or missing channel, or 'kavu', gets the plain
      // avatar without a variant.
      const isOutside = channel && channel.toLowerCase() !== 'kavu';
      return { mainName, mainImageUrl: theirs, ...(isOutside ? { variant: 'channel', channel } : {}) };
    }
    default:
      return { mainName, mainImageUrl: theirs, variant: 'badge', ...sub };
  }
}
