/** Links that open a conversation, the session list, a marketplace listing or an approval request. */
import { decodeLinkPart, parseKavuUrl } from '../../shared/kavu-url';
import { type MarketplaceLinkTarget, parseMarketplaceDeepLink } from '../../shared/marketplace-deep-link';
import { parseRequestDeepLink, type RequestLinkTarget } from '../../shared/request-deep-link';

export type SessionLinkTarget =
  { kind: 'thread'; threadId: string } | { kind: 'sessions' } | MarketplaceLinkTarget | RequestLinkTarget;

const MAX_THREAD_ID_LENGTH = 256;

/**
 * Marketplace and request links go first, to their own stricter parsers; what those refuse is
 * still tried here, but only the hosts `sessions` and `chat` lead to a target.
 */
export function parseSessionDeepLink(rawUrl: string): SessionLinkTarget | null {
  const target = parseMarketplaceDeepLink(rawUrl) ?? parseRequestDeepLink(rawUrl);
  if (target) return target;
  const url = parseKavuUrl(rawUrl);
  if (!url) return null;
  const route = url.host.toLowerCase();
  const path = url.pathname.replace(/^\/+|\/+$/g, '');
  if (route === 'sessions' && !path) return { kind: 'sessions' };
  // This sees the path still encoded. An id such as `a%2Fb` gets past it, which is why the id is
  // checked again once decoded.
  if (route !== 'chat' || !path || path.includes('/')) return null;
  // Trimming comes before the check, so an id of spaces alone ends up empty and is refused.
  const threadId = decodeLinkPart(path)?.trim();
  return isValidSessionThreadId(threadId) ? { kind: 'thread', threadId } : null;
}

/** Thread ids become one segment of a request's path, so nothing that could name another path passes. */
export function isValidSessionThreadId(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value !== '' &&
    value !== '.' &&
    value !== '..' &&
    value.length <= MAX_THREAD_ID_LENGTH &&
    !hasUnsafeThreadIdCharacter(value)
  );
}

/**
 * Refuses both kinds of slash, the control characters below 32, and 127. A tab, code 9, is among
 * them; a space, code 32, passes.
 */
function hasUnsafeThreadIdCharacter(value: string): boolean {
  for (const character of value) {
    const code = character.charCodeAt(0);
    if (character === '/' || character === '\\' || code < 32 || code === 127) return true;
  }
  return false;
}
