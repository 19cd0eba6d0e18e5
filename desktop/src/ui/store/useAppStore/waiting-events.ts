/** What is known of sessions that the store doesn't hold yet. It is applied when their record comes. */
import type { ServerEvent } from '../../../shared/types';
import type { SessionState } from './types';

export const SESSION_EVENT_BUFFER_LIMIT = 200;

export type SessionPatch = Partial<
  Pick<
    SessionState,
    | 'status'
    | 'error'
    | 'errorEventId'
    | 'unavailable'
    | 'unavailableMessage'
    | 'permissionMode'
    | 'pendingPermissionMode'
    | 'updatedAt'
  >
>;

const sessionEventBuffer = new Map<string, ServerEvent[]>();
const sessionPatchStash = new Map<string, SessionPatch>();

/** A field that the patch carries replaces the one before, also when it is empty. */
export function stashSessionPatch(id: string, patch: SessionPatch): void {
  sessionPatchStash.set(id, { ...sessionPatchStash.get(id), ...patch });
}

export function applySessionPatch(record: SessionState): SessionState {
  const patch = sessionPatchStash.get(record.id);
  if (!patch) return record;
  sessionPatchStash.delete(record.id);
  const unavailable = patch.unavailable ?? record.unavailable;
  const message = patch.unavailable === undefined ? record.unavailableMessage : patch.unavailableMessage;
  return {
    ...record,
    status: patch.status ?? record.status,
    error: patch.error ?? record.error,
    errorEventId: patch.errorEventId ?? record.errorEventId,
    permissionMode: patch.permissionMode ?? record.permissionMode,
    pendingPermissionMode: patch.pendingPermissionMode ?? record.pendingPermissionMode,
    updatedAt: patch.updatedAt ?? record.updatedAt,
    unavailable,
    unavailableMessage: unavailable ? message : undefined,
  };
}

export function bufferSessionEvent(id: string, event: ServerEvent): void {
  const events = sessionEventBuffer.get(id) ?? [];
  if (events.length >= SESSION_EVENT_BUFFER_LIMIT) return;
  sessionEventBuffer.set(id, [...events, event]);
}

/** Takes out a session's events (those of the accepted types) in the order in which they came. */
export function takeBufferedEvents(
  id: string,
  accepts: (type: ServerEvent['type']) => boolean = () => true,
): ServerEvent[] {
  const events = sessionEventBuffer.get(id) ?? [];
  const kept = events.filter(({ type }) => !accepts(type));
  if (kept.length) sessionEventBuffer.set(id, kept);
  else sessionEventBuffer.delete(id);
  return events.filter(({ type }) => accepts(type));
}

export function forgetSessionBuffers(id: string): void {
  sessionEventBuffer.delete(id);
  sessionPatchStash.delete(id);
}

export function forgetAllSessionBuffers(): void {
  sessionEventBuffer.clear();
  sessionPatchStash.clear();
}
