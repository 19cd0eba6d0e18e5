import { createHash } from 'node:crypto';
import { reportHandled } from '../../../shared/report-handled';
import { serviceNow } from '../service-clock';

export interface TokenPayload {
  [claim: string]: unknown;
  sub?: string;
  user_id?: string;
  /** Names the user's local folders and databases. */
  safe_user_id?: string;
  client_id?: string;
  session_id?: string;
  email?: string;
  /** Seconds since 1970. */
  exp?: number;
  iss?: string;
}

/** A token this close to its end counts as expired, so that a request never leaves with one that dies on the way. */
export const REFRESH_LEAD_MS = 300_000;
export const MIN_REFRESH_DELAY_MS = 30_000;

const TEXT_CLAIMS = ['sub', 'user_id', 'safe_user_id', 'client_id', 'session_id', 'email', 'iss'] as const;

/**
 * Decodes the claims of an access token; the service alone judges its signature. `safe_user_id` becomes part of
 * paths, so a token's own value counts only when it cannot be anything but a plain name.
 */
export function parseTokenPayload(token: string): TokenPayload | null {
  const claims = decodeClaims(token);
  if (!claims) return null;
  const payload: TokenPayload = { ...claims };
  for (const claim of TEXT_CLAIMS) if (typeof payload[claim] !== 'string' || !payload[claim]) delete payload[claim];
  if (typeof payload.exp !== 'number' || !Number.isFinite(payload.exp)) delete payload.exp;

  payload.user_id ??= payload.sub;
  payload.client_id ??= payload.session_id ?? payload.sub;
  if (!/^[\w-]+$/.test(payload.safe_user_id ?? '')) payload.safe_user_id = safeUserId(payload.user_id);
  return payload;
}

function safeUserId(userId: string | undefined): string | undefined {
  return userId && createHash('sha256').update(userId).digest('hex').slice(0, 24);
}

function decodeClaims(token: string): Record<string, unknown> | null {
  const segment = typeof token === 'string' ? token.split('.')[1] : undefined;
  if (!segment) return null;
  try {
    const claims: unknown = JSON.parse(Buffer.from(segment, 'base64url').toString('utf8'));
    return claims && typeof claims === 'object' && !Array.isArray(claims) ? (claims as Record<string, unknown>) : null;
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

/**
 * When the token needs a refresh, on the service's clock; null without an end. `receivedAt` is when the service has
 * given it out, where that is known. This computer's clock may be hours off, so the token's length of life counts
 * then; and no token is exchanged for the next one as soon as it has come.
 */
export function refreshDueAt(token: string, receivedAt = Number.NEGATIVE_INFINITY): number | null {
  const { exp, iat } = parseTokenPayload(token) ?? {};
  if (exp === undefined) return null;
  const life = typeof iat === 'number' ? (exp - iat) * 1000 - REFRESH_LEAD_MS : 0;
  return Math.max(exp * 1000 - REFRESH_LEAD_MS, receivedAt + Math.max(life, MIN_REFRESH_DELAY_MS));
}

/** A token that cannot be decoded or names no end counts as expired, unless it has only just come. */
export function isTokenValid(token: string, receivedAt = Number.NEGATIVE_INFINITY): boolean {
  return serviceNow() <= (refreshDueAt(token, receivedAt) ?? receivedAt + MIN_REFRESH_DELAY_MS);
}
