import { readFileSync } from 'node:fs';
import { app, createWindow, fileLog } from '../platform';
import type { DesktopWindow } from '../platform/types';
import { safeErrorDetails } from '../shared/diagnostic-error';
import { reportHandled } from '../shared/report-handled';
import { getWindowChromeOptions, getWindowsTitleBarOverlay } from './libs/window-chrome';
import { setMainWindow } from './main-window';
import { getBridgeScriptPath, getIconPath, getUIPath } from './program-files';
import { isQuitting } from './quit';
import { DEV_PORT, isDev } from './run-mode';

export function createMainWindow(): DesktopWindow {
  const window = createWindow({
    title: 'Kavu',
    width: 1200,
    height: 800,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: '#FAF9F6',
    bridgeScript: readFileSync(getBridgeScriptPath(), 'utf8'),
    ...(process.platform === 'darwin' ? {} : { icon: getIconPath() }),
    ...getWindowChromeOptions(process.platform, app.isDark()),
  });
  setMainWindow(window);
  if (process.platform === 'win32') {
    window.setMenuBarVisible(false);
    followAppearance(window);
  }
  return window;
}

function followAppearance(window: DesktopWindow): void {
  const stop = app.onAppearanceChange(() => {
    if (!window.isDestroyed()) window.setTitleBarOverlay(getWindowsTitleBarOverlay(app.isDark()));
  });
  window.onClosed(stop);
}

/** Never fails: the window stays, and the log tells why it is empty. */
export async function loadPage({ page }: DesktopWindow): Promise<void> {
  try {
    if (isDev) await page.loadUrl(`http://localhost:${DEV_PORT}${process.env.KAVU_DEV_INITIAL_PATH ?? ''}`);
    else await page.loadFile(getUIPath());
  } catch (error) {
    // Somebody who closes the application at once interrupts the load.
    if (isQuitting()) return;
    reportHandled(error);
    fileLog.error('[window] Page load rejected', safeErrorDetails(error));
  }
}
