import { reportHandled } from './report-handled';

/** The parsed `kavu://` link, or null. The scheme loses its capitals; host and path stay as written. */
export function parseKavuUrl(value: unknown): URL | null {
  if (typeof value !== 'string') return null;
  try {
    const url = new URL(value);
    return url.protocol === 'kavu:' ? url : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

/** Percent-decodes a part of a link; null when it is not validly encoded. */
export function decodeLinkPart(part: string): string | null {
  try {
    return decodeURIComponent(part);
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

/** The UUID that follows `kavu://<route>/` in a link which holds nothing else. */
export function uuidOfPlainLink(value: unknown, route: string): string | null {
  const url = parseKavuUrl(value);
  if (url?.host !== route || url.username || url.password || url.search || url.hash) return null;
  const id = url.pathname.slice(1);
  return isUuidText(id) ? id : null;
}

const isUuidText = (value: unknown): value is string =>
  typeof value === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(value);
