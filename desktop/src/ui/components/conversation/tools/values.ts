/** Reading what agents send: nothing in it can be relied on. */
import { reportHandled } from '../../../../shared/report-handled';
import { type Fields, isPlainObject } from '../../../../shared/values';

export const asRecord = (value: unknown): Fields | undefined => (isPlainObject(value) ? value : undefined);

/** The member when it is a text that isn't empty. */
export const textMember = (record: Fields | undefined, name: string): string | undefined => {
  const value = record?.[name];
  return typeof value === 'string' && value ? value : undefined;
};

export const trimmedMember = (record: Fields | undefined, name: string): string | undefined =>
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
