/** The door of the platform layer: all that a desktop gives, without a word of how. */
export { app } from './app';
export { updates } from './application-updates';
export { bridge } from './bridge';
export { clipboard } from './clipboard';
export { crashReporter } from './crash-reporter';
export { credentials } from './credentials';
export { dialogs } from './dialogs';
export { fileLog } from './file-log';
export { menus } from './menus';
export { printToPdf } from './print-to-pdf';
export { processes } from './processes';
export { secureStorage } from './secure-storage';
export { openSettingsFile } from './settings-file';
export { system } from './system';
export type * from './types';
export { createWindow } from './window';
