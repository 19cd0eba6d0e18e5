/** The coding agents that conversations run on the user's machine. */
import { type PanelAccess, type Slice, without } from '../slice';
import type { LocalAgentSession } from '../types';
import { foldLiveEvent } from './live';
import { trimmed } from './parse';
import { foldSnapshot } from './snapshot';

const sessionKey = (threadSessionId: string, localSessionId: string) => `${threadSessionId}:${localSessionId}`;

export function localAgents({
  get,
  set,
}: PanelAccess): Slice<
  | 'handleLocalAgentEvent'
  | 'hydrateLocalAgentSession'
  | 'setLocalAgentMuted'
  | 'removeLocalAgentSession'
  | 'resolveLocalAgentPermission'
> {
  /** When sessions were closed: a history asked for before that must not bring them back. */
  const closedAt = new Map<string, number>();

  const put = (key: string, session: LocalAgentSession) =>
    set(({ localAgentSessions }) => ({ localAgentSessions: { ...localAgentSessions, [key]: session } }));
  const update = (key: string, change: (session: LocalAgentSession) => Partial<LocalAgentSession> | null) => {
    const held = get().localAgentSessions[key];
    const fields = held && change(held);
    if (fields) put(key, { ...held, ...fields });
  };
  const remove = (key: string) => {
    closedAt.set(key, Date.now());
    const { localAgentSessions } = get();
    const left = without(localAgentSessions, key);
    if (left !== localAgentSessions) set({ localAgentSessions: left });
  };

  return {
    handleLocalAgentEvent: (payload) => {
      const localSessionId = trimmed(payload.localSessionId);
      if (!payload.sessionId || !localSessionId) return;
      const key = sessionKey(payload.sessionId, localSessionId);
      const held = get().localAgentSessions[key];
      const type = payload.event?.type;
      if (type === 'stopped' || type === 'dismissed') return remove(key);
      const eventId = trimmed(payload.eventId);
      if (eventId && held?.events.some(({ id }) => id === eventId)) return;
      put(key, foldLiveEvent(held, payload, localSessionId));
    },

    hydrateLocalAgentSession: (snapshot) => {
      const threadSessionId = trimmed(snapshot.sessionId);
      const localSessionId = trimmed(snapshot.localSessionId);
      if (!threadSessionId || !localSessionId) return;
      const key = sessionKey(threadSessionId, localSessionId);
      const held = get().localAgentSessions[key];
      const askedAt = snapshot.requestStartedAt ?? Date.now();
      if (!held && askedAt <= (closedAt.get(key) ?? Number.NEGATIVE_INFINITY)) return;
      put(key, foldSnapshot(held, snapshot, threadSessionId, localSessionId));
    },

    setLocalAgentMuted: (threadSessionId, localSessionId, muted) =>
      update(sessionKey(threadSessionId, localSessionId), () => ({ muted })),
    removeLocalAgentSession: (threadSessionId, localSessionId) => remove(sessionKey(threadSessionId, localSessionId)),

    resolveLocalAgentPermission: (threadSessionId, localSessionId, permissionId, optionId, error) =>
      update(sessionKey(threadSessionId, localSessionId), ({ permissions }) => {
        const held = permissions[permissionId];
        if (!held) return null;
        const now = Date.now();
        const answered = error ? { error } : { selectedOptionId: optionId, resolvedAt: now, error: undefined };
        return { updatedAt: now, permissions: { ...permissions, [permissionId]: { ...held, ...answered } } };
      }),
  };
}
