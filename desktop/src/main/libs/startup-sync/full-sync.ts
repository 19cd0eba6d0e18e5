import type { PendingInterrupt } from '../pending-interrupts';
import type { SessionStore } from '../session-store';

export interface StartupSyncResult {
  added: string[];
  updated: string[];
  deleted: string[];
  executing: string[];
  unchanged: string[];
  /** The id "_list" means that the conversation list itself failed. */
  errors: { sessionId: string; error: string }[];
  pendingInterrupts: PendingInterrupt[];
}

export async function performStartupSync(_store: SessionStore): Promise<StartupSyncResult> {
  return { added: [], updated: [], deleted: [], executing: [], unchanged: [], errors: [], pendingInterrupts: [] };
}
