/**
 * What has been read of skills, rules, hooks and servers is out of date once one of them was changed, in whichever
 * place: a plugin brings skills and hooks along, and each level is seen from several places.
 */
const listeners = new Set<() => void>();

/** For stores that keep such content. */
export function onExtensionsChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function notifyExtensionsChanged(): void {
  for (const listener of [...listeners]) listener();
}
