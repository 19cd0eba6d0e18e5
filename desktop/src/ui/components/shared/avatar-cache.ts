/** Pictures already fetched, as object URLs, or empty texts for those that can't be shown; the least recently used one goes first and is released. */
import { reportHandled } from '../../../shared/report-handled';
import { apiFetch } from '../../services/api-client';
import { decodeBase64 } from '../../services/base64';
import { desktopBridge } from '../../services/desktop-bridge';
import { registerUserReset } from '../../store/user-reset';
import { harmlessPicture, pictureInAddress } from '../viewer/harmless-picture';
import type { AvatarSource } from './avatar-source';

export const AVATAR_BLOB_CACHE_LIMIT = 256;
/**
 * Insertion order is the order of use: whatever is used again is put in anew at the end, so the
 * first entry is the next to go.
 */
export const avatarBlobUrlCache = new Map<string, string>();
export const avatarFetchInFlight = new Map<string, Promise<string>>();

/** Replaced with each user: the same address may show each of them another picture. */
let owner = {};

// Replacing `owner` makes fetches still running reject when they finish, so none can refill the
// cache emptied here.
registerUserReset(() => {
  owner = {};
  for (const url of avatarBlobUrlCache.values()) URL.revokeObjectURL(url);
  avatarBlobUrlCache.clear();
  avatarFetchInFlight.clear();
});

/**
 * Callers must go on with the returned address, not the one they passed: if the key already has
 * one, the new one is revoked and the old one kept.
 */
export function rememberAvatarBlobUrl(key: string, url: string): string {
  const cached = avatarBlobUrlCache.get(key);
  if (cached !== undefined && cached !== url) URL.revokeObjectURL(url);
  const kept = cached ?? url;
  // A Map keeps the place of a key that is merely set again, so it is deleted first to become the
  // newest.
  avatarBlobUrlCache.delete(key);
  avatarBlobUrlCache.set(key, kept);
  for (const [oldest, oldestUrl] of avatarBlobUrlCache) {
    if (avatarBlobUrlCache.size <= AVATAR_BLOB_CACHE_LIMIT) break;
    avatarBlobUrlCache.delete(oldest);
    URL.revokeObjectURL(oldestUrl);
  }
  return kept;
}

/**
 * Nothing is awaited between the two lookups and the entry in `avatarFetchInFlight`, so calls at
 * the same time share one fetch. A failed fetch leaves no entry and the next call tries again.
 */
export async function loadAvatarObjectUrl(
  kind: AvatarSource['kind'],
  key: string,
  displayUrl: string | null,
): Promise<string> {
  const cached = avatarBlobUrlCache.get(key);
  if (cached !== undefined) return rememberAvatarBlobUrl(key, cached);
  const running = avatarFetchInFlight.get(key);
  if (running) return running;
  const flight = fetchPicture(kind, key, displayUrl).finally(() => {
    // After a user reset, a newer fetch may stand under the same key; the older one must not
    // remove it.
    if (avatarFetchInFlight.get(key) === flight) avatarFetchInFlight.delete(key);
  });
  avatarFetchInFlight.set(key, flight);
  return flight;
}

/** Twice the edge of the largest one, for fine screens. */
const LARGEST_EDGE = 128;

async function fetchPicture(kind: AvatarSource['kind'], key: string, displayUrl: string | null): Promise<string> {
  const mine = owner;
  const picture = await read(kind, key, displayUrl ?? '');
  // One that can't be drawn is not tried again.
  const shown = await harmlessPicture(picture, LARGEST_EDGE).catch(reportHandled);
  // Checked after the last await and before storing, so a picture of the former user never enters
  // the cache.
  if (mine !== owner) throw new DOMException('Another user has signed in.', 'AbortError');
  return rememberAvatarBlobUrl(key, shown ? URL.createObjectURL(shown) : '');
}

async function read(kind: AvatarSource['kind'], key: string, displayUrl: string): Promise<Blob> {
  const inAddress = pictureInAddress(displayUrl);
  if (inAddress) return inAddress;
  const fetchPublic = desktopBridge()?.fetchPublicPicture;
  if (kind !== 'protected' && fetchPublic) {
    const { dataBase64, mimeType } = await fetchPublic(displayUrl);
    return new Blob([decodeBase64(dataBase64)], { type: mimeType });
  }
  // The key of a protected picture carries its path: `protected:/api/agents/ada/avatar` is
  // requested as `/api/agents/ada/avatar`.
  const response = await (kind === 'protected' ? apiFetch(key.slice('protected:'.length)) : fetch(displayUrl));
  if (!response.ok) throw new Error(`Avatar fetch failed: ${response.status}`);
  return response.blob();
}
