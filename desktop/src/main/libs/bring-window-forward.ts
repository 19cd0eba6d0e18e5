import { getMainWindow } from '../main-window';

/** Shows the main window above the others; nothing without one. */
export function bringWindowForward(): void {
  const window = getMainWindow();
  if (!window) return;
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}
