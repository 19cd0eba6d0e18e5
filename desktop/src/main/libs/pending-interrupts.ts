/** The questions that the service still holds open, kept until the page can show them: one a session. */
import type { InterruptRecord } from './backend-client';
import type { SessionStore } from './session-store';

export interface PendingInterrupt {
  sessionId: string;
  interrupt: InterruptRecord & { id: string };
}

let pendingInterrupts: PendingInterrupt[] = [];

export function setPendingInterrupts(interrupts: PendingInterrupt[]): void {
  pendingInterrupts = [...interrupts];
}

export const getPendingInterrupts = (): PendingInterrupt[] => pendingInterrupts;

export function clearSessionInterrupts(sessionId: string): void {
  pendingInterrupts = pendingInterrupts.filter((entry) => entry.sessionId !== sessionId);
}

export function clearPendingInterrupt(sessionId: string, toolUseId: string): void {
  const kept = pendingInterrupts.filter((entry) => entry.sessionId !== sessionId || entry.interrupt.id !== toolUseId);
  if (kept.length < pendingInterrupts.length) {
    console.log(`[pending-interrupts] Cleared ${toolUseId} for ${sessionId}`);
  }
  pendingInterrupts = kept;
}

/**
 * Takes an interrupt of a summary into its session. Gives the record to be announced, or null when the user is
 * not to be asked, or has answered already. `asOf` is the store's moment at which the summary was asked for.
 */
export function hydratePendingInterrupt(
  store: SessionStore,
  sessionId: string,
  interrupt: InterruptRecord | null | undefined,
  asOf?: number,
): PendingInterrupt['interrupt'] | null {
  const id = String(interrupt?.id ?? '').trim();
  const session = store.getSession(sessionId);
  if (!interrupt || !id || interrupt.silent || !session || session.resolvedPermissionIds.has(id)) return null;
  const record = { ...interrupt, id };
  clearSessionInterrupts(sessionId);
  pendingInterrupts.push({ sessionId, interrupt: record });
  const known = session.pendingPermissions.get(id);
  if (!known)
    session.pendingPermissions.set(id, { toolUseId: id, toolCallId: interrupt.tool_call_id, eventId: id, asOf });
  else if (asOf && asOf > (known.asOf ?? 0)) known.asOf = asOf;
  return record;
}
