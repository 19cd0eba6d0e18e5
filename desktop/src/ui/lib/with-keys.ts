/** Tells apart for React what may stand in a list more than once. */
export function withKeys<Item>(items: readonly Item[], keyOf: (item: Item) => string): [string, Item][] {
  const seen = new Map<string, number>();
  return items.map((item) => {
    const key = keyOf(item);
    const before = seen.get(key) ?? 0;
    seen.set(key, before + 1);
    return [before ? `${key} ${before}` : key, item];
  });
}
