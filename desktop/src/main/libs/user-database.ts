/** SQLite files of the signed-in user, each in that user's own folder. */
import { mkdirSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import Database from 'better-sqlite3';
import { app } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import { getSafeUserId } from './auth';

export type UserDatabase = Database.Database;

/** Opens or creates a file. Rows may name a parent that is not stored yet, so foreign keys are not enforced. */
export function openDatabase(path: string): UserDatabase {
  const database = new Database(path);
  try {
    database.pragma('journal_mode = WAL');
    database.pragma('foreign_keys = OFF');
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** The service has all that these files hold, so one that is damaged is set aside for a new one. */
function openUndamaged<Store>(path: string, create: (path: string) => Store): Store {
  try {
    return create(path);
  } catch (error) {
    if (!/^SQLITE_(NOTADB|CORRUPT)/.test((error as { code?: string }).code ?? '')) throw error;
    reportHandled(error);
    console.warn(`[storage] ${basename(path)} is damaged; a new one is filled from the service`);
    for (const rest of ['-wal', '-shm']) rmSync(path + rest, { force: true });
    renameSync(path, `${path}.damaged`);
    return create(path);
  }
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
        held = { userId, store: openUndamaged(join(folder, fileName), create) };
      }
      return held.store;
    },
    current: () => held?.store ?? null,
  };
}
