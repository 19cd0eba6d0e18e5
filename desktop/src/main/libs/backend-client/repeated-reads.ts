/** Reads are asked for again: a lost answer, a failing service or a proxy's page is no reason to go without. */
import { setTimeout as pause } from 'node:timers/promises';
import { reportHandled } from '../../../shared/report-handled';

/** A failed answer. */
export class RequestFailedError extends Error {
  override readonly name = 'Error';

  constructor(
    message: string,
    readonly status: number,
    /** It came from the service itself, not from something on the way to it. */
    readonly isOwn: boolean,
    /** How long the service asks to be left alone. */
    readonly retryAfterMs?: number,
  ) {
    super(message);
  }
}

/** With more patience each time: on a connection that has died without a sign no answer ever comes. */
const LIMITS_MS = [5000, 10_000, 20_000];
const PAUSE_MS = 300;
/** A service that is asked too much says when to go on; whoever waits so long for it gives up. */
const LONGEST_REST_MS = 120_000;
const REST_MS = 1000;

let restsUntil = 0;

export async function repeatRead<Answer>(read: (timeoutMs: number) => Promise<Answer>): Promise<Answer> {
  const startedAt = Date.now();
  for (let attempt = 0; ; ) {
    while (restsUntil > Date.now()) await pause(restsUntil - Date.now());
    try {
      return await read(LIMITS_MS[attempt]!);
    } catch (error) {
      if (isRest(error) && Date.now() - startedAt < LONGEST_REST_MS) {
        restsUntil = Math.max(restsUntil, Date.now() + (error.retryAfterMs ?? REST_MS));
        continue;
      }
      attempt += 1;
      if (!mayPass(error) || attempt === LIMITS_MS.length) throw error;
      reportHandled(error);
      await pause(PAUSE_MS * attempt);
    }
  }
}

const isRest = (error: unknown): error is RequestFailedError =>
  error instanceof RequestFailedError &&
  (error.status === 429 || (error.status === 503 && error.retryAfterMs !== undefined));

function mayPass(error: unknown): boolean {
  if (error instanceof RequestFailedError) return error.status >= 500 || !error.isOwn;
  // No answer, one that broke off, or none that can be read.
  return error instanceof TypeError || error instanceof SyntaxError || (error as Error)?.name === 'TimeoutError';
}

/** For whoever has more time than a reader: also a service that only wants to be left alone passes. */
export const mayPassLater = (error: unknown): boolean => isRest(error) || mayPass(error);

/** In seconds, or as a date. */
export function retryAfterMs(answer: Response): number | undefined {
  const text = answer.headers.get('retry-after');
  if (!text) return undefined;
  const wait = /^\d+$/.test(text.trim()) ? Number(text) * 1000 : Date.parse(text) - Date.now();
  return Number.isFinite(wait) ? Math.min(Math.max(wait, 0), 60_000) : undefined;
}
