/**
 * Everything that a store holds for a user is dropped when that user signs out or another one signs in.
 * Each such store registers its own reset beside its definition.
 */
const resets = new Set<() => void>();

export function registerUserReset(reset: () => void): () => void {
  resets.add(reset);
  return () => resets.delete(reset);
}

export function resetUserData(): void {
  for (const reset of resets) reset();
}
