/*
 * Turns a held session and one live event into a new session, leaving the held one as it was.
 * Status and modes are each worked out from their former value and the event alone. Because of
 * that, `foldSnapshot` can run the events that came after a history through the same two
 * functions.
 */
import type { LocalAgentEvent } from '../../../../shared/types';
import { isPlainObject, trimmed } from '../../../../shared/values';
import type { LocalAgentModes, LocalAgentSession, LocalAgentStatus } from '../types';
import { foldPermission, parseSessionModes } from './parse';

/**
 * The oldest entries go first: the 201st event pushes out the first. Merging a snapshot keeps to
 * the same limit.
 */
export const EVENT_LIMIT = 200;

/** One session after one live event. */
export function foldLiveEvent(
  held: LocalAgentSession | undefined,
  payload: LocalAgentEvent,
  localSessionId: string,
): LocalAgentSession {
  const now = Date.now();
  const event = payload.event ?? {};
  const type = trimmed(event.type) || 'event';
  // The random part keeps two events without an id apart when they come in the same millisecond.
  const id = trimmed(payload.eventId) || `${now}:${Math.random().toString(36).slice(2)}`;
  return {
    threadSessionId: payload.sessionId,
    localSessionId,
    acpSessionId: payload.acpSessionId,
    // Every request to the session goes by its workspace, so one that an event leaves out is kept.
    workspace: payload.workspace || held?.workspace,
    cwd: payload.cwd || held?.cwd,
    agent: payload.agent || held?.agent,
    status: nextStatus(held?.status, type, event),
    muted: held?.muted ?? false,
    modes: nextModes(held?.modes, type, event),
    createdAt: held?.createdAt ?? now,
    updatedAt: now,
    awaitedEventId: held?.awaitedEventId === id ? undefined : held?.awaitedEventId,
    events: [...(held?.events ?? []), { id, timestamp: now, type, event }].slice(-EVENT_LIMIT),
    permissions: foldPermission(held?.permissions ?? {}, event, now),
  };
}

export function nextStatus(
  before: LocalAgentStatus | undefined,
  type: string,
  event: Record<string, unknown>,
): LocalAgentStatus {
  switch (type) {
    case 'prompt_started':
    case 'session_update':
    case 'permission_request':
    case 'permission_resolved':
    case 'terminal_started':
      return 'running';
    case 'started':
      // Resuming an agent that had ended does not set it to work: after `completed` or `failed` it
      // is `completed`. One that was running, or not known before, is `running`.
      return event.resumed === true && before !== undefined && before !== 'running' ? 'completed' : 'running';
    case 'completed':
    case 'cancelled':
      return type;
    case 'process_exit':
      return event.error ? 'failed' : 'completed';
    case 'error':
      return 'failed';
    default:
      return before ?? 'running';
  }
}

export function nextModes(
  before: LocalAgentModes | undefined,
  type: string,
  event: Record<string, unknown>,
): LocalAgentModes | undefined {
  let modes = before;
  let modeId = '';
  if (type === 'started' || type === 'mode_changed') {
    modes = parseSessionModes(event.modes) ?? before;
    modeId = trimmed(event.mode_id);
  } else if (type === 'session_update' && isPlainObject(event.update)) {
    const { sessionUpdate, currentModeId } = event.update;
    if (sessionUpdate === 'current_mode_update') modeId = trimmed(currentModeId);
  }
  // A mode id that comes before any modes are known is dropped, as there is no list to attach it
  // to.
  return modes && modeId ? { ...modes, currentModeId: modeId } : modes;
}
