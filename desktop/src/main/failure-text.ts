/** What the user reads of a failure. The platform's own word for a request that nobody answered is none of it. */
const NO_ANSWER = 'fetch failed';
const UNREACHABLE = "We couldn't connect to Kavu. Check your connection and try again.";

/** `fallback` stands in for a failure without a text. */
export function messageOf(error: unknown, fallback = ''): string {
  const message = error instanceof Error ? error.message : String(error ?? '');
  return message === NO_ANSWER ? UNREACHABLE : message || fallback;
}

/** The same for a failure that was written down with its kind, as a failed turn's is. */
export const failureText = (text: string): string => (text.endsWith(`: ${NO_ANSWER}`) ? UNREACHABLE : text);

/** The failure as the page may show it. */
export const readableError = (error: unknown): unknown =>
  messageOf(error) === UNREACHABLE ? new Error(UNREACHABLE, { cause: error }) : error;
