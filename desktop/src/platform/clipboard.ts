/*
 * Puts text on the clipboard through the open window's page.
 */
import type { Clipboard } from './types';
import { openWindow } from './window';

export const clipboard: Clipboard = {
  writeText: (text) => openWindow().page.writeClipboard(text),
};
