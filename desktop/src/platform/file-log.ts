import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { userDataFolder } from './folders';
import type { FileLog } from './types';

const LARGEST_FILE = 5 * 1024 * 1024;

/** One file and its predecessor in "logs", so that the log never grows without end. */
function write(level: string, message: string, details?: unknown): void {
  const text = details === undefined ? '' : ` ${inspect(details, { breakLength: Infinity, depth: 6 })}`;
  try {
    const folder = join(userDataFolder(), 'logs');
    const path = join(folder, 'main.log');
    mkdirSync(folder, { recursive: true });
    if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > LARGEST_FILE) renameSync(path, `${path}.old`);
    appendFileSync(path, `${new Date().toISOString()} [${level}] ${message}${text}\n`, { mode: 0o600 });
  } catch {
    // A full disk must not stop what is being logged, and reporting it would log again.
  }
}

export const fileLog: FileLog = {
  info: (message, details) => write('info', message, details),
  warn: (message, details) => write('warn', message, details),
  error: (message, details) => write('error', message, details),
};
