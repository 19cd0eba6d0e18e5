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
 * not to be asked, or has answered already.
 */
export function hydratePendingInterrupt(
  store: SessionStore,
  sessionId: string,
  interrupt: InterruptRecord | null | undefined,
): PendingInterrupt['interrupt'] | null {
  const id = String(interrupt?.id ?? '').trim();
  const session = store.getSession(sessionId);
  if (!interrupt || !id || interrupt.silent || !session || session.resolvedPermissionIds.has(id)) return null;
  const record = { ...interrupt, id };
  clearSessionInterrupts(sessionId);
  pendingInterrupts.push({ sessionId, interrupt: record });
  if (!session.pendingPermissions.has(id)) {
    const question = { toolUseId: id, toolCallId: interrupt.tool_call_id, eventId: id, asOf: store.nextMoment() };
    session.pendingPermissions.set(id, question);
  }
  return record;
}
