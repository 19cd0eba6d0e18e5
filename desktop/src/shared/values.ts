/** Reading values from outside, of which nothing is known yet. */
export type Fields = Record<string, unknown>;

export const isPlainObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const asPlainObject = (value: unknown): Fields | null => (isPlainObject(value) ? value : null);

export const isText = (value: unknown): value is string => typeof value === 'string';

export const stringOrNull = (value: unknown): string | null => (isText(value) ? value : null);
