/** Keeps the folder connected: opens the stream of requests, answers each, and opens it again when it ends. */
import { setTimeout as delay } from 'node:timers/promises';

export interface ServiceRequest {
  id: string;
  operation: string;
  args: unknown[];
}

interface ConnectionOptions {
  /** Address of the service, as HTTP. */
  server: string;
  /** What the service should know of the folder. */
  about: Record<string, string>;
  token: string;
  /** Asks whoever started us for a new credential; it comes through `renew`. */
  askForToken(): void;
  answer(request: ServiceRequest): Promise<unknown>;
  report(event: string, details: Record<string, unknown>): void;
}

/** Why the client cannot go on. */
export class Rejected extends Error {
  constructor(readonly reason: 'auth' | 'incompatible') {
    super(reason === 'auth' ? 'No credential opens the connection' : 'The service wants a newer client');
  }
}

const PAUSES_MS = [200, 500, 1000, 2000, 5000];
const TOKEN_WAIT_MS = 20_000;

/**
 * `run` is the one loop. `renew` and `reconnect` reach into it from outside, through `renewed` and
 * `current`.
 */
export class Connection {
  private token: string;
  private current = new AbortController();
  private renewed: (() => void) | null = null;

  constructor(private readonly options: ConnectionOptions) {
    this.token = options.token;
  }

  renew(token: string): void {
    this.token = token;
    this.renewed?.();
  }

  /** Leaves what is open, or the pause before the next try. */
  reconnect(): void {
    this.current.abort();
  }

  /** Fails with `Rejected` when trying again is of no use. */
  async run(): Promise<never> {
    let lostAt = 0;
    let attempts = 0;
    for (;;) {
      // An aborted signal stays aborted, so a new try needs a new controller. The one signal
      // covers the opening request, the stream and the pause, which is how `reconnect` leads
      // straight to the next try.
      this.current = new AbortController();
      const { signal } = this.current;
      try {
        const response = await this.open(signal);
        if (lostAt) {
          const details = { outage_ms: Date.now() - lostAt, reconnect_attempts: attempts };
          this.options.report('workspace_connection_restored', details);
        }
        lostAt = 0;
        attempts = 0;
        await this.serve(response);
      } catch (error) {
        if (error instanceof Rejected) throw error;
        // Logged where an outage begins; later failures of the same outage and an abort through
        // `reconnect` stay silent.
        if (!signal.aborted && !lostAt) console.error(`Connection lost: ${describe(error)}`);
      }
      lostAt ||= Date.now();
      // Tries that fail one after another wait 200, 500, 1000, 2000 and from then on 5000 ms. A
      // stream that opens sets this back.
      const pause = PAUSES_MS[Math.min(attempts, PAUSES_MS.length - 1)];
      attempts += 1;
      await delay(pause, undefined, { signal }).catch(() => undefined);
    }
  }

  private async open(signal: AbortSignal): Promise<Response> {
    const url = `${this.options.server}/workspace/connect?${new URLSearchParams(this.options.about)}`;
    for (let isSecondTry = false; ; isSecondTry = true) {
      const response = await fetch(url, { headers: { Authorization: `Bearer ${this.token}` }, signal });
      if (response.ok) return response;
      await response.body?.cancel();
      if (response.status === 426) throw new Rejected('incompatible');
      if (response.status !== 401) throw new Error(`The service answered ${response.status}`);
      // The first 401 leads to a wait for a new token, which the loop then sends. A second 401, or
      // 20 seconds without a token, ends `run`.
      if (isSecondTry || !(await this.waitForToken())) throw new Rejected('auth');
    }
  }

  private waitForToken(): Promise<boolean> {
    return new Promise((resolve) => {
      const finish = (hasCome: boolean) => {
        clearTimeout(timer);
        this.renewed = null;
        resolve(hasCome);
      };
      const timer = setTimeout(() => finish(false), TOKEN_WAIT_MS);
      // Set before asking, so that a quick answer finds it. Outside a wait `renew` just stores the
      // token for later requests.
      this.renewed = () => finish(true);
      this.options.askForToken();
    });
  }

  /** Until the stream ends. Requests are answered side by side. */
  private async serve(response: Response): Promise<void> {
    let rest = '';
    for await (const text of response.body!.pipeThrough(new TextDecoderStream())) {
      const events = (rest + text).split('\n\n');
      // The last piece may be half an event and waits for the next chunk: `event: req` is kept
      // until `uest` and the rest arrive. After a complete event it is empty.
      rest = events.pop() ?? '';
      for (const event of events) {
        const data = /^data: (.*)$/m.exec(event)?.[1];
        // Not awaited, so a slow request doesn't hold up the stream; `reply` therefore deals with
        // failures itself.
        if (data && /^event: request$/m.test(event)) void this.reply(JSON.parse(data) as ServiceRequest);
      }
    }
  }

  private async reply(request: ServiceRequest): Promise<void> {
    // A failed operation becomes an `error` answer, so the service hears of it. The sending below
    // takes no signal: an answer still goes out when its stream has ended, with the newest token.
    const outcome = await this.options.answer(request).then(
      (result) => ({ result }),
      (error) => ({ error: describe(error) }),
    );
    try {
      const answer = await fetch(`${this.options.server}/workspace/answer`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${this.token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ id: request.id, ...outcome }),
      });
      await answer.body?.cancel();
    } catch (error) {
      console.error(`An answer did not reach the service: ${describe(error)}`);
    }
  }
}

/**
 * An error without a message falls back to its name: `new Error('')` gives `Error`.
 */
export const describe = (error: unknown): string => (error instanceof Error && error.message) || String(error);
