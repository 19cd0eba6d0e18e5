type Hook = (error: unknown, source: string) => void;

/**
 * Tells diagnostics of an error that is about to be handled. Never throws. Called with a name alone, as in
 * `reportHandled(error)`, it is given its place in the source by the build.
 */
export function reportHandled(error: unknown, source = 'unknown'): void {
  const hook = (globalThis as { __kavuReportHandledError?: Hook }).__kavuReportHandledError;
  try {
    hook?.(error, source);
  } catch {
    // Diagnostics must never change what the caller does next.
  }
}
