/*
 * Turns a raw link into a typed request target, or null when `uuidOfPlainLink` yields no id for
 * `requests`.
 */
import { uuidOfPlainLink } from './kavu-url';

export interface RequestLinkTarget {
  kind: 'request';
  requestId: string;
}

/** Reads `kavu://requests/<approval request id>`. */
export function parseRequestDeepLink(rawUrl: unknown): RequestLinkTarget | null {
  const requestId = uuidOfPlainLink(rawUrl, 'requests');
  return requestId ? { kind: 'request', requestId } : null;
}
