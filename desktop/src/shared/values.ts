/** Reading values from outside, of which nothing is known yet. */
export type Fields = Record<string, unknown>;

export const isPlainObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * What a plain object holds under a name from outside. It may be one that every object has, as "constructor" is, and
 * would then be found where nothing was put.
 */
export const own = <Value>(record: Readonly<Record<string, Value>> | undefined, name: string): Value | undefined =>
  record && Object.hasOwn(record, name) ? record[name] : undefined;

export const asPlainObject = (value: unknown): Fields | null => (isPlainObject(value) ? value : null);

export const isText = (value: unknown): value is string => typeof value === 'string';

export const stringOrNull = (value: unknown): string | null => (isText(value) ? value : null);
