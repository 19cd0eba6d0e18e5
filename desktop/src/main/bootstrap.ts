/**
 * The first code of the back end: decides whether this process may run the application at all, starts the
 * diagnostics, and only then loads the rest. The main module is imported late so that a fault in its loading,
 * a wrong setting included, is reported like any other.
 */
import { app } from '../platform';
import { safeErrorDetails } from '../shared/diagnostic-error';
import { errorText } from '../shared/error-text';
import { reportHandled } from '../shared/report-handled';
import { reportDiagnostic } from './libs/diagnostics';
import { initializeDesktopDiagnostics } from './libs/startup-diagnostics';
import { isWindowsInstallationInProgress } from './libs/windows-installation';
import { failStart } from './start-failure';

async function start(): Promise<void> {
  if (isWindowsInstallationInProgress(process.platform, app.isPackaged, app.executablePath)) {
    process.stdout.write('Kavu setup is in progress; wait for installation to finish before opening Kavu.\n');
    app.exit(0);
  }
  try {
    // The other process opens what we were asked to open.
    if (!(await app.requestSingleInstanceLock())) app.exit(0);
  } catch (error) {
    return failStart(error);
  }
  try {
    initializeDesktopDiagnostics();
  } catch (error) {
    reportHandled(error, 'desktop/src/main/bootstrap:1');
  }
  try {
    const { startMain } = await import('./main');
    startMain();
  } catch (error) {
    reportHandled(error, 'desktop/src/main/bootstrap:2');
    const details = safeErrorDetails(error);
    reportDiagnostic('main_process_error', details);
    process.stderr.write(`Kavu startup failed ${JSON.stringify(details)}\n${errorText(error, '')}\n`);
    app.exit(1);
  }
}

await start();
