/** What the user reads of a failure: its own message where it carries one. */
export const errorText = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback;
