/** Where a user came from, reduced to fields that can hold nothing personal. */
export interface AcquisitionTouch {
  source: string;
  medium?: string;
  campaign?: string;
  channel_code?: string;
  landing_path?: string;
  referrer_host?: string;
  occurred_at: string;
}

export interface Acquisition {
  first_touch: AcquisitionTouch;
  last_touch: AcquisitionTouch;
}

/**
 * Anchored at both ends, so a value with a space, `@` or `/` fails as a whole instead of being cut
 * down.
 */
const WORD = /^[A-Za-z0-9_.-]{1,100}$/;
const OPTIONAL_FIELDS = {
  medium: WORD,
  campaign: WORD,
  channel_code: /^ch_[0-9a-f]{32}$/,
  landing_path: /^\/[A-Za-z0-9/_-]{0,199}$/,
  referrer_host: /^[A-Za-z0-9.-]{1,253}$/,
};

const matching = (value: unknown, form: RegExp): string | undefined =>
  typeof value === 'string' && form.test(value) ? value : undefined;

/**
 * Builds a new object from the known fields, so an extra one such as `email` never gets through. A
 * bad `source` or time rejects the whole touch, a bad optional field is just left out.
 */
export function sanitizeAcquisitionTouch(value: unknown): AcquisitionTouch | undefined {
  if (typeof value !== 'object' || value === null) return undefined;
  const record = value as Record<string, unknown>;
  const source = matching(record.source, WORD);
  // Numbers and null would make valid dates, so whatever is not a string is turned into an invalid
  // one.
  const time = new Date(typeof record.occurred_at === 'string' ? record.occurred_at : Number.NaN);
  if (!source || Number.isNaN(time.getTime())) return undefined;
  const touch: AcquisitionTouch = { source, occurred_at: time.toISOString() };
  for (const [name, form] of Object.entries(OPTIONAL_FIELDS)) {
    const kept = matching(record[name], form);
    if (kept) touch[name as keyof typeof OPTIONAL_FIELDS] = kept;
  }
  return touch;
}
