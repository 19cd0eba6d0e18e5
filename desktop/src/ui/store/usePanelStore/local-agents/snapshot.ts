import { isPlainObject, trimmed } from '../../../../shared/values';
import type { LocalAgentEventEntry, LocalAgentSession, LocalAgentSnapshot, LocalAgentStatus } from '../types';
import { EVENT_LIMIT, nextModes, nextStatus } from './live';
import { foldPermission, parseSessionModes } from './parse';

type Permissions = LocalAgentSession['permissions'];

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
  const snapshotIds = new Set(snapshot.map(({ id }) => id));
  const currentIds = new Set(current.map(({ id }) => id));
  const overlap = current.findIndex(({ id }) => snapshotIds.has(id));
  const earlier = overlap > 0 ? current.slice(0, overlap) : [];

  // An event may have another id in its history. One that was told under its own id doesn't stand for another: agents
  // send the same word again and again.
  const retold = new Set(snapshot.filter(({ id }) => !currentIds.has(id)).map(localAgentEventKey));
  const replaced = new Set([...idsAtRequestStart, ...snapshotIds]);
  const arrived = current
    .slice(earlier.length)
    .filter((entry) => !replaced.has(entry.id) && !retold.has(localAgentEventKey(entry)));
  return [...earlier, ...[...snapshot, ...arrived].sort((a, b) => a.timestamp - b.timestamp)].slice(-EVENT_LIMIT);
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
  const last = entries.at(-1);
  const isEndTold = held?.awaitedEventId !== last?.id && held?.events.some(({ id }) => id === last?.id);
  // Came while the snapshot was on its way, so it is newer than what that says.
  const since = events.slice(events.lastIndexOf(last!) + 1);
  return {
    threadSessionId,
    localSessionId,
    acpSessionId: held?.acpSessionId,
    workspace: snapshot.workspace || held?.workspace,
    cwd: snapshot.cwd || held?.cwd,
    agent: snapshot.agent || held?.agent,
    status: since.reduce((before, { type, event }) => nextStatus(before, type, event), status ?? 'running'),
    muted: snapshot.muted ?? held?.muted ?? false,
    modes: since.reduce(
      (before, { type, event }) => nextModes(before, type, event),
      parseSessionModes(snapshot.modes) ?? held?.modes,
    ),
    createdAt: held?.createdAt ?? now,
    updatedAt: now,
    awaitedEventId: isEndTold ? undefined : last?.id,
    events,
    permissions: replayPermissions(held?.permissions ?? {}, events),
  };
}

/** A history may be older than the user's last answer, so a request that it leaves open stays as it is known here. */
function replayPermissions(held: Permissions, events: LocalAgentEventEntry[]): Permissions {
  const replayed = events.reduce(
    (permissions, { type, event, timestamp }) => foldPermission(permissions, { ...event, type }, timestamp),
    held,
  );
  return Object.fromEntries(
    Object.entries(replayed).map(([id, request]) => [id, request.resolvedAt ? request : (held[id] ?? request)]),
  );
}
