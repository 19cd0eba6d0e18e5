/** The message of whatever was thrown; what has none gives the fallback. */
export const errorText = (error: unknown, fallback = String(error)): string =>
  (error instanceof Error && error.message) || fallback;
