/** What the user has written in the page and neither sent nor saved, by the names that the page gives it. */
import { openDatabase, type UserDatabase, userStore } from './user-database';

class DraftStore {
  readonly #database: UserDatabase;

  constructor(path: string) {
    this.#database = openDatabase(path);
    this.#database.exec(
      'CREATE TABLE IF NOT EXISTS drafts (name TEXT PRIMARY KEY, value TEXT NOT NULL, changed_at INTEGER NOT NULL)',
    );
  }

  /** Names and values, the one that was changed last at the end. */
  all(): [string, string][] {
    const rows = this.#database.prepare('SELECT name, value FROM drafts ORDER BY changed_at, rowid').raw();
    return rows.all() as [string, string][];
  }

  keep(name: string, value: string): void {
    this.#database
      .prepare(
        `INSERT INTO drafts (name, value, changed_at) VALUES (?, ?, ?)
         ON CONFLICT(name) DO UPDATE SET value = excluded.value, changed_at = excluded.changed_at`,
      )
      .run(name, value, Date.now());
  }

  forget(name: string): void {
    this.#database.prepare('DELETE FROM drafts WHERE name = ?').run(name);
  }
}

const { open, current } = userStore(
  'drafts.db',
  (path) => new DraftStore(path),
  '[drafts] Missing user_id for the draft store',
);

export const readDrafts = async (): Promise<[string, string][]> => (await open()).all();

/**
 * Goes to the user whose drafts the page has read last, whoever is signed in by now: the last words before a sign-out
 * or an expired sign-in come when nobody is.
 */
export function keepDraft(name: string, value: string | null): void {
  const store = current();
  if (!store) throw new Error('No drafts have been read that this one could join');
  if (value === null) store.forget(name);
  else store.keep(name, value);
}
