/*
 * Puts together the single object through which the rest of the program reaches the platform
 * layer. Most members lead straight to neighbouring modules. The state kept here is the instance
 * lock: it is null until the request for it succeeds, and listening for second instances depends
 * on it.
 */
import { resolve } from 'node:path';
import { appearanceChanged, isDark } from './appearance';
import {
  appFolder,
  downloadsFolder,
  isPackaged,
  packageInfo,
  resourcesFolder,
  temporaryFolder,
  userDataFolder,
} from './folders';
import { onBeforeQuit, quit, quitOnSignals, quitRequested, quitting } from './life';
import { watchNetwork } from './network';
import { watchResume } from './resume';
import { acquireInstanceLock, type InstanceLock } from './single-instance';
import type { DesktopApp } from './types';
import { registerUrlScheme } from './url-scheme';
import { prepareBrowser } from './window-browser';
import { windowFocused } from './window-focus';

const argv = process.argv.slice(1);
let lock: InstanceLock | null = null;

/**
 * Called by `whenReady` and also handed to the lock request, so it may run more than once in a
 * start.
 */
function beginWindow(): void {
  quitOnSignals();
  prepareBrowser();
}

export const app: DesktopApp = {
  isPackaged,
  version: packageInfo.version,
  executablePath: process.execPath,
  argv,
  appFolder,
  resourcesFolder,
  // A getter, so the folder is asked for at each access and not when this module loads.
  get userDataFolder() {
    return userDataFolder();
  },
  temporaryFolder,
  get downloadsFolder() {
    return downloadsFolder();
  },
  setName(name) {
    process.title = name;
  },
  whenReady: async () => beginWindow(),
  async requestSingleInstanceLock() {
    // The browser takes longest of all that a start needs, so it starts while the rest is still being read.
    lock ??= await acquireInstanceLock(userDataFolder(), argv, beginWindow);
    // A refused lock stays null, so a later request tries again; a lock once held is reused.
    if (!lock) return false;
    quitRequested.add(() => lock?.closeDoor());
    return true;
  },
  // Request the lock first: before that the listener is dropped and the undo does nothing.
  onSecondInstance: (listener) => lock?.onSecondInstance(listener) ?? (() => undefined),
  // Only an installed macOS package is handed links this way, and this layer makes none.
  onOpenUrl: () => () => undefined,
  registerUrlScheme: (scheme, environment) =>
    registerUrlScheme(scheme, { command: [process.execPath, resolve(argv[0] ?? '')], environment }),
  onBeforeQuit,
  onQuit: (listener) => quitting.add(listener),
  quit,
  exit: (code) => process.exit(code),
  onWindowFocus: (listener) => windowFocused.add(listener),
  onResume: watchResume,
  onNetworkLeft: watchNetwork,
  isDark,
  onAppearanceChange: (listener) => appearanceChanged.add(listener),
};
