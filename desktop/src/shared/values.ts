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

/** These three take what is no text for an empty one. */
export const textOf = (value: unknown): string => (isText(value) ? value : '');

export const trimmed = (value: unknown): string => textOf(value).trim();

export const isFilled = (value: unknown): value is string => trimmed(value) !== '';

/** The plain objects of a list; none of what is no list. */
export const recordsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isPlainObject) : []);
