/** A desktop without a window: settings in memory, and whatever goes to the page handed to the test. */
import { EventEmitter } from 'node:events';

interface Desk {
  userDataFolder: string;
  settings: Map<string, Map<string, unknown>>;
  toPage: (channel: string, payload: unknown) => void;
}

/**
 * Resetting the modules gives the application a new copy of this one, in which a plain variable
 * would be empty. The global object is shared by the copy that sets the desk and the copy that
 * reads it.
 */
const holder = globalThis as { kavuTestDesk?: Desk };

/** The desk outlives the modules of one run of the application. */
export function setDesk(desk: Desk): void {
  holder.kavuTestDesk = desk;
}

const desk = (): Desk => {
  if (!holder.kavuTestDesk) throw new Error('No desk');
  return holder.kavuTestDesk;
};

class App extends EventEmitter {
  readonly isPackaged = false;
  readonly appFolder = process.cwd();
  readonly version = '0.0.0';
  /**
   * Looked up at each access, since this object is made on import, possibly before a desk is set.
   */
  get userDataFolder() {
    return desk().userDataFolder;
  }
}

export const app = new App();
export const bridge = { broadcast: (channel: string, payload: unknown) => desk().toPage(channel, payload) };

const log = () => undefined;
export const fileLog = { info: log, warn: log, error: log };
export const dialogs = { showWarning: async () => undefined };
export const crashReporter = {};
export const system = {};
export const clipboard = {};
export const menus = {};
export const updates = {};
export const processes = { commandLineOf: () => '' };

export const secureStorage = {
  isAvailable: async () => true,
  encrypt: async (text: string) => Buffer.from(text),
  decrypt: async (bytes: Buffer) => bytes.toString(),
};

/**
 * Files opened under the same name share one map. The maps belong to the desk's settings, so
 * values last as long as the caller keeps handing in the same settings, also across a restart.
 */
export function openSettingsFile(name: string) {
  const { settings } = desk();
  const values = settings.get(name) ?? new Map<string, unknown>();
  settings.set(name, values);
  return {
    get: (key: string) => values.get(key),
    set: (key: string, value: unknown) => void values.set(key, value),
    delete: (key: string) => void values.delete(key),
    clear: () => values.clear(),
    path: name,
  };
}
