/** The back end's one way to report a failure, and the failure hooks of the main window's page. */
import { readDnsProbe, readNetworkCauses } from '../../../../shared/diagnostics/network-error';
import { fileLog } from '../../platform';
import type { WindowPage } from '../../platform/types';
import { safeErrorDetails } from '../../shared/diagnostic-error';
import type { DiagnosticReporter } from '../../shared/diagnostic-reporter';

/** Nothing else of the details leaves the machine. */
const REPORTED_FIELDS = [
  'name',
  'code',
  'operation',
  'status',
  'error_code',
  'reason',
  'exit_code',
  'frames',
  'source',
  'connection_id',
  'previous_connection_id',
  'connected_ms',
  'heartbeat_age_ms',
  'outage_ms',
  'reconnect_attempts',
  'pending_requests',
  'close_code',
  'close_trigger',
  'transport_code',
];

/** The load was aborted by another navigation. */
const LOAD_ABORTED = -3;

let reporter: DiagnosticReporter['report'] | null = null;

export function setDiagnosticReporter(report: DiagnosticReporter['report']): void {
  reporter = report;
}

/** Never fails; without a reporter the report is lost. */
export function reportDiagnostic(event: string, details: object, occurredAt?: string): void {
  if (!reporter) return;
  try {
    const given = details as Record<string, unknown>;
    const reported: Record<string, unknown> = {};
    for (const field of REPORTED_FIELDS) {
      if (given[field] !== undefined) reported[field] = given[field];
    }
    if (given.network_causes) reported.network_causes = readNetworkCauses(given.network_causes);
    if (given.dns_probe) reported.dns_probe = readDnsProbe(given.dns_probe);
    reporter(event, reported, undefined, occurredAt);
  } catch {
    // The caller has a failure of its own to handle.
  }
}

export function installWindowDiagnostics(page: WindowPage): void {
  page.onFailure((failure) => {
    if (failure.kind === 'load-failed') {
      const { errorCode, isMainFrame } = failure;
      if (!isMainFrame || errorCode === LOAD_ABORTED) return;
      fileLog.error('[window] Main page failed to load', { errorCode });
      reportDiagnostic('page_load_failed', { error_code: errorCode });
    } else if (failure.kind === 'bridge-script-failed') {
      const details = safeErrorDetails(failure.error);
      fileLog.error('[window] Bridge script failed', details);
      reportDiagnostic('preload_failed', details);
    } else {
      const { reason, exitCode } = failure;
      fileLog.error('[window] Renderer exited', { reason, exitCode });
      if (reason !== 'clean-exit') reportDiagnostic('renderer_exited', { reason, exit_code: exitCode });
    }
  });
}
