/** Reading what agents send: nothing in it can be relied on. */
import { reportHandled } from '../../../../shared/report-handled';

export type UnknownRecord = Record<string, unknown>;

export const asRecord = (value: unknown): UnknownRecord | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as UnknownRecord) : undefined;

export const recordsOf = (value: unknown): UnknownRecord[] =>
  Array.isArray(value) ? value.filter((entry) => asRecord(entry)) : [];

/** The member when it is a text that isn't empty. */
export const textMember = (record: UnknownRecord | undefined, name: string): string | undefined => {
  const value = record?.[name];
  return typeof value === 'string' && value ? value : undefined;
};

export const trimmedMember = (record: UnknownRecord | undefined, name: string): string | undefined =>
  textMember(record, name)?.trim() || undefined;

export const prettyJson = (value: unknown): string => JSON.stringify(value, null, 2);

export function parseJsonText(text: string): unknown {
  if (!/^\s*[{[]/.test(text)) return undefined;
  try {
    return JSON.parse(text);
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}
