/*
 * Shows a contact's page, either the person with the agents they share or one of those agents. The
 * list is fetched for the username, and the agents already held on the connection stand in while
 * the reading has no value. One slug decides between the two views: it comes from a link or from a
 * click in the list, and is looked up in the shared list and then in the open conversation's
 * profile. Agent data from all three sources passes through the same check before it is shown.
 */
import { useCallback, useState } from 'react';
import { plainName } from '../../../shared/plain-name';
import { asPlainObject, isPlainObject, isText } from '../../../shared/values';
import { type Reading, useReading } from '../../lib/useReading';
import { apiJson } from '../../services/api-client';
import type { Connection } from '../../store/useConnectionsStore';
import { EmptyState } from '../shared/EmptyState';
import { Loaded } from '../shared/Loaded';
import type { ConversationAgentProfile } from './conversations-with';
import { personName } from './person';
import { AgentsOfPerson, BackButton, type ListedAgent, Profile, ProfileMessageButton } from './profile-parts';
import { RecentConversations } from './RecentConversations';
import { isContactsPreviewMode, useAgentCard } from './useAgentCard';

interface ConnectedUserProfileProps {
  user: Connection;
  onCompose: (address: string, displayName: string) => void;
  /** The agent that a link leads to. */
  requestedAgentSlug: string | null;
  conversationProfile: ConversationAgentProfile | null;
  onBackToUser: () => void;
}

/** Somebody whom the user knows, with the agents that they share. */
export function ConnectedUserProfile(props: ConnectedUserProfileProps) {
  const { user, requestedAgentSlug, conversationProfile, onBackToUser } = props;
  const { username, avatar_url: avatarUrl } = user;
  const [chosenSlug, setChosenSlug] = useState<string | null>(null);
  const reading = useSharedAgents(username);
  // What is known of them stands there until the service has answered.
  const known = user.agents || isContactsPreviewMode() ? readAgents(user.agents) : undefined;
  // Only the value is filled in; the rest of the reading stays as it is. An empty list from the
  // service is still an answer and replaces the known agents, because ?? passes over null and
  // undefined only.
  const shared = { ...reading, value: reading.value ?? known };
  const name = personName(user);

  // A link wins over a click: with 'a' requested and 'b' chosen, 'a' is shown. Going back
  // therefore has to call onBackToUser as well, since clearing the chosen slug would leave a link
  // in force.
  const slug = requestedAgentSlug ?? chosenSlug;
  const fromConversation = conversationProfile?.slug === slug ? listed({ ...conversationProfile }) : undefined;
  const agent = shared.value?.find((one) => one.slug === slug) ?? fromConversation;
  if (agent) {
    const back = () => {
      setChosenSlug(null);
      onBackToUser();
    };
    return (
      <SharedAgentProfile
        key={agent.slug}
        agent={agent}
        address={`@${username}/${agent.slug}`}
        back={{ label: `Back to ${name}`, onBack: back }}
        onCompose={(address) => props.onCompose(address, name)}
      />
    );
  }
  // Reached when the link's agent is in neither source. The reading is handed over without the
  // known agents, so that they are not taken for the service's answer.
  if (requestedAgentSlug) {
    return (
      <div className="flex min-w-0 flex-1 flex-col gap-6 px-4 pt-6">
        <BackButton label="Back to contact" onBack={onBackToUser} />
        <Loaded reading={reading} loading="Loading agent info..." failed="Agent info is unavailable">
          {() => <EmptyState title="Agent info is unavailable." />}
        </Loaded>
      </div>
    );
  }
  return (
    <Profile name={name} avatarUrl={avatarUrl} lines={[`@${username}`]}>
      {username && <ProfileMessageButton onCompose={() => props.onCompose(`@${username}`, name)} />}
      <Loaded reading={shared} loading="Loading shared agents..." failed="The shared agents could not be loaded">
        {(agents) => (
          <AgentsOfPerson
            title="Shared Agents"
            username={username}
            agents={agents}
            empty="No shared agents yet."
            onOpen={setChosenSlug}
          />
        )}
      </Loaded>
    </Profile>
  );
}

interface SharedAgentProfileProps {
  agent: ListedAgent;
  address: string;
  back: { label: string; onBack: () => void };
  onCompose: (address: string) => void;
}

function SharedAgentProfile({ agent, address, back, onCompose }: SharedAgentProfileProps) {
  const card = useAgentCard(address);
  return (
    <Profile
      name={agent.name}
      avatarUrl={agent.avatarUrl || card.avatarUrl}
      lines={[address]}
      description={agent.description}
      handles={card.handles}
      back={back}
    >
      <ProfileMessageButton onCompose={() => onCompose(address)} />
      <RecentConversations address={address} slug={agent.slug} isOwn={false} />
    </Profile>
  );
}

function useSharedAgents(username: string): Reading<ListedAgent[]> {
  const read = useCallback(async () => {
    const reply = await apiJson(`/api/connections/user/${encodeURIComponent(username)}/agents`);
    // A reply without an array of agents gives an empty list, while a request that rejects still
    // rejects here.
    return readAgents(asPlainObject(reply)?.agents);
  }, [username]);
  // No read function is given without a username, which the path needs, or in preview mode.
  // Otherwise its identity changes only with the username.
  return useReading(username && !isContactsPreviewMode() ? read : null);
}

const readAgents = (agents: unknown): ListedAgent[] =>
  Array.isArray(agents) ? agents.filter(isPlainObject).flatMap((agent) => listed(agent) ?? []) : [];

/**
 * An entry without a slug is dropped, as the slug serves as key and as part of the address. The
 * other fields fall back: slug 'helper' with name 42 and nothing else gives the name 'helper', an
 * empty description and a null avatar.
 */
function listed({ slug, name, description, avatar_url }: Record<string, unknown>): ListedAgent | undefined {
  if (!isText(slug) || !slug) return undefined;
  return {
    slug,
    name: (isText(name) && plainName(name)) || slug,
    description: isText(description) ? description : '',
    avatarUrl: isText(avatar_url) ? avatar_url : null,
  };
}
