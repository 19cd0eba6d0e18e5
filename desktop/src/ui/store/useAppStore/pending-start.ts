/** Starts that were sent and have neither become a session nor been refused. The user waits for the newest at most. */
import type { AppData, QueuedPrompt } from './types';

export const NO_PENDING_START = { pendingStart: false, pendingStartPrompt: null, pendingStartItems: [] };

type Starts = Pick<AppData, 'pendingStart' | 'pendingStartItems'>;

/** The prompt of the start that an event answers. */
export const startOf = ({ pendingStartItems }: Starts, queueItemId: string | undefined): QueuedPrompt | undefined =>
  pendingStartItems.find(({ id }) => id === queueItemId);

export const isAwaitedStart = ({ pendingStart, pendingStartItems }: Starts, item: QueuedPrompt | undefined): boolean =>
  pendingStart && item !== undefined && item === pendingStartItems.at(-1);

export const withoutStart = (starts: Starts, item: QueuedPrompt): Partial<AppData> => ({
  ...(isAwaitedStart(starts, item) ? NO_PENDING_START : {}),
  pendingStartItems: starts.pendingStartItems.filter((other) => other !== item),
});
