/** Access tokens: signed claims that the application reads and the service checks. */
import { createHmac, timingSafeEqual } from 'node:crypto';

export const ISSUER = 'kavu-local-service';

export interface AccessClaims {
  sub: string;
  iss: string;
  iat: number;
  exp: number;
  email: string;
  session_id: string;
  user_metadata: { full_name?: string; name?: string; avatar_url?: string };
  /** Generation of the session's tokens: older ones are refused. */
  generation: number;
}

const HEADER = encode({ alg: 'HS256', typ: 'JWT' });

export function signToken(claims: AccessClaims, secret: string): string {
  const content = `${HEADER}.${encode(claims)}`;
  return `${content}.${signature(content, secret)}`;
}

/** The claims of a token that this service signed, expired or not. */
export function readToken(token: string, secret: string): AccessClaims | null {
  const [header, claims, given] = token.split('.');
  if (header !== HEADER || !claims || !given) return null;
  const expected = Buffer.from(signature(`${header}.${claims}`, secret));
  const actual = Buffer.from(given);
  if (expected.length !== actual.length || !timingSafeEqual(expected, actual)) return null;
  return JSON.parse(Buffer.from(claims, 'base64url').toString('utf8'));
}

function encode(value: unknown): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}

function signature(content: string, secret: string): string {
  return createHmac('sha256', secret).update(content).digest('base64url');
}
