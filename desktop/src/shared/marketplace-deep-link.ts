/*
 * Turns a marketplace link into a typed target, or null unless a UUID is all that follows the
 * host.
 */
import { uuidOfPlainLink } from './kavu-url';

export interface MarketplaceLinkTarget {
  kind: 'marketplace';
  publicationId: string;
}

/** Reads `kavu://marketplace/<publication id>`. */
export function parseMarketplaceDeepLink(rawUrl: unknown): MarketplaceLinkTarget | null {
  const publicationId = uuidOfPlainLink(rawUrl, 'marketplace');
  return publicationId ? { kind: 'marketplace', publicationId } : null;
}
