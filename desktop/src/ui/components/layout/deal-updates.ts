/** A deal that changes hands sends many updates at once; the stores get one for each deal and window of time. */
import type { DealUpdate } from '../../../shared/types';

export const DEAL_UPDATE_COALESCE_MS = 80;

export interface DealUpdateCoalescer {
  schedule: (update: DealUpdate) => void;
  /** Drops what has not been delivered yet. */
  clear: () => void;
}

export function createDealUpdateCoalescer(
  deliver: (update: DealUpdate) => void,
  delay = DEAL_UPDATE_COALESCE_MS,
): DealUpdateCoalescer {
  const waiting = new Map<string, DealUpdate>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    timer = undefined;
    const batch = [...waiting.values()];
    waiting.clear();
    for (const update of batch) deliver(update);
  };

  return {
    schedule: (update) => {
      const earlier = waiting.get(update.dealId);
      waiting.set(update.dealId, earlier ? merge(earlier, update) : update);
      timer ??= setTimeout(flush, delay);
    },
    clear: () => {
      clearTimeout(timer);
      timer = undefined;
      waiting.clear();
    },
  };
}

const merge = (earlier: DealUpdate, later: DealUpdate): DealUpdate => ({
  dealId: earlier.dealId,
  state: later.state ?? earlier.state,
  updatedAt: later.updatedAt ?? earlier.updatedAt,
  conversationIds: [...new Set([...earlier.conversationIds, ...later.conversationIds])],
  threadIds: [...new Set([...earlier.threadIds, ...later.threadIds])],
});
