import { app, dialogs, fileLog } from '../platform';
import { safeErrorDetails } from '../shared/diagnostic-error';
import { reportHandled } from '../shared/report-handled';
import { messageOf } from './failure-text';
import { reportDiagnostic } from './libs/diagnostics';

/**
 * Ends a start that has failed before there was a window, once the user has read why: without a window nobody could
 * end this process, and it would keep the next start from opening one.
 */
export async function failStart(error: unknown): Promise<void> {
  reportHandled(error);
  const details = safeErrorDetails(error);
  reportDiagnostic('main_process_error', details);
  fileLog.error('[startup] Kavu could not start', details);
  await dialogs
    .showError({
      title: 'Kavu could not start',
      message: 'Something went wrong while Kavu was starting.',
      detail: messageOf(error),
      button: 'Quit Kavu',
    })
    .catch(() => undefined);
  app.exit(1);
}
