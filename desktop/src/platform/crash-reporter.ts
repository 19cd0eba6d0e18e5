import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { userDataFolder } from './folders';
import type { CrashReporter } from './types';

/** The browser writes its dumps here, compressed; it sends none. */
export const crashFolder = (): string => join(userDataFolder(), 'crashes');

export const crashReporter: CrashReporter = {
  start: () => {
    mkdirSync(crashFolder(), { recursive: true, mode: 0o700 });
  },
  get dumpFolder() {
    return crashFolder();
  },
};
