/** Whom a new conversation can be with, and which of the user's own agents can take part in it. */
import {
  isAgentAddress,
  normalizeAddress,
  parseAgentAddress,
  splitAddress,
  stripLeadingAt,
} from '../../../shared/agent-address';
import type { AgentRecord, Contact } from '../../../shared/types';
import type { Connection } from '../../store/useConnectionsStore';
import { agentNameFromIdentity, firstText, isMisleadingName } from './names';

/**
 * The value is what a choice stands for: a full address among recipients, a bare slug among
 * assistants.
 */
export interface AgentPickerOption {
  /** An address or a slug; empty for none. */
  value: string;
  label: string;
  detail?: string;
  ownerLabel?: string;
  agentLabel?: string;
  description?: string;
  avatarUrl?: string | null;
  disabled?: boolean;
}

interface Owner {
  username?: string | null;
  display_name?: string | null;
}

const nameOf = ({ slug, card }: AgentRecord): string => card.name || slug;

/**
 * Lists the user's own agents first and then the contacts that are agents. Both are built into the
 * same shape, so they can be merged by address.
 */
export function recipientOptions(
  profile: Owner | null,
  agents: AgentRecord[],
  contacts: Contact[],
  connections: Connection[],
): AgentPickerOption[] {
  // Without a username no address can be formed for the user's own agents, so they are left out
  // and just contacts remain.
  const username = stripLeadingAt(profile?.username ?? '');
  const own = username ? agents.map((agent) => ownOption(agent, username, ownerLabelOf(profile))) : [];
  const others = contacts
    .filter(({ address }) => isAgentAddress(address))
    .map((contact) => contactOption(contact, connections));
  // Addresses that differ only in case are one choice, and the first one wins. Own agents come
  // first, so an agent of the user that is also a contact keeps its "(You)" label. A Map gives its
  // values back in the order they were added.
  const options = new Map<string, AgentPickerOption>();
  for (const option of [...own, ...others]) {
    const key = option.value.toLowerCase();
    if (!options.has(key)) options.set(key, option);
  }
  return [...options.values()];
}

/**
 * A name that already says so gets no second suffix: 'Ann' becomes 'Ann (You)', while 'Ann (you)'
 * stays as it is.
 */
function ownerLabelOf(profile: Owner | null): string {
  const name = profile?.display_name || profile?.username || 'You';
  return /\(you\)/i.test(name) ? name : `${name} (You)`;
}

function ownOption(agent: AgentRecord, username: string, ownerLabel: string): AgentPickerOption {
  const value = `@${username}/${agent.slug}`;
  const agentLabel = nameOf(agent);
  const { description = '', avatar_url: avatarUrl } = agent.card;
  return {
    value,
    detail: value,
    label: `${ownerLabel} · ${agentLabel}`,
    ownerLabel,
    agentLabel,
    description,
    avatarUrl,
  };
}

/**
 * Expects an address that passes isAgentAddress. The caller filters for that, and the non-null
 * assertion on the parsed address relies on it.
 */
function contactOption(contact: Contact, connections: Connection[]): AgentPickerOption {
  const { address, name } = contact;
  // Two lines of it are shown.
  const description = contact.description?.slice(0, 300) ?? '';
  const { username, slug } = parseAgentAddress(address)!;
  // A contact needn't have a connection; without one the owner is shown as @ and the username.
  const connection = connections.find((one) => normalizeAddress(one.username) === username.toLowerCase());
  // The name saved with the contact goes first, then the one read from the address, then the slug,
  // and the whole address if none of them has text.
  const agentLabel = firstText(name, agentNameFromIdentity(address), slug) ?? address;
  const owner = connection?.display_name || `@${username}`;
  // Others choose their names themselves; one that reads like the user's gives way to the address.
  const ownerLabel = isMisleadingName(owner) ? `@${username}` : owner;
  // The contact's own picture goes before the one the connection shares, which is taken only if it
  // really is a string.
  const shared = connection?.agents?.find((agent) => agent.slug === slug)?.avatar_url;
  const avatarUrl = contact.avatarUrl || (typeof shared === 'string' ? shared : null);
  return {
    value: address,
    detail: address,
    label: `${ownerLabel} · ${agentLabel}`,
    ownerLabel,
    agentLabel,
    description,
    avatarUrl,
  };
}

/** An agent can't help the user to talk with itself. */
export function assistantOptions(profile: Owner | null, agents: AgentRecord[], recipient: string): AgentPickerOption[] {
  // An unknown username becomes an empty string, which the comparison below must not take for a
  // match.
  const username = stripLeadingAt(profile?.username ?? '');
  const target = splitAddress(recipient);
  // Without the first test, a missing username would equal a recipient with no username, and the
  // user's agents could be barred for no reason.
  const isWithOwn = username !== '' && target.username.toLowerCase() === username.toLowerCase();
  return [
    { value: '', label: 'No agent', detail: 'Handle all messages manually' },
    ...agents.map((agent) => {
      const disabled = isWithOwn && target.slug === agent.slug;
      // The address stands in for a missing description, with 'you' in place of an unknown
      // username.
      const about = agent.card.description || `@${username || 'you'}/${agent.slug}`;
      return {
        value: agent.slug,
        label: nameOf(agent),
        detail: disabled ? 'Cannot assist a chat with itself' : about,
        avatarUrl: agent.card.avatar_url,
        disabled,
      };
    }),
  ];
}
