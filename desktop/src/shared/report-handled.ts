type Hook = (error: unknown, tag: string) => void;

/**
 * Tells diagnostics of an error that is about to be handled. The tag is "desktop/src/<module path>:<number>",
 * a literal of its catch site; the number only tells the sites of one module apart. Never throws.
 */
export function reportHandled(error: unknown, tag: string): void {
  const hook = (globalThis as { __kavuReportHandledError?: Hook }).__kavuReportHandledError;
  try {
    hook?.(error, tag);
  } catch {
    // Diagnostics must never change what the caller does next.
  }
}
