/** Long for any file that is meant to be read. */
export const SHOW_LIMIT_MS = 15_000;
export const TOO_SLOW = 'It takes too long to show. It may be damaged, or made to do so.';
