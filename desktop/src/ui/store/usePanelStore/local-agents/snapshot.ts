import { isPlainObject } from '../../../../shared/values';
import type { LocalAgentEventEntry, LocalAgentSession, LocalAgentSnapshot, LocalAgentStatus } from '../types';
import { EVENT_LIMIT } from './live';
import { foldPermission, parseSessionModes, trimmed } from './parse';

const STATUSES: readonly string[] = [
  'starting',
  'running',
  'completed',
  'failed',
  'cancelled',
] satisfies LocalAgentStatus[];

export const localAgentEventKey = ({ type, event }: LocalAgentEventEntry): string => `${type}:${JSON.stringify(event)}`;

/**
 * A snapshot replaces what was known when it was asked for; what came in since then stays beside it. It only holds the
 * end of a long history, so what is known from before its first entry stays too.
 */
export function mergeLocalAgentEvents(
  snapshot: LocalAgentEventEntry[],
  current: LocalAgentEventEntry[],
  idsAtRequestStart: readonly string[],
): LocalAgentEventEntry[] {
  const replaced = new Set([...idsAtRequestStart, ...snapshot.map(({ id }) => id)]);
  const keys = new Set(snapshot.map(localAgentEventKey));
  const arrived = current.filter((entry) => !replaced.has(entry.id) && !keys.has(localAgentEventKey(entry)));
  const earlier = current.slice(
    0,
    Math.max(
      current.findIndex(({ id }) => id === snapshot[0]?.id),
      0,
    ),
  );
  const since = [...snapshot, ...arrived].sort((a, b) => a.timestamp - b.timestamp);
  return [...earlier, ...since].slice(-EVENT_LIMIT);
}

/** One session after a snapshot of its history. Its entries lie a millisecond apart, just before it was asked for. */
export function foldSnapshot(
  held: LocalAgentSession | undefined,
  snapshot: LocalAgentSnapshot,
  threadSessionId: string,
  localSessionId: string,
): LocalAgentSession {
  const now = Date.now();
  const base = snapshot.requestStartedAt ?? now;
  const count = snapshot.events.length;
  const entries = snapshot.events
    .filter((entry) => isPlainObject(entry?.event))
    .map((entry, index): LocalAgentEventEntry => {
      const event = entry.event as Record<string, unknown>;
      return {
        id: trimmed(entry.id) || `snapshot:${localSessionId}:${index}`,
        timestamp: base - (count - index),
        type: trimmed(entry.type) || trimmed(event.type) || 'event',
        event,
      };
    });
  const events = mergeLocalAgentEvents(entries, held?.events ?? [], snapshot.existingEventIdsAtRequestStart ?? []);
  const status = STATUSES.includes(snapshot.status ?? '') ? (snapshot.status as LocalAgentStatus) : held?.status;
  return {
    threadSessionId,
    localSessionId,
    acpSessionId: held?.acpSessionId,
    workspace: snapshot.workspace || held?.workspace,
    cwd: snapshot.cwd || held?.cwd,
    agent: snapshot.agent || held?.agent,
    status: status ?? 'running',
    muted: snapshot.muted ?? held?.muted ?? false,
    modes: parseSessionModes(snapshot.modes) ?? held?.modes,
    createdAt: held?.createdAt ?? now,
    updatedAt: now,
    events,
    permissions: events.reduce(
      (permissions, { type, event, timestamp }) => foldPermission(permissions, { ...event, type }, timestamp),
      held?.permissions ?? {},
    ),
  };
}
