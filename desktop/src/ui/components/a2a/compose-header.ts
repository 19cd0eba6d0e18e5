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
export function composeHeader(composeTarget: string, displayName?: string | null): ComposeHeader {
  const address = composeTarget.trim();
  const agent = agentNameFromIdentity(address);
  const user = agentAddressOwner(address);
  if (!agent || !user) return { owner: address, agent: null, address, isSelfNamed: false };
  const owner = stripLeadingAt(displayName ?? '') || humanizeSlug(user) || address;
  return { owner, agent, address, isSelfNamed: owner.toLowerCase() === agent.toLowerCase() };
}
