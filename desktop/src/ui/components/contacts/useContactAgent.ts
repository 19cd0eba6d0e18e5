/*
 * Puts together what is known of an agent from the stores of agents, contacts and the user's
 * profile, without a request of its own. An address is looked for among the user's own agents
 * first and then among the contacts; one found in neither still gives a profile, made from the
 * parts of the address. The result stays the same object until the address or one of the stores'
 * values changes.
 */
import { useMemo } from 'react';
import { splitAddress } from '../../../shared/agent-address';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useContactsStore } from '../../store/useContactsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { type Handles, readHandles } from './channel-handles';

/** What is known here of an agent that has an address. */
export interface ContactAgentProfile {
  isOwn: boolean;
  name: string;
  address: string;
  slug: string;
  description: string;
  avatarUrl?: string | null;
  /**
   * Empty where none are known, so a reader needs no check for undefined.
   */
  handles: Handles;
}

export function useContactAgent(address: string | null): ContactAgentProfile | null {
  const agents = useAgentsStore((state) => state.agents);
  const contacts = useContactsStore((state) => state.contacts);
  const username = useProfileStore(({ profile }) => profile?.username);
  return useMemo(() => {
    if (!address) return null;
    const own = agents.find(({ slug }) => `@${username}/${slug}` === address);
    if (own) {
      // The default covers only an undefined description. Handles stay empty for an own agent, as
      // its card isn't read for them.
      const { name, description = '', avatar_url: avatarUrl } = own.card;
      return { isOwn: true, name: name || own.slug, address, slug: own.slug, description, avatarUrl, handles: [] };
    }
    const contact = contacts.find((one) => one.address === address);
    const { username: owner, slug } = splitAddress(address);
    // The name falls back from the contact to the slug and then to the owner. No avatar is given
    // here, and readHandles turns a missing contact into an empty list.
    return {
      isOwn: false,
      name: contact?.name || slug || owner,
      address,
      slug,
      description: contact?.description ?? '',
      handles: readHandles(contact?.publicPlatformHandles),
    };
  }, [address, agents, contacts, username]);
}
