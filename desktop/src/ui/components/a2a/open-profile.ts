/** Ways from a conversation to the profiles of those who take part in it. */
import { useAppStore } from '../../store/useAppStore';
import { useProfileStore } from '../../store/useProfileStore';
import { chooseAgent, choosePerson, openContacts } from '../contacts/choose-contact';
import type { HeaderPartyInfo } from './header-parties';
import type { SenderProfileTarget } from './senders';

function openAgent(address: string): void {
  chooseAgent(address);
  openContacts();
}

function openPerson(username: string): void {
  choosePerson(username);
  openContacts();
}

function openOwnAgent(slug: string): void {
  const username = useProfileStore.getState().profile?.username;
  if (username) openAgent(`@${username}/${slug}`);
}

/**
 * Picks by kind the one field that openHeaderParty needs for that kind, and an empty or missing
 * one gives false. The two must change together, or a party would look open to a click that does
 * nothing.
 */
export const canOpenHeaderParty = ({ kind, slug, identity, contactUsername }: HeaderPartyInfo): boolean =>
  Boolean({ 'own-agent': slug, agent: identity, person: contactUsername }[kind]);

/**
 * The kinds exclude each other, so at most one of these runs; a party without its field is passed
 * over silently.
 */
export function openHeaderParty({ kind, slug, identity, contactUsername }: HeaderPartyInfo): void {
  if (kind === 'own-agent' && slug) openOwnAgent(slug);
  if (kind === 'agent' && identity) openAgent(identity);
  if (kind === 'person' && contactUsername) openPerson(contactUsername);
}

export function openSenderProfile(target: SenderProfileTarget): void {
  if (target.kind === 'own-agent') openOwnAgent(target.slug);
  else if (target.kind === 'external-agent') openAgent(target.identity);
  else openPerson(target.username);
}

/** The agent's own session behind a conversation. */
export function openLinkedThread(threadId: string): void {
  // Taken from the store at the moment of the call, so this also works outside a component.
  const { setActiveSessionId, setActiveTab } = useAppStore.getState();
  setActiveSessionId(threadId);
  setActiveTab('conversations');
}
