import { listeners } from './listeners';

/** Told whenever the application's window gains the focus. */
export const windowFocused = listeners();
