import { reportHandled } from '../../../shared/report-handled';

/** What an avatar's address means: who may fetch it, and under which key the picture is kept. */
export interface AvatarSource {
  kind: 'none' | 'protected' | 'public' | 'raw';
  displayUrl: string | null;
  cacheKey: string | null;
}

const PROTECTED_PATH = /^(?:\/api\/agents\/[^/]+\/avatar|\/a2a\/@[^/]+\/[^/]+\/avatar)$/;

/** The path below the service of a picture that needs the user's authorisation, whatever host the address names. */
export function toProtectedAvatarPath(url: string): string | null {
  const text = url.trim();
  if (!text) return null;
  const [path = '', query] = text.split('?');
  if (PROTECTED_PATH.test(path)) return query ? `${path}?${query}` : path;
  if (!URL.canParse(text)) return null;
  const { pathname, search } = new URL(text);
  return PROTECTED_PATH.test(pathname) ? pathname + search : null;
}

export function isWebAvatarUrl(text: string): boolean {
  try {
    return /^https?:$/.test(new URL(text).protocol);
  } catch (error) {
    reportHandled(error);
    return false;
  }
}

export function classifyAvatarUrl(url: string): AvatarSource {
  if (!url) return { kind: 'none', displayUrl: null, cacheKey: null };
  const path = toProtectedAvatarPath(url);
  if (path) return { kind: 'protected', displayUrl: null, cacheKey: `protected:${path}` };
  if (isWebAvatarUrl(url) && !url.includes('#')) {
    return { kind: 'public', displayUrl: url, cacheKey: `public:${url}` };
  }
  return { kind: 'raw', displayUrl: url, cacheKey: null };
}

export function avatarInitials(name: string): string {
  const words = name.trim().split(/\s+/).filter(Boolean);
  return (
    words
      .slice(0, 2)
      .map((word) => [...word][0])
      .join('')
      .toUpperCase() || '?'
  );
}
