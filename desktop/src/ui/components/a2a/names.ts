/** How people and agents are named by what the service tells of them. Missing and broken fields count as empty. */
import { trimmed } from '../../../shared/values';

type Maybe = string | null | undefined;

/** The first that is not empty. */
export const firstText = (...values: unknown[]): string | null => values.map(trimmed).find(Boolean) ?? null;

export const normalizeIdentity = (address: Maybe): string => trimmed(address).toLowerCase();

/** Whether there is a first text that the second doesn't repeat. */
export const differsIgnoringCase = (a: Maybe, b: Maybe): boolean =>
  trimmed(a) !== '' && normalizeIdentity(a) !== normalizeIdentity(b);

/** "code_review--bot" reads "Code Review Bot". */
export const humanizeSlug = (slug: string): string =>
  slug
    .split(/[-_]+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');

export const agentNameFromIdentity = (address: Maybe): string | null =>
  humanizeSlug(trimmed(trimmed(address).split('/')[1])) || null;

const withoutAt = (name: Maybe): string => trimmed(name).replace(/^@/, '');

export function isCurrentUserIdentity(address: Maybe, username?: Maybe): boolean {
  const identity = trimmed(address);
  const names = ['you', withoutAt(username)].filter(Boolean);
  return names.some((name) => identity === `@${name}` || identity.startsWith(`@${name}/`));
}

const YOU = '(You)';
const asYou = (name: string): string => (name.includes(YOU) ? name : `${name} ${YOU}`);

export function ownerHandleLabel(address: Maybe, displayName?: Maybe, username?: Maybe): string | null {
  const identity = trimmed(address);
  const handle = identity.startsWith('@') ? trimmed(identity.slice(1).split('/')[0]) : '';
  if (!handle) return null;
  return handle === withoutAt(username) ? asYou(trimmed(displayName) || `@${handle}`) : `@${handle}`;
}

export function identityDisplayLabel(address: Maybe, fallback: string, displayName?: Maybe, username?: Maybe): string {
  const owner = ownerHandleLabel(address, displayName, username);
  const agent = agentNameFromIdentity(address);
  return owner && agent ? `${owner} · ${agent}` : (agent ?? owner ?? fallback);
}

export function withYouSuffix(name: string, callerAddress: Maybe, displayName?: Maybe, username?: Maybe): string {
  const own = trimmed(displayName);
  return own && !name.includes(YOU) && isCurrentUserIdentity(callerAddress, username) ? asYou(own) : name;
}

export const stripViaProductSuffix = (text: string): string => text.replace(/\s+via\s+kavu$/i, '').trim();
export const cleanDisplayName = (text: Maybe): string => stripViaProductSuffix(trimmed(text));

/**
 * A name that others have given themselves and that reads like the user's own, or the application's. Marks that can't be
 * seen don't count.
 */
export function isMisleadingName(name: string): boolean {
  const seen = name
    .replace(/\p{Cf}/gu, '')
    .trim()
    .toLowerCase();
  return seen === 'you' || seen.includes('(you)') || /^kavu\b/.test(seen);
}
