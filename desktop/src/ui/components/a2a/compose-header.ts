import { agentAddressOwner, stripLeadingAt } from '../../../shared/agent-address';
import { agentNameFromIdentity, humanizeSlug } from './names';

export interface ComposeHeader {
  owner: string;
  agent: string | null;
  address: string;
  /** The agent is called like its owner, and needs no second mention. */
  isSelfNamed: boolean;
}

/** Whom a new conversation is with, in words. */
export function composeHeader(composeTarget: string, displayName?: string | null, agentName?: string): ComposeHeader {
  const address = composeTarget.trim();
  const agent = agentNameFromIdentity(address) && (agentName || agentNameFromIdentity(address));
  const user = agentAddressOwner(address);
  const name = stripLeadingAt(displayName ?? '');
  if (!agent || !user) return { owner: (user && name) || address, agent: null, address, isSelfNamed: false };
  const owner = name || humanizeSlug(user) || address;
  return { owner, agent, address, isSelfNamed: owner.toLowerCase() === agent.toLowerCase() };
}
