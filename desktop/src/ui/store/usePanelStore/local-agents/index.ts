/** The coding agents that conversations run on the user's machine. */
import { own, trimmed } from '../../../../shared/values';
import { type PanelAccess, type Slice, without } from '../slice';
import type { LocalAgentSession, PanelData } from '../types';
import { foldLiveEvent } from './live';
import { foldSnapshot } from './snapshot';

/**
 * Sessions and follow-ups share this key, such as `A:l`, so that closing a session can drop its
 * draft too.
 */
export const localAgentSessionKey = (threadSessionId: string, localSessionId: string) =>
  `${threadSessionId}:${localSessionId}`;

/** Those that belong to one conversation. */
export const localAgentSessionsOf = ({ localAgentSessions }: PanelData, threadSessionId: string | null) =>
  Object.values(localAgentSessions).filter((session) => session.threadSessionId === threadSessionId);

/**
 * Each handler finds the held session by its key, works out a new one and puts that in place; the
 * folding itself is done by `foldLiveEvent` and `foldSnapshot`.
 */
export function localAgents({
  get,
  set,
}: PanelAccess): Slice<
  | 'handleLocalAgentEvent'
  | 'hydrateLocalAgentSession'
  | 'setFollowUp'
  | 'setLocalAgentMuted'
  | 'removeLocalAgentSession'
  | 'resolveLocalAgentPermission'
> {
  const put = (key: string, session: LocalAgentSession) =>
    set(({ localAgentSessions }) => ({ localAgentSessions: { ...localAgentSessions, [key]: session } }));
  // Changes only a session that is held. An unknown key, or `null` from `change`, sets nothing, so
  // a late call can't create a session.
  const update = (key: string, change: (session: LocalAgentSession) => Partial<LocalAgentSession> | null) => {
    const held = get().localAgentSessions[key];
    const fields = held && change(held);
    if (fields) put(key, { ...held, ...fields });
  };
  const remove = (key: string) => {
    const { localAgentSessions, followUps } = get();
    const left = without(localAgentSessions, key);
    // When `without` hands back the same object there was no such session, and the follow-up is
    // left alone as well.
    if (left !== localAgentSessions) set({ localAgentSessions: left, followUps: without(followUps, key) });
  };

  return {
    handleLocalAgentEvent: (payload) => {
      const localSessionId = trimmed(payload.localSessionId);
      if (!payload.sessionId || !localSessionId) return;
      const key = localAgentSessionKey(payload.sessionId, localSessionId);
      let held = get().localAgentSessions[key];
      const type = payload.event?.type;
      // Comes before the check for repeats, and such an event isn't added to the history.
      if (type === 'stopped' || type === 'dismissed') {
        // What the user is writing to it has no other place; they close it themselves.
        if (held && get().followUps[key]) return put(key, { ...held, status: 'cancelled' });
        return remove(key);
      }
      const eventId = trimmed(payload.eventId);
      // An event without an id gives an empty one here. It matches no entry, since both folds give
      // such entries an id of their own, so it counts as new.
      if (held?.events.some(({ id }) => id === eventId)) {
        const { awaitedEventId, events } = held;
        // `awaitedEventId` is the last entry of a snapshot that has not come live yet. If other
        // entries stand behind it, live events older than the snapshot's end were added after it.
        const hasOlderBehind = awaitedEventId !== undefined && awaitedEventId !== events.at(-1)!.id;
        if (!hasOlderBehind) {
          // The awaited event is already last, so the order is right and only the mark has to go.
          if (eventId === awaitedEventId) put(key, { ...held, awaitedEventId: undefined });
          return;
        }
        // Live events from before the history came in after it; their order counts.
        held = { ...held, events: events.filter(({ id }) => id !== eventId) };
      }
      put(key, foldLiveEvent(held, payload, localSessionId));
    },

    hydrateLocalAgentSession: (snapshot) => {
      const threadSessionId = trimmed(snapshot.sessionId);
      const localSessionId = trimmed(snapshot.localSessionId);
      if (!threadSessionId || !localSessionId) return;
      const key = localAgentSessionKey(threadSessionId, localSessionId);
      put(key, foldSnapshot(get().localAgentSessions[key], snapshot, threadSessionId, localSessionId));
    },

    setFollowUp: (threadSessionId, localSessionId, text) => {
      const key = localAgentSessionKey(threadSessionId, localSessionId);
      // An empty text removes the entry, so a session with nothing written to it goes away when
      // its agent stops.
      set(({ followUps }) => ({ followUps: text ? { ...followUps, [key]: text } : without(followUps, key) }));
    },
    setLocalAgentMuted: (threadSessionId, localSessionId, muted) =>
      update(localAgentSessionKey(threadSessionId, localSessionId), () => ({ muted })),
    removeLocalAgentSession: (threadSessionId, localSessionId) =>
      remove(localAgentSessionKey(threadSessionId, localSessionId)),

    resolveLocalAgentPermission: (threadSessionId, localSessionId, permissionId, optionId, error) =>
      update(localAgentSessionKey(threadSessionId, localSessionId), ({ permissions }) => {
        const held = own(permissions, permissionId);
        if (!held) return null;
        const now = Date.now();
        // An error sets no `resolvedAt`, so an open request stays open and can be answered again;
        // an answer clears the earlier error.
        const answered = error ? { error } : { selectedOptionId: optionId, resolvedAt: now, error: undefined };
        return { updatedAt: now, permissions: { ...permissions, [permissionId]: { ...held, ...answered } } };
      }),
  };
}
