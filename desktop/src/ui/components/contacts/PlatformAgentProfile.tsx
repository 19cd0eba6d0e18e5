/*
 * Shows the profile of a platform agent with the latest conversations held with it. The
 * conversations come from the store, are narrowed to this agent, and are turned into the entries
 * that the shared recent list takes. The message button opens the conversation named in the
 * profile and does not begin a new one.
 */
import { useMemo } from 'react';
import { useA2AStore } from '../../store/useA2AStore';
import { showConversation } from '../a2a/compose-target';
import { sortConversationsByUpdated } from '../a2a/conversation-display';
import { getDealContextLabel, isPlatformAgentConversationFor, type PlatformAgentInfo } from '../a2a/platform-agents';
import { Profile, ProfileMessageButton } from './profile-parts';
import { type RecentConversation, RecentList } from './RecentConversations';

/** One of the platform's own agents. */
export function PlatformAgentProfile({ profile }: { profile: PlatformAgentInfo }) {
  const conversations = useA2AStore((state) => state.conversations);
  // Sorting comes before the cut to ten, so the cut follows the sorted order and not the store's.
  // A last message of blanks only reads as 'No messages yet', and a date that cannot be parsed
  // gives NaN, which becomes 0.
  const recent = useMemo(
    () =>
      sortConversationsByUpdated(conversations.filter((one) => isPlatformAgentConversationFor(profile, one)))
        .slice(0, 10)
        .map(
          (conversation): RecentConversation => ({
            id: conversation.id,
            kind: 'a2a',
            title: getDealContextLabel(conversation) ?? profile.name,
            detail: conversation.last_message?.trim() || 'No messages yet',
            time: Date.parse(conversation.updated_at) || 0,
          }),
        ),
    [conversations, profile],
  );
  return (
    <Profile
      name={profile.name}
      avatarUrl={profile.avatarUrl}
      lines={[profile.identity, 'Official Kavu platform agent']}
      description={profile.description}
    >
      <ProfileMessageButton onCompose={() => showConversation(profile.conversationId)} />
      <RecentList recent={recent} />
    </Profile>
  );
}
