/** Nothing starts without a machine identity that can be read and kept. */
import { isMachineIdentityError } from '../../../../shared/local-agent/system-identity';
import { app, dialogs } from '../../platform';
import { safeErrorDetails } from '../../shared/diagnostic-error';
import { reportHandled } from '../../shared/report-handled';
import { reportDiagnostic } from './diagnostics';
import { getMachineId } from './system-info';

/**
 * Goes into both the handled report and the diagnostic, so that the two name the same place.
 */
const SOURCE = 'desktop/src/main/libs/machine-identity-startup:1';

const CANNOT_WRITE =
  'Make sure your user account can write to the .kavu folder on a local disk, then reopen Kavu. If this continues, contact Kavu support.';
const CANNOT_USE =
  'Your saved sign-in details have been preserved. Contact Kavu support with the error code below to recover access.';

/**
 * Holds the promise rather than its result, so overlapping callers share one check and one dialog.
 * A failure is kept as well: later calls fail alike without a second try.
 */
let outcome: Promise<boolean> | null = null;

/** False once the user has read why and the application is quitting; fails for any other kind of fault. */
export function initializeMachineIdentity(): Promise<boolean> {
  outcome ??= checkMachineIdentity();
  return outcome;
}

async function checkMachineIdentity(): Promise<boolean> {
  try {
    // Called only because it throws when the identity is unusable; the id itself is not needed
    // here.
    getMachineId();
    return true;
  } catch (error) {
    reportHandled(error, SOURCE);
    if (!isMachineIdentityError(error)) throw error;
    const { code } = error;
    reportDiagnostic('handled_error', { ...safeErrorDetails(error), code, source: SOURCE });
    // Awaited so that the user can read the message before the application quits. A dialog that
    // fails is only reported, so `app.quit()` is still reached.
    await showFatalDialog(code);
    app.quit();
    return false;
  }
}

async function showFatalDialog(code: string): Promise<void> {
  // Only a failed write can be helped by the advice about the folder; every other code gets the
  // text about preserved details.
  const guidance = code === 'KAVU_MACHINE_IDENTITY_WRITE_FAILED' ? CANNOT_WRITE : CANNOT_USE;
  try {
    await dialogs.showError({
      title: 'Kavu could not start',
      message: 'Your device identity could not be verified.',
      detail: `${guidance}\n\nError code: ${code}`,
      button: 'Quit Kavu',
    });
  } catch (error) {
    reportHandled(error);
  }
}
