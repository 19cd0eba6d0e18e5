/** SQLite files of the signed-in user, each in that user's own folder. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { app } from '../../platform';
import { getSafeUserId } from './auth';

export type UserDatabase = Database.Database;

/** Opens or creates a file. Rows may name a parent that is not stored yet, so foreign keys are not enforced. */
export function openDatabase(path: string): UserDatabase {
  const database = new Database(path);
  database.pragma('journal_mode = WAL');
  database.pragma('foreign_keys = OFF');
  return database;
}

export interface UserStoreHandle<Store> {
  /** The store of the signed-in user; opened when it is another one's than before. */
  open: () => Promise<Store>;
  /** The store that is open now, without asking who is signed in. */
  current: () => Store | null;
}

/**
 * Holds the store of one user at a time. The store before it is not closed: work of its user that is still
 * winding down may hold it; the file is released with the last of them.
 */
export function userStore<Store>(
  fileName: string,
  create: (path: string) => Store,
  missingUserText: string,
): UserStoreHandle<Store> {
  let held: { userId: string; store: Store } | null = null;
  return {
    open: async () => {
      const userId = await getSafeUserId();
      if (!userId) throw new Error(missingUserText);
      if (held?.userId !== userId) {
        const folder = join(app.userDataFolder, userId);
        mkdirSync(folder, { recursive: true });
        held = { userId, store: create(join(folder, fileName)) };
      }
      return held.store;
    },
    current: () => held?.store ?? null,
  };
}
