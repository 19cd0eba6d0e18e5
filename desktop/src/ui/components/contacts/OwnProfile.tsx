/*
 * Lays out the user's own profile from its props alone, reducing each agent record to the fields
 * that the list of agents takes. An agent whose card has no name goes under its slug. Opening an
 * agent hands back the bare slug, from which the caller builds the address.
 */
import type { AgentRecord } from '../../../shared/types';
import { Chip } from '../sidebar/Chip';
import { AgentsOfPerson, Profile } from './profile-parts';

interface OwnProfileProps {
  name: string;
  username: string;
  avatarUrl?: string | null;
  agents: AgentRecord[];
  onOpenAgent: (slug: string) => void;
}

/** The user, as others see them. */
export const OwnProfile = ({ name, username, avatarUrl, agents, onOpenAgent }: OwnProfileProps) => (
  <Profile name={name} avatarUrl={avatarUrl} mark={<Chip>You</Chip>} lines={[`@${username}`]}>
    <AgentsOfPerson
      title="Your agents"
      username={username}
      agents={agents.map(({ slug, card }) => ({
        slug,
        name: card.name || slug,
        description: card.description,
        avatarUrl: card.avatar_url,
      }))}
      empty="No shared agents yet."
      onOpen={onOpenAgent}
    />
  </Profile>
);
