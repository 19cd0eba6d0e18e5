/** List rules for agent records; the page applies the same ones to records that it builds itself. */

/** The text entries, trimmed, empty ones dropped. */
export function normalizeStringList(raw: unknown): string[] {
  if (!Array.isArray(raw)) return [];
  return raw.flatMap((entry) => (typeof entry === 'string' && entry.trim() ? [entry.trim()] : []));
}

/** Agent addresses, given as texts or as contact records. */
export function normalizeContactList(raw: unknown): string[] {
  if (!Array.isArray(raw)) return [];
  return normalizeStringList(
    raw.map((entry) => (entry && typeof entry === 'object' ? entry.address || entry.address_snapshot : entry)),
  );
}
