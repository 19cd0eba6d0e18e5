/** Addresses of the network: "@ada" is a person, "@ada/scout" that person's agent "scout". */

export interface AgentAddress {
  username: string;
  slug: string;
}

/** Nothing for what is no whole address of an agent. */
export function parseAgentAddress(text: string): AgentAddress | undefined {
  const [, username, slug] = /^@([^/\s]+)\/([^/\s]+)$/.exec(text.trim()) ?? [];
  return username && slug ? { username, slug } : undefined;
}

export const isAgentAddress = (text: string): boolean => parseAgentAddress(text) !== undefined;

/** Takes any text apart; without "/" all of it is the username. */
export function splitAddress(address: string): AgentAddress {
  const path = address.replace(/^@/, '');
  const slash = path.indexOf('/');
  return slash < 0 ? { username: path, slug: '' } : { username: path.slice(0, slash), slug: path.slice(slash + 1) };
}

export const stripLeadingAt = (text: string): string => text.trim().replace(/^@/, '');

/** Two addresses mean the same party when these are equal. */
export const normalizeAddress = (address: string): string => stripLeadingAt(address).toLowerCase();

export function agentAddressOwner(address: string | null | undefined): string | undefined {
  return splitAddress(stripLeadingAt(address || '')).username.trim() || undefined;
}
