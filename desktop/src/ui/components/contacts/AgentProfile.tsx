/*
 * Shows the profile of one agent and offers to write to it. The details come from several sources:
 * the agent passed in, the profile known from a conversation, and for a stranger's agent a card
 * that is looked up. For the user's own agent the channels are read from its full record, and the
 * page adds a way to its settings and back to the user's profile.
 */
import { Settings } from 'lucide-react';
import { useCallback } from 'react';
import { splitAddress } from '../../../shared/agent-address';
import { useReading } from '../../lib/useReading';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useAppStore } from '../../store/useAppStore';
import { useProfileStore } from '../../store/useProfileStore';
import { Button } from '../shared/Button';
import { type Handles, ownChannelHandles } from './channel-handles';
import { choosePerson } from './choose-contact';
import type { ConversationAgentProfile } from './conversations-with';
import { Profile, ProfileMessageButton } from './profile-parts';
import { RecentConversations } from './RecentConversations';
import { useAgentCard } from './useAgentCard';
import type { ContactAgentProfile } from './useContactAgent';

interface AgentProfileProps {
  /**
   * Supplies the name, the description and the handles wherever no better source has them.
   */
  agent: ContactAgentProfile;
  /** The user comes from a conversation with it. */
  conversationProfile: ConversationAgentProfile | null;
  onCompose: (address: string, displayName: string) => void;
}

/** One agent: the user's own, or one whose owner the user isn't connected with. */
export function AgentProfile({ agent, conversationProfile, onCompose }: AgentProfileProps) {
  const { isOwn, address, slug } = agent;
  const profile = useProfileStore((state) => state.profile);
  // The card is looked up only for an agent that is neither the user's own nor known from a
  // conversation; in the other cases null is passed in place of the address.
  const card = useAgentCard(isOwn || conversationProfile ? null : address);
  const ownHandles = useOwnHandles(isOwn ? slug : null);
  // Falls through empty strings as well as missing values, so the back label has a name even
  // before the profile is loaded.
  const ownName = profile?.display_name || profile?.username || agent.name;

  const openSettings = () => {
    // The agent is selected before the tab changes, so the settings open on this one.
    useAgentsStore.getState().selectAgent(slug);
    useAppStore.getState().setActiveTab('agents');
  };
  return (
    <Profile
      name={conversationProfile?.name ?? agent.name}
      avatarUrl={isOwn ? agent.avatarUrl : (conversationProfile?.avatar_url ?? card.avatarUrl)}
      lines={[address]}
      description={conversationProfile?.description || agent.description}
      handles={isOwn ? ownHandles : (card.handles ?? agent.handles)}
      back={
        isOwn && profile?.username
          ? { label: `Back to ${ownName}`, onBack: () => choosePerson(profile.username) }
          : undefined
      }
      mark={
        isOwn && (
          <Button
            variant="ghost-icon"
            size="icon"
            title="Agent settings"
            aria-label="Agent settings"
            onClick={openSettings}
          >
            <Settings size={15} aria-hidden="true" />
          </Button>
        )
      }
    >
      <ProfileMessageButton
        label={conversationProfile ? 'Continue conversation' : 'Message'}
        onCompose={() => onCompose(address, isOwn ? ownName : `@${splitAddress(address).username}`)}
      />
      <RecentConversations address={address} slug={slug} isOwn={isOwn} />
    </Profile>
  );
}

/**
 * Gives an empty list for another's agent and for as long as nothing has been read.
 */
function useOwnHandles(slug: string | null): Handles {
  // Stays the same function between renders until the slug changes, since `useReading` is handed
  // the function itself.
  const read = useCallback(async () => {
    // The slug can't be null here, because `read` is passed on only when there is one. A missing
    // bridge ends in an empty list.
    const full = await desktopBridge()?.agents.loadFull(slug!);
    return ownChannelHandles(full?.channels ?? []);
  }, [slug]);
  return useReading(slug ? read : null).value ?? [];
}
