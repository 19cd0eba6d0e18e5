/** What the user reads of a failure. The platform's own words for a request that went wrong are none of it. */
import { NOT_THE_SERVICE } from '../shared/api-errors';
import { errorText } from '../shared/error-text';

const NO_ANSWER = ['fetch failed', 'terminated', 'The operation was aborted due to timeout'];
const UNREACHABLE = "We couldn't connect to Kavu. Check your connection and try again.";

const DISK_FULL = 'The disk is full. Make some room and try again.';

function plainWords(error: unknown): string | undefined {
  const { code } = (error ?? {}) as { code?: unknown };
  if (code === 'ENOSPC' || code === 'SQLITE_FULL') return DISK_FULL;
  if (error instanceof SyntaxError) return NOT_THE_SERVICE;
  return NO_ANSWER.includes(errorText(error)) ? UNREACHABLE : undefined;
}

/** `fallback` stands in for a failure without a text. */
export const messageOf = (error: unknown, fallback = ''): string =>
  plainWords(error) ?? ((error instanceof Error ? error.message : String(error ?? '')) || fallback);

/** The failure as the page may show it. */
export function readableError(error: unknown): unknown {
  const text = plainWords(error);
  return text ? new Error(text, { cause: error }) : error;
}
