import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { Env } from './service';

/** Ends a request with an error that the application can show. */
export function refuse(status: ContentfulStatusCode, detail: string, extra: Record<string, unknown> = {}): never {
  throw new HTTPException(status, { res: Response.json({ detail, ...extra }, { status }), message: detail });
}

/** The token that came with a request; empty without one. */
export const bearerToken = (c: Context<Env>): string =>
  /^Bearer (.+)$/.exec(c.req.header('authorization') ?? '')?.[1] ?? '';

export type Body = Record<string, unknown>;

/** The JSON record of a request; an empty one when it has none. */
export async function readBody(c: Context<Env>): Promise<Body> {
  const text = await c.req.text();
  if (!text) return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    refuse(400, 'The request is not valid JSON.');
  }
  if (!value || typeof value !== 'object' || Array.isArray(value)) refuse(400, 'The request must be a JSON record.');
  return value as Body;
}

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** A text that the request must carry. */
export function required(body: Body, field: string): string {
  const value = textOf(body[field]).trim();
  // The form in which the service names a missing field.
  if (!value) throw missingField(field);
  return value;
}

function missingField(field: string): HTTPException {
  const detail = [{ loc: ['body', field], msg: 'Field required' }];
  return new HTTPException(422, { res: Response.json({ detail }, { status: 422 }), message: `${field} is missing` });
}

/** A number of the query, where there is one. */
export function wholeNumber(text: string | undefined, name: string): number | undefined {
  if (text === undefined) return undefined;
  return /^\d+$/.test(text) ? Number(text) : refuse(422, `${name} must be a whole number.`);
}
