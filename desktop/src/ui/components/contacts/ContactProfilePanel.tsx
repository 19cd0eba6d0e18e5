/*
 * Chooses which contacts page to show from what the stores hold at the moment. The checks run in a
 * fixed order and the first match returns: nothing chosen, a message being begun, a platform
 * agent, the user's own profile, a connected person, and last an agent found by address. Moving a
 * check changes which page wins when several apply. The person and agent profiles also get their
 * way of beginning a message from here, which prefers an existing conversation to a new one.
 */
import { useEffect } from 'react';
import { agentAddressOwner, splitAddress } from '../../../shared/agent-address';
import { reportHandled } from '../../../shared/report-handled';
import { useA2AStore } from '../../store/useA2AStore';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useContactsStore } from '../../store/useContactsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { findOwnAgentConversation, openComposeTo, showConversation } from '../a2a/compose-target';
import { getPlatformAgentInfo } from '../a2a/platform-agents';
import { AgentProfile } from './AgentProfile';
import { ComposeToContact } from './ComposeToContact';
import { ConnectedUserProfile } from './ConnectedUserProfile';
import { ContactsEmptyState } from './ContactsEmptyState';
import { chooseAgent, choosePerson } from './choose-contact';
import {
  findConversationForAddress,
  findPlatformAgentConversation,
  getConversationAgentProfile,
} from './conversations-with';
import { OwnProfile } from './OwnProfile';
import { PlatformAgentProfile } from './PlatformAgentProfile';
import { isSameUser } from './person';
import { useContactAgent } from './useContactAgent';

/** The page of contacts: the chosen person or agent, a first message to them, or where new contacts are asked. */
export function ContactProfilePanel() {
  const address = useContactsStore((state) => state.selectedContactAddress);
  const selectedUsername = useConnectionsStore((state) => state.selectedUsername);
  const connections = useConnectionsStore((state) => state.connections);
  const profile = useProfileStore((state) => state.profile);
  const agents = useAgentsStore((state) => state.agents);
  const conversations = useA2AStore((state) => state.conversations);
  const openId = useA2AStore((state) => state.selectedConversationId);
  const composeTarget = useA2AStore((state) => state.composeTarget);
  const agent = useContactAgent(address);
  const open = conversations.find(({ id }) => id === openId);
  const conversationProfile = getConversationAgentProfile(open, address);
  // Conversations are asked for only when an address is chosen; the agents are asked for on mount
  // and again whenever the address changes.
  useEffect(() => {
    if (address) void useA2AStore.getState().ensureConversationsLoaded();
    void useAgentsStore.getState().loadAgents();
  }, [address]);

  const compose = async (to: string, displayName?: string) => {
    // The open conversation already belongs to this address, so it is shown without loading or
    // searching.
    if (conversationProfile?.address === to) return showConversation(conversationProfile.conversationId);
    const { ensureConversationsLoaded } = useA2AStore.getState();
    // A failed load is reported and then passed over, so the user can still write. The search goes
    // on with whatever the store holds.
    await ensureConversationsLoaded().catch((error) => reportHandled(error));
    // Read afresh after the wait, because the conversations captured by this render may date from
    // before the load.
    const known = useA2AStore.getState().conversations;
    const existing =
      agent?.isOwn && agent.address === to
        ? findOwnAgentConversation(known, agent.slug)
        : findConversationForAddress(known, to);
    if (existing) showConversation(existing.id);
    else openComposeTo(to, displayName);
  };

  if (!address && !selectedUsername) return <ContactsEmptyState />;
  // One that was begun on another page may be to somebody else than the person who is chosen here.
  const chosen = selectedUsername ?? splitAddress(address ?? '').username;
  // A target that belongs to somebody else falls through to the pages below instead of covering
  // the chosen person. The key gives each target its own form, so state does not carry over from
  // one to the next.
  if (composeTarget && isSameUser(agentAddressOwner(composeTarget), chosen)) {
    return <ComposeToContact key={composeTarget} composeTarget={composeTarget} />;
  }
  const platformAgent = getPlatformAgentInfo(findPlatformAgentConversation(conversations, address, openId));
  if (platformAgent) return <PlatformAgentProfile profile={platformAgent} />;
  // Only a chosen person is compared here. An address of one of the user's own agents passes on to
  // the agent page at the end.
  if (profile?.username && isSameUser(selectedUsername, profile.username)) {
    const { username, display_name: name, avatar_url: avatarUrl } = profile;
    return (
      <OwnProfile
        name={name || username}
        username={username}
        avatarUrl={avatarUrl}
        agents={agents}
        onOpenAgent={(slug) => chooseAgent(`@${username}/${slug}`)}
      />
    );
  }
  // The chosen person comes first, then the owner named in the address. For the user's own agent
  // the owner is null, so no connection is looked up under the user's own name.
  const owner = selectedUsername ?? (address && !agent?.isOwn ? splitAddress(address).username : null);
  const connection = connections.find(({ username }) => isSameUser(username, owner));
  if (connection) {
    // The key drops the agent picked in the list when another connection is shown. A slug is
    // passed only while no person is selected, so choosing a person, as onBackToUser does, leads
    // to the person's page and not back to the agent.
    return (
      <ConnectedUserProfile
        key={connection.id}
        user={connection}
        onCompose={(to, name) => void compose(to, name)}
        requestedAgentSlug={selectedUsername ? null : splitAddress(address ?? '').slug || null}
        conversationProfile={conversationProfile}
        onBackToUser={() => choosePerson(connection.username)}
      />
    );
  }
  if (!agent) return <ContactsEmptyState />;
  return (
    <AgentProfile
      key={agent.address}
      agent={agent}
      conversationProfile={conversationProfile}
      onCompose={(to, name) => void compose(to, name)}
    />
  );
}
