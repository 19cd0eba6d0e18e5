/**
 * Diagnostics from the first moment of the process to its end. They start before the configuration is read,
 * so that a fault in it is reported too; nothing imported here may load it.
 */
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { release } from 'node:os';
import { join } from 'node:path';
import { setServiceHost } from '../../../../shared/diagnostics/network-error';
import { app, crashReporter, fileLog, openSettingsFile } from '../../platform';
import type { SettingsFile } from '../../platform/types';
import { safeErrorDetails } from '../../shared/diagnostic-error';
import { DiagnosticReporter } from '../../shared/diagnostic-reporter';
import { resolveBackendUrl } from '../backend-url';
import { getClientId } from './client-identity';
import { reportDiagnostic, setDiagnosticReporter } from './diagnostics';
import { writeFileAtomicallySync } from './files';
import { createDnsDiagnosticProbe } from './network-diagnostics';

const SCAN_INTERVAL_MS = 60_000;

let initialized = false;

export function initializeDesktopDiagnostics(): void {
  if (initialized) return;
  initialized = true;
  const store = openStore();
  const reporter = createReporter(store);
  setDiagnosticReporter(reporter.report);
  watchEscapingErrors();
  installHandledErrorHook();
  wrapErrorLog();
  try {
    crashReporter.start();
  } catch {
    // Without it only our own reports remain.
  }
  checkPreviousSession();

  const scanAndSend = () => {
    reportNewCrashDumps(store);
    void reporter.flush();
  };
  scanAndSend();
  const timer = setInterval(scanAndSend, SCAN_INTERVAL_MS).unref();
  app.onQuit(() => clearInterval(timer));
}

function openStore(): SettingsFile | null {
  try {
    return openSettingsFile('desktop-diagnostics');
  } catch {
    return null;
  }
}

function createReporter(store: SettingsFile | null): DiagnosticReporter {
  const backendUrl = resolveBackendUrl();
  if (URL.canParse(backendUrl)) setServiceHost(new URL(backendUrl).hostname);
  return new DiagnosticReporter({
    backendUrl,
    read: () => store?.get('reports') ?? [],
    write: (records) => store?.set('reports', records),
    context: {
      client_id: getClientId(),
      app_version: app.version,
      platform: process.platform,
      arch: process.arch,
      os_version: release(),
    },
  });
}

/** One broken background task must not close the window that somebody works in. */
function watchEscapingErrors(): void {
  const reportAndGoOn = (error: unknown) => {
    const details = safeErrorDetails(error);
    reportDiagnostic('main_process_error', details);
    fileLog.error('[main] Uncaught error', details);
    console.warn('[main] Uncaught error:', error);
  };
  process.on('uncaughtException', reportAndGoOn);
  process.on('unhandledRejection', reportAndGoOn);
}

function installHandledErrorHook(): void {
  const probeDns = createDnsDiagnosticProbe((result) =>
    reportDiagnostic('handled_error', { code: 'DNS_PROBE', dns_probe: result }),
  );
  const hook = (error: unknown, source: string) => {
    const details = safeErrorDetails(error);
    reportDiagnostic('handled_error', { ...details, source });
    probeDns(details.network_causes ?? []);
  };
  Object.assign(globalThis, { __kavuReportHandledError: hook });
}

function wrapErrorLog(): void {
  const logError = console.error.bind(console);
  console.error = (...values: unknown[]) => {
    const error = values.find((value) => value instanceof Error) ?? new Error('logged');
    reportDiagnostic('console_error', safeErrorDetails(error));
    logError(...values);
  };
}

/** The marker lies there while the application runs: finding one tells of an end without a quit. */
function checkPreviousSession(): void {
  const marker = join(app.userDataFolder, 'diagnostic-session.json');
  try {
    if (existsSync(marker) && readStartTime(marker)) {
      reportDiagnostic('previous_session_unclosed', { code: 'UNCLEAN_SHUTDOWN' });
    }
    writeFileAtomicallySync(marker, JSON.stringify({ started: new Date().toISOString() }), 0o600);
    app.onQuit(() => {
      try {
        rmSync(marker, { force: true });
      } catch {
        // The next start reports an unclean end too many.
      }
    });
  } catch {
    // No check in this run.
  }
}

/** A marker that was cut short while it was written counts as none. */
function readStartTime(marker: string): unknown {
  try {
    return JSON.parse(readFileSync(marker, 'utf8'))?.started;
  } catch {
    return undefined;
  }
}

/**
 * Dumps move between these folders, so only their names count. A name is kept as long as its file: forgotten earlier,
 * the dump would be new again with every scan.
 */
function reportNewCrashDumps(store: SettingsFile | null): void {
  try {
    const stored = store?.get('dumps');
    const seen = new Set<string>(Array.isArray(stored) ? stored : []);
    const present = new Set<string>();
    for (const folder of ['', 'pending', 'completed', 'reports']) {
      const path = join(crashReporter.dumpFolder, folder);
      if (!existsSync(path)) continue;
      for (const entry of readdirSync(path, { withFileTypes: true })) {
        if (!entry.isFile() || !entry.name.endsWith('.dmp')) continue;
        present.add(entry.name);
        if (!seen.has(entry.name)) reportDiagnostic('native_crash', { code: 'CRASHPAD_DUMP', reason: 'crashed' });
      }
    }
    const isChanged = present.size !== seen.size || [...present].some((name) => !seen.has(name));
    if (isChanged) store?.set('dumps', [...present]);
  } catch {
    // The next scan tries again.
  }
}
