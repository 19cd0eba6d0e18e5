/** Pictures already fetched, as object URLs; the least recently used one goes first and is released. */
import { apiFetch, resolveBackendUrl } from '../../services/api-client';
import type { AvatarSource } from './avatar-source';

export const AVATAR_BLOB_CACHE_LIMIT = 256;
export const avatarBlobUrlCache = new Map<string, string>();
export const avatarFetchInFlight = new Map<string, Promise<string>>();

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
  const flight = fetchPicture(kind, key, displayUrl).finally(() => avatarFetchInFlight.delete(key));
  avatarFetchInFlight.set(key, flight);
  return flight;
}

async function fetchPicture(kind: AvatarSource['kind'], key: string, displayUrl: string | null): Promise<string> {
  const response = await (kind === 'protected' ? apiFetch(key.slice('protected:'.length)) : fetch(displayUrl ?? ''));
  if (!response.ok) throw new Error(`Avatar fetch failed: ${response.status}`);
  return rememberAvatarBlobUrl(key, URL.createObjectURL(await response.blob()));
}

/** The page's policy lets it read from the service alone; every other public picture is only shown. */
export async function mayFetchPicture(url: string): Promise<boolean> {
  const { origin } = new URL(url);
  return origin === window.location.origin || origin === new URL(await resolveBackendUrl()).origin;
}
