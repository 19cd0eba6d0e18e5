/** What reached the service, for tests to look at. */
import type { MiddlewareHandler } from 'hono';
import type { ReceivedRequest } from './control';
import { areaState, type Env } from './service';

const KEPT = 5000;
const SECRET_FIELDS = /password|token|secret|api_key|authorization/i;

class Received {
  requests: ReceivedRequest[] = [];
  readonly diagnostics: Record<string, unknown>[] = [];
  readonly analytics: Record<string, unknown>[] = [];
  readonly feedback: Record<string, unknown>[] = [];

  add(request: ReceivedRequest): void {
    this.requests.push(request);
    // Trimming comes in bulk: the 5001st request drops the oldest 2500 and leaves 2501, so
    // positions in the array shift at that moment.
    if (this.requests.length > KEPT) this.requests.splice(0, KEPT / 2);
  }
}

export const receivedOf = areaState(() => new Received());

export function recordRequest(received: Received): MiddlewareHandler<Env> {
  return async (c, next) => {
    const headers = c.req.header();
    // A request without a content type counts as text. Uploads are left unread here.
    const isText = !/multipart|octet-stream|image/.test(headers['content-type'] ?? '');
    const text = isText && !['GET', 'HEAD'].includes(c.req.method) ? await c.req.text() : '';
    const { search } = new URL(c.req.url);
    const { method, path } = c.req;
    const request = { method, path: path + search, headers: shown(headers), body: parsed(text), isAnswered: false };
    received.add(request);
    // The object is already in the list and is changed in place. A connection that breaks before
    // the response is finished leaves it unanswered.
    c.env.outgoing.once('finish', () => {
      request.isAnswered = true;
    });
    return next();
  };
}

function parsed(text: string): unknown {
  try {
    // Returning undefined from a reviver removes the property. Only strings go, so a field like
    // `max_tokens: 100` stays.
    return JSON.parse(text, (key, value) => (SECRET_FIELDS.test(key) && typeof value === 'string' ? undefined : value));
  } catch {
    // Empty text doesn't parse either and comes back as the empty string.
    return text && '(not JSON)';
  }
}

const shown = (headers: Record<string, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !SECRET_FIELDS.test(name)));
