/**
 * Keeps the service's records over a restart: one JSON line for each change, appended as it happens, so that
 * a kill loses at most the line being written. At the start the file is read and written afresh without what
 * has been overtaken. Without a path nothing touches the disk.
 */
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeSync } from 'node:fs';
import { dirname } from 'node:path';

type Line = [table: string, key: string, row?: unknown, appended?: 1];

export class Table<Row> {
  constructor(
    private readonly rows: Map<string, Row>,
    private readonly write: (key: string, row?: unknown, appended?: 1) => void,
  ) {}

  get(key: string): Row | undefined {
    return this.rows.get(key);
  }

  all(): Row[] {
    return [...this.rows.values()];
  }

  /** Also called with the row that the table holds already, to keep what was changed in it. */
  set(key: string, row: Row): Row {
    this.rows.set(key, row);
    this.write(key, row);
    return row;
  }

  delete(key: string): void {
    if (this.rows.delete(key)) this.write(key);
  }

  /** Adds to a row that is a list, at the cost of the item alone. */
  push<Item>(this: Table<Item[]>, key: string, item: Item): void {
    const list = this.rows.get(key);
    if (list) list.push(item);
    else this.rows.set(key, [item]);
    this.write(key, item, 1);
  }
}

export class DataFile {
  private readonly tables = new Map<string, Map<string, unknown>>();
  private file: number | undefined;

  constructor(path?: string) {
    if (!path) return;
    this.read(path);
    mkdirSync(dirname(path), { recursive: true });
    const fresh = `${path}.new`;
    const file = openSync(fresh, 'w', 0o600);
    for (const [table, rows] of this.tables) for (const [key, row] of rows) append(file, [table, key, row]);
    fsyncSync(file);
    renameSync(fresh, path);
    this.file = file;
  }

  table<Row>(name: string): Table<Row> {
    return new Table(this.rows(name) as Map<string, Row>, (key, row, appended) => {
      if (this.file !== undefined) append(this.file, appended ? [name, key, row, 1] : [name, key, row]);
    });
  }

  close(): void {
    if (this.file !== undefined) closeSync(this.file);
    this.file = undefined;
  }

  private rows(name: string): Map<string, unknown> {
    const rows = this.tables.get(name) ?? new Map<string, unknown>();
    this.tables.set(name, rows);
    return rows;
  }

  private read(path: string): void {
    let text: string;
    try {
      text = readFileSync(path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return;
      throw error;
    }
    const lines = text.split('\n');
    // What stands after the last line feed was cut off by a kill.
    for (const line of lines.slice(0, -1)) {
      const [table, key, row, appended] = JSON.parse(line) as Line;
      const rows = this.rows(table);
      const list = rows.get(key);
      if (row === undefined || row === null) rows.delete(key);
      else if (appended && Array.isArray(list)) list.push(row);
      else rows.set(key, appended ? [row] : row);
    }
  }
}

function append(file: number, line: Line): void {
  const bytes = Buffer.from(`${JSON.stringify(line)}\n`);
  for (let written = 0; written < bytes.length; ) written += writeSync(file, bytes, written);
}
