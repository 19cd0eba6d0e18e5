/** The open and the settled permission requests and questions of a session. */

export interface PendingPermission {
  /** Id of the request and its key in the session's map. */
  toolUseId: string;
  /** The tool call that the request is about; results and resolutions may name the request by it. */
  toolCallId?: string;
  /** The request's place in the transcript: once it is answered, the stream goes on behind it. */
  eventId: string;
  /** The store's moment at which it was heard of: word that was asked for before says nothing of it. */
  asOf?: number;
}

export type PendingPermissions = Map<string, PendingPermission>;

const MAX_RESOLVED_IDS = 500;

/** Remembers that a request is settled, so that a replay does not raise it again. */
export function recordResolvedPermission(resolvedIds: Set<string> | undefined, id: string | undefined): void {
  if (!resolvedIds || !id) return;
  resolvedIds.add(id);
  for (const oldest of resolvedIds) {
    if (resolvedIds.size <= MAX_RESOLVED_IDS) break;
    resolvedIds.delete(oldest);
  }
}

/** Finds a request by its own id, else by that of its tool call. */
export function findPendingPermission(pending: PendingPermissions, id: unknown): PendingPermission | undefined {
  if (typeof id !== 'string' || !id) return undefined;
  const exact = pending.get(id);
  if (exact) return exact;
  for (const permission of pending.values()) if (permission.toolCallId === id) return permission;
  return undefined;
}
