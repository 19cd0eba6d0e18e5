import type { ReactNode } from 'react';
import type { Reading } from '../../lib/useReading';
import { Button } from './Button';
import { EmptyState } from './EmptyState';
import { RetryBox } from './RetryBox';
import { SpinnerLine } from './Spinner';

interface LoadedProps<Value> {
  reading: Reading<Value>;
  /** "Loading devices…" */
  loading: string;
  /** "Devices could not be loaded" */
  failed: string;
  children: (value: Value) => ReactNode;
}

/**
 * What is read from somewhere, or what there is to say as long as it isn't there. A failure keeps what was read before,
 * and never looks like an empty list.
 */
export function Loaded<Value>({ reading, loading, failed, children }: LoadedProps<Value>) {
  const { value, error, isLoading, reload } = reading;
  if (value === undefined) {
    return isLoading ? (
      <SpinnerLine text={loading} className="animate-late justify-center py-8" />
    ) : (
      <EmptyState
        title={failed}
        text={error}
        action={
          <Button variant="secondary" size="sm" onClick={reload}>
            Try again
          </Button>
        }
      />
    );
  }
  return (
    <>
      {error !== undefined && (
        <RetryBox className="mb-3" onRetry={reload}>
          {`${failed}. ${error}`}
        </RetryBox>
      )}
      {children(value)}
    </>
  );
}
