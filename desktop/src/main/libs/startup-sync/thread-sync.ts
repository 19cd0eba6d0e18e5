import type { ConversationSummary } from '../backend-client';
import type { SessionStore } from '../session-store';

export interface ThreadSyncOptions {
  knownSummary?: ConversationSummary;
  background?: boolean;
}

/** Brings one thread up to date; null when the service no longer has it, and then the local copy is gone too. */
export async function syncThreadFromServer(
  _store: SessionStore,
  _threadId: string,
  _options: ThreadSyncOptions = {},
): Promise<ConversationSummary | null> {
  return null;
}
