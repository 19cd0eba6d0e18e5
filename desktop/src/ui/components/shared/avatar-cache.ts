/** Pictures already fetched, as object URLs; the least recently used one goes first and is released. */
import { apiFetch, resolveBackendUrl } from '../../services/api-client';
import { registerUserReset } from '../../store/user-reset';
import type { AvatarSource } from './avatar-source';

export const AVATAR_BLOB_CACHE_LIMIT = 256;
export const avatarBlobUrlCache = new Map<string, string>();
export const avatarFetchInFlight = new Map<string, Promise<string>>();

/** Replaced with each user: the same address may show each of them another picture. */
let owner = {};

registerUserReset(() => {
  owner = {};
  for (const url of avatarBlobUrlCache.values()) URL.revokeObjectURL(url);
  avatarBlobUrlCache.clear();
  avatarFetchInFlight.clear();
});

export function rememberAvatarBlobUrl(key: string, url: string): string {
  const cached = avatarBlobUrlCache.get(key);
  if (cached !== undefined && cached !== url) URL.revokeObjectURL(url);
  const kept = cached ?? url;
  avatarBlobUrlCache.delete(key);
  avatarBlobUrlCache.set(key, kept);
  for (const [oldest, oldestUrl] of avatarBlobUrlCache) {
    if (avatarBlobUrlCache.size <= AVATAR_BLOB_CACHE_LIMIT) break;
    avatarBlobUrlCache.delete(oldest);
    URL.revokeObjectURL(oldestUrl);
  }
  return kept;
}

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
    if (avatarFetchInFlight.get(key) === flight) avatarFetchInFlight.delete(key);
  });
  avatarFetchInFlight.set(key, flight);
  return flight;
}

async function fetchPicture(kind: AvatarSource['kind'], key: string, displayUrl: string | null): Promise<string> {
  const mine = owner;
  const response = await (kind === 'protected' ? apiFetch(key.slice('protected:'.length)) : fetch(displayUrl ?? ''));
  if (!response.ok) throw new Error(`Avatar fetch failed: ${response.status}`);
  const picture = await response.blob();
  if (mine !== owner) throw new DOMException('Another user has signed in.', 'AbortError');
  return rememberAvatarBlobUrl(key, URL.createObjectURL(picture));
}

/** The page's policy lets it read from the service alone; every other public picture is only shown. */
export async function mayFetchPicture(url: string): Promise<boolean> {
  const { origin } = new URL(url);
  return origin === window.location.origin || origin === new URL(await resolveBackendUrl()).origin;
}
