/** Different people and agents may have the same name. Where they do, their address stands beside it. */
import type { A2AConversation } from '../../../shared/a2a-records';
import { normalizeAddress } from '../../../shared/agent-address';
import { groupBy } from '../../../shared/group-by';
import { useA2AStore } from '../../store/useA2AStore';
import { normalizeIdentity } from './names';
import { getCounterpartyIdentity, getSenderName } from './parties';

type Conversations = readonly A2AConversation[];

/** Every row and the header ask; the list is looked through once. */
const known = new WeakMap<Conversations, ReadonlyMap<string, string>>();

function nameOf(conversation: A2AConversation): string {
  const { counterparty_owner_display_name, counterparty_display_name, counterparty_agent_name } = conversation;
  const names = [counterparty_owner_display_name, counterparty_display_name, counterparty_agent_name];
  return names.map(normalizeIdentity).join('\n').trim() || normalizeIdentity(getSenderName(conversation));
}

/** By the id of each conversation with somebody who is called like somebody else. */
export function addressesOfNamesakes(conversations: Conversations): ReadonlyMap<string, string> {
  const found = known.get(conversations);
  if (found) return found;
  const result = new Map<string, string>();
  for (const alike of groupBy(conversations, nameOf).values()) {
    const addresses = alike.map((one) => getCounterpartyIdentity(one) ?? '');
    if (new Set(addresses.map(normalizeAddress)).size > 1) {
      for (const [index, { id }] of alike.entries()) result.set(id, addresses[index]!);
    }
  }
  known.set(conversations, result);
  return result;
}

/** The address that tells the other side of a conversation from somebody of the same name. */
export const useNamesakeAddress = (conversationId: string): string | undefined =>
  useA2AStore(({ conversations }) => addressesOfNamesakes(conversations).get(conversationId));
