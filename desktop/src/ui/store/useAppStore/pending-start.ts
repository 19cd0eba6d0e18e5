import type { AppState, QueuedPrompt } from './types';

/** A start that was sent and has neither become a session nor been refused. */
export const NO_PENDING_START = { pendingStart: false, pendingStartPrompt: null, pendingStartItem: null };

/**
 * The prompt of the start that an event answers. It is known also when the user no longer waits for that start and has
 * turned to another one.
 */
export const startOf = ({ pendingStartItem }: AppState, queueItemId: string | undefined): QueuedPrompt | null =>
  pendingStartItem?.id === queueItemId ? pendingStartItem : null;
