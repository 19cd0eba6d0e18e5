/*
 * Checks how avatar addresses are sorted, which drawings count as plain, and how the picture cache
 * shares, evicts and resets, along with initials and class merging. The cache tests run the real
 * loading code over a replaced bridge whose `fetch` answers with a fixed body. They share the
 * module's one cache, which is therefore emptied after each test, and read evictions from a spy on
 * `URL.revokeObjectURL`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { overrideBridge } from '../../services/desktop-bridge';
import { resetUserData } from '../../store/user-reset';
import { isPlainAddress } from '../viewer/harmless-picture';
import {
  AVATAR_BLOB_CACHE_LIMIT,
  avatarBlobUrlCache,
  loadAvatarObjectUrl,
  rememberAvatarBlobUrl,
} from './avatar-cache';
import { avatarInitials, classifyAvatarUrl } from './avatar-source';
import { mergeClassNames } from './mergeClassNames';

// Only `harmlessPicture` is replaced, handing the picture back unchanged; `isPlainAddress` stays
// the real one, as the drawing tests need it.
vi.mock('../viewer/harmless-picture', async (load) => ({
  ...(await load<object>()),
  harmlessPicture: async (picture: Blob) => picture,
}));
const revoked = vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => {});

// Clearing forgets the recorded calls but keeps the empty implementation.
beforeEach(() => revoked.mockClear());
afterEach(() => avatarBlobUrlCache.clear());

// A protected path counts on any host and loses that host in its key. One segment too many makes
// it raw, and so does a `#` in a web address; raw ones get no cache key.
test.each([
  ['', 'none', null, null],
  ['/api/agents/ada/avatar?v=3', 'protected', null, 'protected:/api/agents/ada/avatar?v=3'],
  ['https://elsewhere.example/a2a/@ben/main/avatar?v=3', 'protected', null, 'protected:/a2a/@ben/main/avatar?v=3'],
  ['/api/agents/ada/extra/avatar', 'raw', '/api/agents/ada/extra/avatar', null],
  ['https://p.example/a.png', 'public', 'https://p.example/a.png', 'public:https://p.example/a.png'],
  ['https://p.example/a.png#face', 'raw', 'https://p.example/a.png#face', null],
  ['data:image/png;base64,AA==', 'raw', 'data:image/png;base64,AA==', null],
])('the avatar address "%s" is %s', (url, kind, displayUrl, cacheKey) => {
  expect(classifyAvatarUrl(url)).toEqual({ kind, displayUrl, cacheKey });
});

test.each([
  ['<svg viewBox="0 0 96 96"><rect width="96" height="96" fill="hsl(9 34% 78%)"/><circle r="9"/></svg>', true],
  ['<svg><g id="a"><path d="M0 0"/></g><use href="#a"/></svg>', false],
  ['<svg><s:use xmlns:s="http://www.w3.org/2000/svg" href="#a"/></svg>', false],
  ['<svg><path filter="blur(9px)"/></svg>', false],
  ['<svg><path stroke-dasharray=".001"/></svg>', false],
  ['<!DOCTYPE svg [<!ENTITY a "aa">]><svg>&a;</svg>', false],
  [`<svg>${'<g opacity=".9">'.repeat(9)}</svg>`, false],
  [`<svg>${'<path/>'.repeat(1000)}</svg>`, false],
])('the drawing %s is shown as it is: %s', (svg, isPlain) => {
  // Each drawing is tried both as base64 and as plain text, since the verdict must not depend on
  // the encoding.
  expect(isPlainAddress(`data:image/svg+xml;base64,${btoa(svg)}`)).toBe(isPlain);
  expect(isPlainAddress(`data:image/svg+xml;utf8,${svg}`)).toBe(isPlain);
});

test('pictures are fetched once, and the least recently used one is released', async () => {
  const fetch = vi.fn(async () => ({ status: 200, statusText: '', headers: {}, body: 'x' }));
  const restore = overrideBridge({ api: { fetch } });
  const key = 'protected:/api/agents/ada/avatar';
  const [first, second] = await Promise.all([
    loadAvatarObjectUrl('protected', key, null),
    loadAvatarObjectUrl('protected', key, null),
  ]);
  expect(second).toBe(first);
  expect(fetch).toHaveBeenCalledTimes(1);
  restore();

  // The key is already cached, so the address that comes late is the one released.
  expect(rememberAvatarBlobUrl(key, 'blob:late')).toBe(first);
  expect(revoked).toHaveBeenLastCalledWith('blob:late');
  // Adds 255 entries to the one present, which just reaches the limit of 256 without evicting.
  for (let index = 1; index < AVATAR_BLOB_CACHE_LIMIT; index += 1) rememberAvatarBlobUrl(`${index}`, `blob:${index}`);
  // Using the first picture again moves it behind the others, so `1` is now the oldest and goes
  // when `new` makes 257.
  await loadAvatarObjectUrl('protected', key, null);
  rememberAvatarBlobUrl('new', 'blob:new');
  expect(revoked).toHaveBeenLastCalledWith('blob:1');
  expect(avatarBlobUrlCache.has(key)).toBe(true);
});

test('a user sees no picture that was fetched for the one before', async () => {
  const fetch = vi.fn(async () => ({ status: 200, statusText: '', headers: {}, body: 'x' }));
  const restore = overrideBridge({ api: { fetch } });
  rememberAvatarBlobUrl('protected:/api/agents/main/avatar', 'blob:early');
  // Not awaited yet: the fetch has noted its owner but can't have finished when the reset comes.
  const late = loadAvatarObjectUrl('protected', 'protected:/api/agents/ada/avatar', null);
  resetUserData();
  await expect(late).rejects.toThrow('Another user has signed in.');
  // Shows both that the reset emptied the cache and that the late picture was not stored
  // afterwards.
  expect(avatarBlobUrlCache.size).toBe(0);
  expect(revoked).toHaveBeenCalledWith('blob:early');
  restore();
});

test('initials', () => {
  expect(['  ada  lovelace king ', 'main', ' '].map(avatarInitials)).toEqual(['AL', 'M', '?']);
});

test('of two classes for one property the later one stays; a text size is no text colour', () => {
  // `rounded-full` yields to `rounded-[9px]`, while `text-reading` and `text-ink-500` set
  // different properties and both stay.
  expect(mergeClassNames('rounded-full text-reading', { 'p-2': false }, ['text-ink-500', 'rounded-[9px]'])).toBe(
    'text-reading text-ink-500 rounded-[9px]',
  );
});
