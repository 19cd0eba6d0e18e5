/** The door of the platform layer: all that a desktop gives, without a word of how. */
import type {
  BridgeTransport,
  Clipboard,
  CrashReporter,
  DesktopApp,
  DesktopWindow,
  Dialogs,
  Menus,
  PrintToPdf,
  SystemOpener,
  UpdateService,
  WindowOptions,
} from './types';

export { credentials } from './credentials';
export { fileLog } from './file-log';
export { secureStorage } from './secure-storage';
export { openSettingsFile } from './settings-file';
export type * from './types';

const pending = <Type extends object>(name: string): Type =>
  new Proxy({} as Type, {
    get: (_, member) => {
      throw new Error(`${name}.${String(member)} is being written`);
    },
  });

export const app = pending<DesktopApp>('app');
export const bridge = pending<BridgeTransport>('bridge');
export const dialogs = pending<Dialogs>('dialogs');
export const menus = pending<Menus>('menus');
export const clipboard = pending<Clipboard>('clipboard');
export const system = pending<SystemOpener>('system');
export const updates = pending<UpdateService>('updates');
export const crashReporter = pending<CrashReporter>('crashReporter');
export const createWindow = (_options: WindowOptions): DesktopWindow => pending<DesktopWindow>('window');
export const printToPdf: PrintToPdf = async () => pending<Buffer>('pdf');
