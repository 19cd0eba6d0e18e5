/**
 * The programs that we started, written down in a small file. What a run that was killed left behind is found in it
 * at the next start, and told apart from other programs that have those numbers by now.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, processes } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import { asPlainObject, type Fields } from '../../shared/values';
import { writeFileAtomicallySync } from './files';

export interface ProcessRecord {
  pid: number;
  /** The script with which it was started. */
  cliPath?: string;
}

export interface ProcessFileOptions<Item extends ProcessRecord> {
  /** In the application's data folder. */
  name: string;
  /** Begins the log lines. */
  tag: string;
  /** What the process serves. There is one for each. */
  key: keyof Item & string;
  /** Tells whether an entry of the file that has a whole number as `pid` is complete; others are left out. */
  isComplete(entry: Fields): boolean;
}

export interface ProcessFile<Item extends ProcessRecord> {
  all(): Item[];
  get(key: string): Item | undefined;
  set(item: Item): void;
  delete(key: string): void;
  /** Also writes when nothing was recorded. */
  clear(): void;
}

export function openProcessFile<Item extends ProcessRecord>(options: ProcessFileOptions<Item>): ProcessFile<Item> {
  const { name, tag, key, isComplete } = options;
  const path = () => join(app.userDataFolder, name);
  let records: Map<string, Item> | null = null;

  function write(items: Item[]): void {
    try {
      writeFileAtomicallySync(path(), JSON.stringify(items, null, 2));
    } catch (error) {
      reportHandled(error);
      console.error(`${tag} Failed to write PID file:`, error);
    }
  }

  function read(): Item[] {
    try {
      const text = existsSync(path()) ? readFileSync(path(), 'utf8').trim() : '';
      if (!text) return [];
      const entries: unknown = JSON.parse(text);
      if (!Array.isArray(entries)) throw new Error('PID file content is not an array');
      return entries.filter((entry) => {
        const fields = asPlainObject(entry);
        return fields && Number.isInteger(fields.pid) && typeof fields[key] === 'string' && isComplete(fields);
      });
    } catch (error) {
      reportHandled(error);
      console.error(`${tag} Failed to read PID file:`, error);
      write([]);
      return [];
    }
  }

  const loaded = (): Map<string, Item> => {
    records ??= new Map(read().map((item) => [String(item[key]), item]));
    return records;
  };

  const change = (act: (items: Map<string, Item>) => void): void => {
    act(loaded());
    write([...loaded().values()]);
  };

  return {
    all: () => [...loaded().values()],
    get: (id) => loaded().get(id),
    set: (item) => change((items) => items.set(String(item[key]), item)),
    delete: (id) => change((items) => items.delete(id)),
    clear: () => change((items) => items.clear()),
  };
}

/** Whether the number still belongs to the program that was recorded; `program` names its folder. */
export function isRecordedProgram({ pid, cliPath }: ProcessRecord, program: string): boolean {
  const commandLine = processes.commandLineOf(pid);
  return (cliPath ? [cliPath] : ['node', program, 'cli.js']).every((part) => commandLine.includes(part));
}
