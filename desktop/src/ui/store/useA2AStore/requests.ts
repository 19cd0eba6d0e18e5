/** Requests about conversations, and what their answers say. */
import { getErrorMessage, isPage, NOT_THE_SERVICE } from '../../../shared/api-errors';
import type { Fields } from '../../../shared/values';
import { apiFetch, extractErrorCode } from '../../services/api-client';

/** The service takes what is sent here at once; only a long text may need its time on a slow connection. */
const SHORT_MS = 30_000;
const SHORT_LENGTH = 50_000;

export function a2aFetch(path: string, options: RequestInit = {}, actionId?: string): Promise<Response> {
  const isShort = String(options.body ?? '').length < SHORT_LENGTH;
  const headers = {
    'Content-Type': 'application/json',
    ...(options.headers as Record<string, string> | undefined),
    ...(actionId ? { 'X-Action-Id': actionId } : {}),
  };
  return apiFetch(path, { ...options, headers, ...(isShort ? { timeoutMs: SHORT_MS } : {}) });
}

export const conversationPath = (id: string, rest: string): string =>
  `/api/a2a/conversations/${encodeURIComponent(id)}/${rest}`;

/** The service has refused a request; the text is its own where it gives one. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status: number,
    readonly code: string | undefined,
  ) {
    super(message);
  }
}

/** Whether asking again would change nothing. Without an answer, or with a troubled one, nobody knows what was done. */
export const isRefused = (error: unknown): boolean => error instanceof Refusal && error.status < 500;

export async function expectSuccess(reply: Response, fallback: string): Promise<Response> {
  if (reply.ok && isPage(reply)) throw new Refusal(NOT_THE_SERVICE, 502, undefined);
  if (reply.ok) return reply;
  const body: unknown = await reply.json().catch(() => ({}));
  throw new Refusal(getErrorMessage(body, fallback), reply.status, extractErrorCode(body));
}

export const readJson = async (reply: Response, fallback: string): Promise<Fields> =>
  (await (await expectSuccess(reply, fallback)).json()) ?? {};
