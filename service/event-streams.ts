/** The open event streams: of a thread, of a user, of a machine. */
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context } from 'hono';
import type { Env } from './service';

export interface StreamAddress {
  kind: 'thread' | 'user' | 'machine' | 'workspace';
  id: string;
  userId: string;
  /** Stays open over the executions of a thread. */
  persistent?: boolean;
}

export const eventFrame = (type: string, data: unknown, id?: string): string =>
  `event: ${type}\n${id === undefined ? '' : `id: ${id}\n`}data: ${JSON.stringify(data)}\n\n`;

export class EventStream {
  private events = 0;
  private bytes = 0;
  private over = false;

  constructor(
    readonly address: StreamAddress,
    private readonly response: Env['Bindings']['outgoing'],
    private readonly limit: { events?: number; bytes?: number } | undefined,
  ) {}

  send(frame: string): void {
    if (this.over) return;
    const room = (this.limit?.bytes ?? Number.POSITIVE_INFINITY) - this.bytes;
    const bytes = Buffer.byteLength(frame);
    if (bytes > room) {
      this.response.write(Buffer.from(frame).subarray(0, room));
      this.cut();
      return;
    }
    this.response.write(frame);
    this.bytes += bytes;
    this.events++;
    if (this.events >= (this.limit?.events ?? Number.POSITIVE_INFINITY)) this.cut();
  }

  end(): void {
    if (this.over) return;
    this.over = true;
    this.response.end();
  }

  /** The reader is gone; nothing more can be written. */
  closed(): void {
    this.over = true;
  }

  /** Breaks the connection in the middle, after what was written has left. */
  cut(): void {
    if (this.over) return;
    this.over = true;
    this.response.write('', () => this.response.destroy());
  }
}

export class EventStreams {
  private readonly open = new Set<EventStream>();
  private readonly waiting = new Set<() => void>();

  /** Answers a request with an event stream. `begin` writes what the stream starts with. */
  answer(
    c: Context<Env>,
    address: StreamAddress,
    begin?: (stream: EventStream) => void,
    onClose?: () => void,
  ): Response {
    const response = c.env.outgoing;
    const stream = new EventStream(address, response, c.get('cut'));
    response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store' });
    response.flushHeaders();
    this.open.add(stream);
    response.on('close', () => {
      stream.closed();
      this.open.delete(stream);
      onClose?.();
    });
    begin?.(stream);
    for (const check of this.waiting) check();
    return RESPONSE_ALREADY_SENT;
  }

  to(kind: StreamAddress['kind'], id: string): EventStream[] {
    return [...this.open].filter(({ address }) => address.kind === kind && address.id === id);
  }

  send(kind: StreamAddress['kind'], id: string, type: string, data: unknown): void {
    const streams = this.to(kind, id);
    if (!streams.length) return;
    const frame = eventFrame(type, data);
    for (const stream of streams) stream.send(frame);
  }

  /** Streams of any kind for an id; all of them without one. */
  withId(id?: string): EventStream[] {
    return [...this.open].filter(({ address }) => id === undefined || address.id === id);
  }

  opened(id: string): Promise<void> {
    if (this.withId(id).length) return Promise.resolve();
    return new Promise((resolve) => {
      const check = () => {
        if (!this.withId(id).length) return;
        this.waiting.delete(check);
        resolve();
      };
      this.waiting.add(check);
    });
  }
}
