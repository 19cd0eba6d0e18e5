/**
 * Tool calls as agents on the user's computer report them: a first update announces the call, later ones add a title,
 * input, content or a new status. An update may come before the call that it belongs to.
 */
import { type Fields, trimmed } from '../../../../../shared/values';
import { asRecord, parseJsonText } from '../values';

export interface LocalToolCall {
  id: string;
  name: string;
  kind: string;
  rawInput?: unknown;
  content?: unknown;
  status?: unknown;
  displaySummary?: string;
  displayTitle?: string;
  displayKind?: string;
}

/** The title, unless it is only an id. */
export function toolCallNameFromTitle(title: unknown, id: string): string {
  const name = trimmed(title);
  return name === id || /^(Othercall_[A-Za-z0-9]+|toolu_[\w-]+)$/.test(name) ? '' : name;
}

export function toolCallMetaString(update: Fields, field: string): string | undefined {
  const value = asRecord(update._meta)?.[field];
  return (typeof value === 'string' && value.trim()) || undefined;
}

export function normalizeToolCall(update: Fields): LocalToolCall {
  const id = String(update.toolCallId ?? '');
  return {
    id,
    name: toolCallNameFromTitle(update.title, id),
    kind: String(update.kind ?? '')
      .trim()
      .toLowerCase(),
    rawInput: update.rawInput,
    content: update.content,
    status: update.status,
    displaySummary: toolCallMetaString(update, 'displaySummary'),
    displayTitle: toolCallMetaString(update, 'displayTitle'),
    displayKind: toolCallMetaString(update, 'displayKind')?.toLowerCase(),
  };
}

export class ToolCallRegistry {
  readonly entries = new Map<string, LocalToolCall>();
  readonly pendingUpdates = new Map<string, LocalToolCall>();

  get(id: string): LocalToolCall | undefined {
    return this.entries.get(id);
  }

  /** Takes in a new call; what an early update said about it still holds. */
  upsert(update: Fields): LocalToolCall {
    const call = normalizeToolCall(update);
    const early = this.pendingUpdates.get(call.id);
    if (early) this.applyUpdate(call, early);
    this.pendingUpdates.delete(call.id);
    this.entries.set(call.id, call);
    return call;
  }

  merge(update: Fields): LocalToolCall {
    const change = normalizeToolCall(update);
    const held = this.entries.get(change.id);
    if (held) return this.applyUpdate(held, change);
    this.entries.set(change.id, change);
    this.pendingUpdates.set(change.id, change);
    return change;
  }

  /** What the update leaves out, or has as null, stays; so do name and kind where it has them empty. */
  applyUpdate(target: LocalToolCall, { name, kind, ...fields }: LocalToolCall): LocalToolCall {
    const given = Object.entries(fields).filter(([, value]) => value != null);
    return Object.assign(target, Object.fromEntries(given), name && { name }, kind && { kind });
  }
}

/** A call's input comes as an object or as its JSON text. */
export const parseToolRawInput = (rawInput: unknown): Fields =>
  asRecord(typeof rawInput === 'string' ? parseJsonText(rawInput) : rawInput) ?? {};

export function firstNonEmptyField(record: Fields, names: readonly string[]): string | undefined {
  const values = names.map((name) => record[name]);
  return values.find((value): value is string => typeof value === 'string' && value.trim() !== '');
}

export const capitalizeFirst = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
