/** Reports of what went wrong in the page. They hold class names, codes and places in our own code, never a text. */
import { safeErrorDetails } from '../../shared/diagnostic-error';
import { type AnalyticsErrorKind, analyticsClient } from './analytics';
import { desktopBridge } from './desktop-bridge';

type Hooked = typeof globalThis & { __kavuReportHandledError?: (error: unknown, source: string) => void };

/** Kinds under which an error object has been reported; held weakly, so that no error is kept alive. */
const reported = new WeakMap<object, Set<string>>();

export function reportUiError(kind: AnalyticsErrorKind, error: unknown, source?: string): void {
  try {
    if (isRepeated(kind, error)) return;
    analyticsClient.trackError(kind);
    const details = safeErrorDetails(error);
    const frames = details.frames ?? safeErrorDetails(new Error()).frames;
    const status = (error as { status?: unknown } | null | undefined)?.status;
    const hasStatus = Number.isInteger(status) && (status as number) >= 100 && (status as number) <= 599;
    desktopBridge()
      ?.reportDiagnostic?.({
        event: kind,
        ...details,
        ...(frames ? { frames } : {}),
        ...(source ? { source } : {}),
        ...(hasStatus ? { status: status as number } : {}),
      })
      ?.catch(() => undefined);
  } catch {
    // A report that fails has nobody to be reported to.
  }
}

function isRepeated(kind: AnalyticsErrorKind, error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  // What was handled is often written to the console as well: one fault, one report.
  const known = kind === 'console_error' ? 'handled_error' : kind;
  const kinds = reported.get(error) ?? new Set();
  if (kinds.has(known)) return true;
  reported.set(error, kinds.add(known));
  return false;
}

/** Installed once for the page's life, before anything else of it runs. */
export function installErrorReporting(): () => void {
  const hooked = globalThis as Hooked;
  const { error: writeError, warn: writeWarning } = console;
  const removal = new AbortController();
  const { signal } = removal;

  hooked.__kavuReportHandledError = (error, source) => reportUiError('handled_error', error, source);
  console.error = (...args: unknown[]) => {
    reportUiError('console_error', args.find((arg) => arg instanceof Error) ?? new Error());
    writeError.apply(console, args);
  };
  console.warn = (...args: unknown[]) => {
    const error = args.find((arg) => arg instanceof Error);
    if (error) reportUiError('handled_error', error);
    writeWarning.apply(console, args);
  };
  window.addEventListener('error', (event) => reportUiError('unhandled_error', event.error), { signal });
  window.addEventListener('unhandledrejection', (event) => reportUiError('unhandled_rejection', event.reason), {
    signal,
  });

  return () => {
    delete hooked.__kavuReportHandledError;
    console.error = writeError;
    console.warn = writeWarning;
    removal.abort();
  };
}
