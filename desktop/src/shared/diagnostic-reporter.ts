/**
 * Keeps failure reports until the service has them. Reports wait in a small queue that survives restarts,
 * go out one at a time, and carry an id by which the service knows one that it has already taken.
 */
const MAX_QUEUED = 20;
const MAX_RECENT = 20;
const REPEAT_AFTER_MS = 60_000;
const SEND_WINDOW_MS = 60_000;
const MAX_SENDS_PER_WINDOW = 10;
const SEND_TIMEOUT_MS = 5_000;
/** The first to go when the queue is full. */
const MINOR_EVENTS = ['handled_error', 'console_error', 'api_request_failed'];
/** The service has read the record and will never take it. */
const REFUSED_FOR_GOOD = [400, 413, 422];

export interface DiagnosticContext {
  client_id: string;
  app_version: string;
  platform: string;
  arch: string;
  os_version: string;
}

export type DiagnosticRecord = DiagnosticContext & {
  event_id: string;
  event: string;
  occurred_at: string;
} & Record<string, unknown>;

export interface DiagnosticReporterOptions {
  read: () => unknown;
  write: (records: DiagnosticRecord[]) => void;
  context: DiagnosticContext;
  backendUrl: string;
}

export class DiagnosticReporter {
  private pending: DiagnosticRecord[] = [];
  private sending = false;
  /** When each signature was last accepted, oldest first. */
  private readonly recent = new Map<string, number>();
  private sendWindow = 0;
  private sentInWindow = 0;

  constructor(private readonly options: DiagnosticReporterOptions) {
    try {
      const saved = options.read();
      if (Array.isArray(saved)) this.pending = saved.filter(isDiagnosticRecord).slice(-MAX_QUEUED);
    } catch {
      // The queue starts empty.
    }
  }

  /** Queues one report unless the same was queued within the last minute. Never fails. */
  readonly report = (event: string, details: object, localKey?: string, occurredAt?: string): void => {
    try {
      if (this.isRepeated(JSON.stringify({ event, details, localKey }))) return;
      this.pending.push({
        ...details,
        ...this.options.context,
        event_id: crypto.randomUUID(),
        event,
        occurred_at: occurredAt ?? new Date().toISOString(),
      });
      while (this.pending.length > MAX_QUEUED) {
        const minor = this.pending.findIndex((record) => MINOR_EVENTS.includes(record.event));
        this.pending.splice(Math.max(minor, 0), 1);
      }
      this.persist();
      void this.flush();
    } catch {
      // A report is never worth a second failure.
    }
  };

  private isRepeated(signature: string): boolean {
    const now = Date.now();
    for (const [known, acceptedAt] of this.recent) {
      if (now - acceptedAt >= REPEAT_AFTER_MS) this.recent.delete(known);
    }
    if (this.recent.has(signature)) return true;
    this.recent.set(signature, now);
    const [oldest] = this.recent.keys();
    if (this.recent.size > MAX_RECENT && oldest !== undefined) this.recent.delete(oldest);
    return false;
  }

  persist(): void {
    try {
      this.options.write(this.pending);
    } catch {
      // The queue lives on in memory.
    }
  }

  /** Sends what waits, oldest first, until the service cannot take more. Never fails. */
  async flush(): Promise<void> {
    if (this.sending) return;
    this.sending = true;
    try {
      for (let record = this.pending[0]; record && this.takeSend(); record = this.pending[0]) {
        if (!(await this.send(record))) return;
        const sent = record.event_id;
        this.pending = this.pending.filter(({ event_id }) => event_id !== sent);
        this.persist();
      }
    } catch {
      // No network: the record waits for a later flush.
    } finally {
      this.sending = false;
    }
  }

  private takeSend(): boolean {
    const now = Date.now();
    if (now - this.sendWindow >= SEND_WINDOW_MS) {
      this.sendWindow = now;
      this.sentInWindow = 0;
    }
    if (this.sentInWindow >= MAX_SENDS_PER_WINDOW) return false;
    this.sentInWindow += 1;
    return true;
  }

  /** Whether the service is done with the record. */
  private async send(record: DiagnosticRecord): Promise<boolean> {
    const reply = await fetch(`${this.options.backendUrl}/api/public/clients/diagnostics`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(record),
      credentials: 'omit',
      referrerPolicy: 'no-referrer',
      signal: AbortSignal.timeout(SEND_TIMEOUT_MS),
    });
    void reply.body?.cancel().catch(() => undefined);
    return reply.ok || REFUSED_FOR_GOOD.includes(reply.status);
  }
}

const isDiagnosticRecord = (value: unknown): value is DiagnosticRecord =>
  typeof (value as DiagnosticRecord | null)?.event_id === 'string';
