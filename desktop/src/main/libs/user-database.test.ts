/*
 * Runs the A2A list cache against real SQLite files in a temporary folder, with the platform and
 * the sign-in replaced by one shared record. Setting world.user changes who is signed in, and the
 * next getA2AListCacheStore() answers for that user. The modules are loaded once for all tests, so
 * each test works with user names of its own.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';

/**
 * Calls of vi.mock are moved to the top of the file, so the record their factories use has to be
 * hoisted with them.
 */
const world = vi.hoisted(() => ({ user: null as string | null, folder: '' }));
vi.mock('../../platform', () => ({
  app: {
    // A getter, because the folder is set only after the mock is declared; a plain property could
    // keep the empty start value.
    get userDataFolder() {
      return world.folder;
    },
  },
}));
vi.mock('./auth', () => ({ getSafeUserId: async () => world.user }));
world.folder = mkdtempSync(join(tmpdir(), 'kavu-users-'));
afterAll(() => rmSync(world.folder, { recursive: true }));
const { getA2AListCacheStore } = await import('./a2a-cache-store');
const { openDatabase } = await import('./user-database');

test('each user finds their own list again, and nobody one without signing in', async () => {
  await expect(getA2AListCacheStore()).rejects.toThrow('[a2a-cache] Missing user_id for A2A cache store');
  world.user = 'ada';
  // Both calls begin before ada has a store, and must still end up with the same one.
  const [store, same] = await Promise.all([getA2AListCacheStore(), getA2AListCacheStore()]);
  expect(same).toBe(store);
  expect(store.getSnapshot()).toBeNull();
  store.setSnapshot({ conversations: [{ id: 1 }], pendingCount: 2 });
  // Replaces the first snapshot as a whole. The count that is not a number is read back as 0
  // further down.
  store.setSnapshot({ conversations: [{ id: 3 }], pendingCount: Number.NaN });

  world.user = 'bob';
  const bobs = await getA2AListCacheStore();
  expect(bobs.getSnapshot()).toBeNull();
  bobs.setSnapshot({ conversations: 'none' as never, pendingCount: 1 });
  expect(bobs.getSnapshot()).toEqual({ conversations: [], pendingCount: 1 });
  bobs.clear();
  expect(bobs.getSnapshot()).toBeNull();

  world.user = 'ada';
  expect((await getA2AListCacheStore()).getSnapshot()).toEqual({ conversations: [{ id: 3 }], pendingCount: 0 });
  expect(existsSync(join(world.folder, 'bob', 'a2a-cache.db'))).toBe(true);
});

test('a damaged list reads as empty and keeps its count', async () => {
  world.user = 'eve';
  const store = await getA2AListCacheStore();
  store.setSnapshot({ conversations: [], pendingCount: 4 });
  const file = openDatabase(join(world.folder, 'eve', 'a2a-cache.db'));
  // A lone bracket is unfinished JSON. It is written through a second connection while the store
  // stays open, so the store has to cope with it on its next read.
  file.exec(`UPDATE a2a_list_cache SET conversations_json = '['`);
  file.close();
  expect(store.getSnapshot()).toEqual({ conversations: [], pendingCount: 4 });
});

test('a damaged file is set aside for a new one', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const path = join(world.folder, 'dan', 'a2a-cache.db');
  mkdirSync(dirname(path));
  // Nine thousand bytes of value 7 lack the header of a SQLite file, so it is refused as not being
  // a database.
  writeFileSync(path, Buffer.alloc(9000, 7));
  world.user = 'dan';
  const store = await getA2AListCacheStore();
  store.setSnapshot({ conversations: [], pendingCount: 3 });
  expect(store.getSnapshot()?.pendingCount).toBe(3);
  expect(existsSync(`${path}.damaged`)).toBe(true);
});
