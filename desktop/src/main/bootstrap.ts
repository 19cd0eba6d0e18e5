/**
 * The first code of the back end: decides whether this process may run the application at all. With that the
 * window's browser starts, which takes longest, so all else is read only now: the diagnostics first, and the main
 * module last, so that a fault in its loading, a wrong setting included, is reported like any other.
 */
import { app } from '../platform/app';
import { safeErrorDetails } from '../shared/diagnostic-error';
import { errorText } from '../shared/error-text';
import { reportHandled } from '../shared/report-handled';
import { isWindowsInstallationInProgress } from './libs/windows-installation';

async function start(): Promise<void> {
  if (isWindowsInstallationInProgress(process.platform, app.isPackaged, app.executablePath)) {
    process.stdout.write('Kavu setup is in progress; wait for installation to finish before opening Kavu.\n');
    app.exit(0);
  }
  try {
    // The other process opens what we were asked to open.
    if (!(await app.requestSingleInstanceLock())) app.exit(0);
  } catch (error) {
    const { failStart } = await import('./start-failure');
    return failStart(error);
  }
  const { initializeDesktopDiagnostics } = await import('./libs/startup-diagnostics');
  try {
    initializeDesktopDiagnostics();
  } catch (error) {
    reportHandled(error);
  }
  try {
    const { startMain } = await import('./main');
    startMain();
  } catch (error) {
    reportHandled(error);
    const { reportDiagnostic } = await import('./libs/diagnostics');
    const details = safeErrorDetails(error);
    reportDiagnostic('main_process_error', details);
    process.stderr.write(`Kavu startup failed ${JSON.stringify(details)}\n${errorText(error, '')}\n`);
    app.exit(1);
  }
}

await start();
