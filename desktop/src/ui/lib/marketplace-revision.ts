/** One number for the life of the page: it rises whenever marketplace data may have changed. No page follows it yet. */
let revision = 0;
const listeners = new Set<() => void>();

export const marketplaceRevision = (): number => revision;

export function notifyMarketplaceChanged(): void {
  revision += 1;
  for (const listener of [...listeners]) listener();
}

export function subscribeMarketplaceChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
