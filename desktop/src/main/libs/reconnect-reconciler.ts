import { reportHandled } from '../../shared/report-handled';

const DEFAULT_COOLDOWN_MS = 30_000;

export interface ReconnectReconcilerOptions {
  /** The work to do after a reconnect. */
  reconcile: () => Promise<void>;
  /** Least time between the starts of two runs. */
  cooldownMs?: number;
  now?: () => number;
  onError?: (error: unknown) => void;
}

export interface ReconnectReconciler {
  /** To be called after every connect; the first one misses nothing. */
  onConnected: () => void;
  /** Drops a run that has not started. */
  cancelPending: () => void;
}

/** However often a connection breaks, its losses are made good once per cool-down. */
export function createReconnectReconciler({
  reconcile,
  cooldownMs = DEFAULT_COOLDOWN_MS,
  now = Date.now,
  onError,
}: ReconnectReconcilerOptions): ReconnectReconciler {
  let hasConnected = false;
  let lastStartedAt = Number.NEGATIVE_INFINITY;
  let timer: NodeJS.Timeout | undefined;
  let isRunning = false;

  const run = async (): Promise<void> => {
    timer = undefined;
    isRunning = true;
    lastStartedAt = now();
    try {
      await reconcile();
    } catch (error) {
      reportHandled(error);
      onError?.(error);
    } finally {
      isRunning = false;
    }
  };

  return {
    onConnected: () => {
      if (!hasConnected) {
        hasConnected = true;
        return;
      }
      if (timer || isRunning) return;
      timer = setTimeout(run, Math.max(0, cooldownMs - (now() - lastStartedAt)));
      timer.unref();
    },
    cancelPending: () => {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
