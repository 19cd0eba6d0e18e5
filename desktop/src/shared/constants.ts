/** Last segment of the id of a user's root workspace on a machine. */
export const USER_ROOT_WORKSPACE_SUFFIX = 'user-root';
/** Only the application itself answers here: with a frame that shows the HTML text it is sent. */
export const HTML_PREVIEW_URL = 'https://preview.kavu.invalid/';
/** The same for the page of a stranger: it loads only from where it is told to, and goes nowhere else. */
export const STRANGERS_PAGE_URL = 'https://stranger.kavu.invalid/';
/** A folder of a file tree that was loaded more recently is not loaded again. */
export const DIRECTORY_CACHE_TTL_MS = 60_000;
/** Messages in a session's first (newest) page of history. */
export const DESKTOP_INITIAL_PAGE_SIZE = 50;
/** Messages in each further (older) page. */
export const DESKTOP_HISTORY_PAGE_SIZE = 200;
