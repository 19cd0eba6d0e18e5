import { useCallback, useState } from 'react';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import { announce } from './announce';

export interface Change {
  isBusy: boolean;
  /** Why the last try failed. */
  error: string | null;
  /** Answers whether it was done. */
  run: (work: () => Promise<unknown>) => Promise<boolean>;
  forget: () => void;
}

interface ChangeOptions {
  /** Said of a failure that has no words of its own. */
  failure?: string;
  /** Told to people who don't see it done: "Removed." */
  done?: string;
  /** Where several changes share the place of their error. */
  tell?: (error: string | null) => void;
}

/** What a form or a button has done elsewhere, and why it wasn't. */
export function useChange({ failure, done, tell }: ChangeOptions = {}): Change {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const show = tell ?? setError;
  const run = useCallback(
    async (work: () => Promise<unknown>) => {
      setBusy(true);
      show(null);
      try {
        await work();
        if (done) announce(done);
        return true;
      } catch (caught) {
        reportHandled(caught);
        show(errorText(caught, failure));
        return false;
      } finally {
        setBusy(false);
      }
    },
    [failure, done, show],
  );
  return { isBusy, error, run, forget: useCallback(() => show(null), [show]) };
}
