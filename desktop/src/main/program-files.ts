/** Where the built page, the bridge script and the window's icon lie. */
import { join } from 'node:path';
import { app } from '../platform';

export const getBridgeScriptPath = (): string => join(app.appFolder, 'dist', 'bridge', 'bridge.js');

/** Also the one file that may speak to the back end as a page. */
export const getUIPath = (): string => join(app.appFolder, 'dist', 'ui', 'index.html');

export function getIconPath(): string {
  if (!app.isPackaged) return join(app.appFolder, 'icon.png');
  return join(app.resourcesFolder, process.platform === 'darwin' ? 'icon.icns' : 'icon.png');
}
