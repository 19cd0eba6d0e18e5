/** Rebuilds a thread's transcript from the service's whole history of it. */
import { DESKTOP_HISTORY_PAGE_SIZE } from '../../shared/constants';
import type { SessionMessage } from '../../shared/types';
import { type ConversationEvent, fetchConversationPage } from './backend-client';
import { convertEventToMessage } from './event-transformer';
import { TRACKED_EVENT_TYPES } from './execution-stream';

/** The recovery itself changes nothing: each step is the caller's. */
export interface SyncRecoveryCallbacks {
  onStatus: (status: 'syncing' | 'idle') => void;
  /** The whole history is there; the replay follows. */
  onClearMessages: () => void;
  onDismissPermissions: () => void;
  onMessage: (message: SessionMessage) => void;
  onUpdateLastEventId: (eventId: string) => void;
  onSyncRecovered: (message: string) => void;
}

export async function performSyncRecovery(threadId: string, callbacks: SyncRecoveryCallbacks): Promise<void> {
  callbacks.onStatus('syncing');
  try {
    const events = await fetchHistory(threadId);
    callbacks.onClearMessages();
    callbacks.onDismissPermissions();
    for (const event of events) {
      const message = convertEventToMessage(event);
      if (message) callbacks.onMessage(message);
    }
    const lastEventId = getLastTrackedEventId(events);
    if (lastEventId) callbacks.onUpdateLastEventId(lastEventId);
    else if (events.length > 0) {
      console.warn(
        `[sync-recovery] Replayed ${events.length} events for ${threadId} but found no tracked event id; lastEventId unchanged`,
      );
    }
    callbacks.onSyncRecovered('Conversation updated from another session');
  } finally {
    callbacks.onStatus('idle');
  }
}

/** Every event of the thread, oldest first; the service hands out the newest page first. */
async function fetchHistory(threadId: string): Promise<ConversationEvent[]> {
  const pages: ConversationEvent[][] = [];
  let beforeSeq: number | null | undefined;
  do {
    const page = await fetchConversationPage(threadId, beforeSeq, DESKTOP_HISTORY_PAGE_SIZE);
    pages.push(page.events);
    beforeSeq = page.has_more ? page.next_before_seq : null;
  } while (beforeSeq !== null && beforeSeq !== undefined);
  return pages.reverse().flat();
}

/** The newest place in the transcript from which the thread can be followed. */
export function getLastTrackedEventId(events: ConversationEvent[]): string | undefined {
  const last = events.findLast(
    ({ type, data }) => TRACKED_EVENT_TYPES.has(type) && typeof data.id === 'string' && data.id.trim() !== '',
  );
  return last?.data.id as string | undefined;
}
