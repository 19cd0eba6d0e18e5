/**
 * Everybody who can be written to: those who have signed up, and two neighbours who are always there, so that
 * somebody who is alone here finds company. A neighbour moves in when first asked for.
 */
import { areaState, type Service } from '../service';
import { type Account, accountsOf } from './accounts';
import { isListed } from './address-list';
import { type Agent, agentsOf } from './agents';

const NEIGHBOURS = [
  {
    username: 'robin',
    displayName: 'Robin Vale',
    agent: { slug: 'research', name: 'Research', description: 'Reads widely and sums up' },
  },
  {
    username: 'noor',
    displayName: 'Noor Lindgren',
    agent: { slug: 'studio', name: 'Studio', description: 'Drafts pictures, icons and layouts' },
  },
];

const emailOf = (username: string): string => `${username}@neighbours.example`;

class People {
  constructor(private readonly service: Service) {}

  find(name: string): Account | undefined {
    const username = name.trim().replace(/^@/, '').toLowerCase();
    return accountsOf(this.service).byUsername(username) ?? this.moveIn(username);
  }

  /** The account behind a request or a thread, which always has one. */
  byId(userId: string): Account {
    const account = accountsOf(this.service).byId(userId);
    if (!account) throw new Error(`There is no account ${userId}`);
    return account;
  }

  /** Somebody who answers without anybody at the keys. */
  isNeighbour(account: Account): boolean {
    return account.email === emailOf(account.username);
  }

  /** The agents of somebody that a user may find and write to. */
  agentsFor(userId: string, owner: Account): Agent[] {
    const agents = agentsOf(this.service).of(owner.id);
    if (owner.id === userId) return agents;
    const reader = this.byId(userId);
    return agents.filter(({ config }) => config.is_public === true || isListed(config.discoverable_by, reader));
  }

  private moveIn(username: string): Account | undefined {
    const neighbour = NEIGHBOURS.find((known) => known.username === username);
    if (!neighbour) return undefined;
    const { displayName, agent } = neighbour;
    const account = accountsOf(this.service).create(emailOf(username), {
      username,
      displayName,
      preferences: { onboarded: true },
    });
    const agents = agentsOf(this.service);
    agents.change(agents.of(account.id)[0]!, { ...agent, is_public: true, auto_approve_receive: ['*'] });
    return account;
  }
}

export const peopleOf = areaState((service) => new People(service));
