/** Reads records from outside field by field: what is not as expected is left out, and the rest stays. */
import { type Fields, isPlainObject, isText } from './values';

/** The value as it is kept, or nothing. */
export type FieldReader<Value> = (value: unknown) => Value | undefined;
type Readers = Record<string, FieldReader<unknown>>;
type Kept<Reader> = Reader extends FieldReader<infer Value> ? Exclude<Value, undefined> : never;

const kept =
  <Value>(isKept: (value: unknown) => boolean): FieldReader<Value> =>
  (value) =>
    isKept(value) ? (value as Value) : undefined;

export const text = kept<string>(isText);
export const number = kept<number>((value) => typeof value === 'number');
export const flag = kept<boolean>((value) => typeof value === 'boolean');
export const nullableText = kept<string | null>((value) => value === null || isText(value));

export const nullableNumber = kept<number | null>((value) => value === null || typeof value === 'number');
export const nullableFlag = kept<boolean | null>((value) => value === null || typeof value === 'boolean');

export const oneOf = <const Value extends string>(...values: Value[]): FieldReader<Value> =>
  kept<Value>((value) => values.includes(value as Value));

/** Every field by its reader, in the order of the readers. */
export function readFields<Table extends Readers>(
  source: Fields,
  readers: Table,
): { [Name in keyof Table]?: Kept<Table[Name]> } {
  const fields: Fields = {};
  for (const [name, read] of Object.entries(readers)) {
    const value = read(source[name]);
    if (value !== undefined) fields[name] = value;
  }
  return fields as { [Name in keyof Table]?: Kept<Table[Name]> };
}

/** The same where no field may be missing: the whole record, or null. */
export function readWhole<Table extends Readers>(
  source: unknown,
  readers: Table,
): { [Name in keyof Table]: Kept<Table[Name]> } | null {
  if (!isPlainObject(source)) return null;
  const fields = readFields(source, readers);
  const isWhole = Object.keys(readers).every((name) => Object.hasOwn(fields, name));
  return isWhole ? (fields as { [Name in keyof Table]: Kept<Table[Name]> }) : null;
}

/** A part of a record that may be sent as null; a bad one is left out without harm to the rest. */
export const section =
  <Value>(read: (source: Fields) => Value | null | undefined): FieldReader<Value | null> =>
  (value) => {
    if (value === null) return null;
    return isPlainObject(value) ? (read(value) ?? undefined) : undefined;
  };

/** The entries that can be read; nothing for what is no list. */
export const listOf =
  <Value>(read: (entry: unknown) => Value | null | undefined): FieldReader<Value[]> =>
  (value) =>
    Array.isArray(value) ? value.map(read).filter((entry) => entry != null) : undefined;
