/** The frame of the main window: native where the system's own looks best, else drawn into the page. */
import type { TitleBarOverlay, WindowOptions } from '../../platform/types';

export const getWindowsTitleBarOverlay = (dark: boolean): TitleBarOverlay => ({
  height: 36,
  color: dark ? '#2A2A28' : '#F5F4F2',
  symbolColor: dark ? '#E0DFDB' : '#2E2D2B',
});

type WindowChrome = Pick<WindowOptions, 'titleBar' | 'titleBarOverlay' | 'autoHideMenuBar'>;

export function getWindowChromeOptions(platform: NodeJS.Platform, dark: boolean): WindowChrome {
  if (platform === 'win32') {
    return { titleBar: 'hidden', titleBarOverlay: getWindowsTitleBarOverlay(dark), autoHideMenuBar: true };
  }
  return { titleBar: platform === 'darwin' ? 'hiddenInset' : 'default' };
}
