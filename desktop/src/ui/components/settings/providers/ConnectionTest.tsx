/*
 * Runs a test that the caller hands in and shows its outcome beside the button. A refusal that is
 * returned and an error that is thrown both become a result, so they are shown the same way.
 */
import { CircleAlert, CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import type { ConnectionTestResult } from '../../../../shared/types';
import { Button } from '../../shared/Button';

/** Asks the provider whether what stands in the form works. */
export function ConnectionTest({ test }: { test: () => Promise<ConnectionTestResult> }) {
  const [isTesting, setTesting] = useState(false);
  const [result, setResult] = useState<ConnectionTestResult | null>(null);
  // The last result is cleared first, so it can't be taken for the new one, and the button is
  // disabled meanwhile, so two tests never overlap.
  const run = async () => {
    setTesting(true);
    setResult(null);
    try {
      setResult(await test());
    } catch (error) {
      reportHandled(error);
      // Turning the error into a result lets the code run on to the line that enables the button
      // again.
      setResult({ ok: false, error: errorText(error, 'Failed') });
    }
    setTesting(false);
  };
  const Icon = result?.ok ? CircleCheck : CircleAlert;
  // The status paragraph is there even while empty: screen readers announce a change inside a live
  // region more reliably than a region that has just appeared.
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
      <Button variant="link" size="none" disabled={isTesting} onClick={() => void run()}>
        {isTesting ? 'Testing...' : 'Test Connection'}
      </Button>
      <p
        role="status"
        className={`flex min-w-0 items-center gap-1.5 text-sm wrap-anywhere ${result?.ok ? 'text-success' : 'text-error'}`}
      >
        {result && (
          <>
            <Icon size={13} className="shrink-0" aria-hidden="true" />
            {result.ok ? 'Connected' : result.error || 'Failed'}
          </>
        )}
      </p>
    </div>
  );
}
