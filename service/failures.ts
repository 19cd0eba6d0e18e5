/** Failures that tests switch on. */
import { setTimeout as pause } from 'node:timers/promises';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { MiddlewareHandler } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { Failure, HeldRequest } from './control';
import { areaState, type Env } from './service';

/**
 * Entries are tried in the order they were added, and the first that fits a request is the one
 * that is used up.
 */
class Failures {
  private active: { failure: Failure; left: number }[] = [];

  add(failure: Failure): () => void {
    // The entry is an object of its own, so undoing removes exactly this one even if the same
    // failure was added twice.
    const entry = { failure, left: failure.times ?? 1 };
    this.active.push(entry);
    return () => {
      this.active = this.active.filter((other) => other !== entry);
    };
  }

  /** Gives what ends the wait. */
  hold(waiting: 'until' | 'answerUntil', request: HeldRequest): () => void {
    // Replaced at once: a promise runs its executor synchronously, so `end` is the real `resolve`
    // before `hold` returns.
    let end = () => {};
    const wait = new Promise<void>((resolve) => {
      end = resolve;
    });
    // `times` in the request overrides the endless default, while the wait comes last and can't be
    // overridden.
    const undo = this.add({ times: Number.POSITIVE_INFINITY, ...request, [waiting]: wait });
    // Removing the entry first keeps new requests from meeting it; those already waiting then go
    // on.
    return () => {
      undo();
      end();
    };
  }

  clear(): void {
    this.active = [];
  }

  /** The failure that meets this request, if any; it counts as used. */
  take(method: string, path: string): Failure | undefined {
    // Without a method the request's own is the default, so any fits. `when` is called only after
    // method and path have matched.
    const entry = this.active.find(
      ({ failure: { method: wanted = method, path: place, when } }) =>
        wanted === method && pathFits(path, place) && (when?.() ?? true),
    );
    // With `times` 2 the first use leaves 1 and the second reaches 0 and removes the entry; an
    // infinite count never gets there.
    if (entry && --entry.left <= 0) this.active = this.active.filter((other) => other !== entry);
    return entry?.failure;
  }
}

export const failuresOf = areaState(() => new Failures());

export const pathFits = (path: string, wanted: string | RegExp): boolean =>
  typeof wanted === 'string' ? path.startsWith(wanted) : wanted.test(path);

export function failOnRequest(failures: Failures): MiddlewareHandler<Env> {
  return async (c, next) => {
    const failure = failures.take(c.req.method, c.req.path);
    if (!failure) return next();
    if (failure.delayMs) await pause(failure.delayMs);
    await failure.until;
    // A status answers in place of the real handler, which then never runs.
    if (failure.status) {
      const body = failure.body ?? { detail: 'The service has a problem.' };
      return typeof body === 'string'
        ? c.html(body, failure.status as ContentfulStatusCode)
        : c.json(body, failure.status as ContentfulStatusCode);
    }
    // `EventStreams.answer` reads this when it opens a stream, so it must be set before `next`.
    // Undefined limits cut nothing.
    c.set('cut', { events: failure.cutAfterEvents, bytes: failure.cutAfterBytes });
    await next();
    if (failure.answerDelayMs) await pause(failure.answerDelayMs);
    await failure.answerUntil;
    if (!failure.dropAnswer) return;
    // The handler has done its work by now; only its answer is lost.
    c.env.outgoing.destroy();
    // Hono copies headers from the present response when `res` is replaced, so it is emptied
    // first.
    c.res = undefined;
    c.res = RESPONSE_ALREADY_SENT;
  };
}
