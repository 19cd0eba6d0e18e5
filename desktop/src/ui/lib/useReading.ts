import { useCallback, useEffect, useState } from 'react';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';

export interface Reading<Value> {
  /** Missing until it has been read; stays while it is read again. */
  value?: Value;
  /** Why the last try failed. */
  error?: string;
  isLoading: boolean;
  /** Reads it once more: "Try again", or after a change. */
  reload: () => void;
}

interface Outcome<Value> {
  of: unknown;
  attempt: number;
  value?: Value;
  error?: string;
}

/**
 * What a view shows and only reads. Another `read` function (`useCallback` keeps it the same) is another thing: nothing
 * of the one before is shown. The signal ends what nobody waits for any more; without a function nothing is read.
 */
export function useReading<Value>(
  read: ((signal: AbortSignal) => Promise<Value>) | null,
  failure?: string,
): Reading<Value> {
  const [attempt, setAttempt] = useState(0);
  const [outcome, setOutcome] = useState<Outcome<Value>>({ of: null, attempt });
  const reload = useCallback(() => setAttempt((number) => number + 1), []);

  useEffect(() => {
    if (!read) return;
    const stop = new AbortController();
    const { signal } = stop;
    read(signal).then(
      (value) => {
        if (!signal.aborted) setOutcome({ of: read, attempt, value });
      },
      (error: unknown) => {
        if (signal.aborted) return;
        reportHandled(error);
        const held = (before: Outcome<Value>) => (before.of === read ? before.value : undefined);
        setOutcome((before) => ({ of: read, attempt, value: held(before), error: errorText(error, failure) }));
      },
    );
    return () => stop.abort();
  }, [read, attempt, failure]);

  const { value, error } = outcome.of === read ? outcome : ({} as Outcome<Value>);
  const isLoading = read !== null && (outcome.of !== read || outcome.attempt !== attempt);
  return { value, error: isLoading ? undefined : error, isLoading, reload };
}
