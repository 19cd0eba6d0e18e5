/** The page's last list of agent-to-agent conversations, so that it can be shown before the service answers. */
import { reportHandled } from '../../shared/report-handled';
import type { A2AListSnapshot } from '../../shared/types';
import { openDatabase, type UserDatabase, userStore } from './user-database';

/**
 * Holds one snapshot in a single row, which each store overwrites. Reading tolerates a damaged
 * list, and writing replaces unusable values, so neither hands the page anything but an array and
 * a number.
 */
export class A2AListCacheStore {
  readonly #database: UserDatabase;

  constructor(path: string) {
    this.#database = openDatabase(path);
    // The check on id makes a second row impossible, and the upsert below relies on the same fixed
    // id.
    this.#database.exec(`
      CREATE TABLE IF NOT EXISTS a2a_list_cache (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        conversations_json TEXT NOT NULL,
        pending_count INTEGER NOT NULL DEFAULT 0,
        updated_at INTEGER NOT NULL
      )`);
  }

  /** Null when none was ever stored. */
  getSnapshot(): A2AListSnapshot | null {
    const row = this.#database
      .prepare('SELECT conversations_json AS json, pending_count AS count FROM a2a_list_cache WHERE id = 1')
      .get() as { json: string; count: number | null } | undefined;
    // A stored empty list is a snapshot too and differs from null. If the JSON is damaged, the
    // list comes back empty while the count is kept.
    return row ? { conversations: parseList(row.json), pendingCount: Number(row.count ?? 0) } : null;
  }

  setSnapshot({ conversations, pendingCount }: A2AListSnapshot): void {
    // The first call inserts row 1; later ones conflict on the id and update that row in place.
    this.#database
      .prepare(
        `INSERT INTO a2a_list_cache (id, conversations_json, pending_count, updated_at) VALUES (1, ?, ?, ?)
         ON CONFLICT(id) DO UPDATE SET conversations_json = excluded.conversations_json,
           pending_count = excluded.pending_count, updated_at = excluded.updated_at`,
      )
      .run(
        JSON.stringify(Array.isArray(conversations) ? conversations : []),
        Number.isFinite(pendingCount) ? pendingCount : 0,
        Date.now(),
      );
  }

  clear(): void {
    this.#database.prepare('DELETE FROM a2a_list_cache WHERE id = 1').run();
  }
}

/**
 * Text that does not parse, or parses to something other than an array, gives an empty list; only
 * the former is reported.
 */
function parseList(json: string): A2AListSnapshot['conversations'] {
  try {
    const list: unknown = JSON.parse(json);
    return Array.isArray(list) ? list : [];
  } catch (error) {
    reportHandled(error);
    return [];
  }
}

/** The signed-in user's cache. */
export const { open: getA2AListCacheStore } = userStore(
  'a2a-cache.db',
  (path) => new A2AListCacheStore(path),
  '[a2a-cache] Missing user_id for A2A cache store',
);
