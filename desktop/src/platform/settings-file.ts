/*
 * Keeps named values in memory and mirrors them in one JSON file. The file is read once, at
 * opening; each change writes a whole new map and only then takes it over in memory, so a failed
 * write leaves the old values in force.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { reportHandled } from '../shared/report-handled';
import { userDataFolder } from './folders';
import type { SettingsFile } from './types';

/** Opens `<name>.json`. A file that cannot be read counts as empty; every change is on disk when its call returns. */
export function openSettingsFile(name: string, folder = userDataFolder()): SettingsFile {
  const path = join(folder, `${name}.json`);
  let values = read(path);

  const save = (changed: Map<string, unknown>) => {
    writeJson(path, Object.fromEntries(changed));
    values = changed;
  };
  return {
    path,
    // Copies on the way out, as `set` does on the way in, so callers cannot change a stored value
    // without saving it.
    get: <Value>(key: string) => structuredClone(values.get(key)) as Value | undefined,
    set: (key, value) => save(new Map(values).set(key, structuredClone(value))),
    delete(key) {
      const changed = new Map(values);
      if (changed.delete(key)) save(changed);
    },
    clear: () => save(new Map()),
  };
}

function read(path: string): Map<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
    // Valid JSON of another shape, such as `null` or `[1]`, counts as empty too.
    return new Map(stored && typeof stored === 'object' && !Array.isArray(stored) ? Object.entries(stored) : []);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      reportHandled(error);
    }
    return new Map();
  }
}

function writeJson(path: string, value: unknown): void {
  const temporary = `${path}.${process.pid}.tmp`;
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  try {
    writeFileSync(temporary, JSON.stringify(value, null, 2), { mode: 0o600, flush: true });
    // The rename puts the flushed file in place in one step, so a reader finds the old text or the
    // new, never half of one.
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
