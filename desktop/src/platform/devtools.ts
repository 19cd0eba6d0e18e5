/** The private pipe to a browser: JSON messages, each ended by a zero byte. */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import { reportHandled } from '../shared/report-handled';
import type { Undo } from './types';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Params<Method extends keyof Commands> = Commands[Method]['paramsType'];

/** Commands to and events from the browser itself, or one of its pages. */
export interface DevtoolsSession {
  /**
   * The parameters are a rest tuple, so a command that takes none can be sent with its name alone.
   */
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Params<Method>
  ): Promise<Commands[Method]['returnType']>;
  on<Name extends keyof Events>(event: Name, listener: (params: Events[Name][0]) => void): Undo;
}

export interface DevtoolsConnection extends DevtoolsSession {
  session(id: string): DevtoolsSession;
}

/**
 * Two shapes in one: with an `id` it answers a command, without one it is an event named by
 * `method`.
 */
interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  resolve: (result: never) => void;
  reject: (error: Error) => void;
}

export function connectDevtools(output: Writable, input: Readable): DevtoolsConnection {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(params: never) => void>>();
  let lastId = 0;
  let isOpen = true;

  // May run more than once, as several stream events lead here; the second time nothing is waiting
  // any more.
  function close(): void {
    isOpen = false;
    for (const { reject } of waiting.values()) reject(new Error('The browser has closed'));
    waiting.clear();
  }

  function take(message: Message): void {
    if (message.id !== undefined) {
      const call = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.error) call?.reject(new Error(message.error.message));
      else call?.resolve(message.result as never);
      return;
    }
    // Goes through a copy, so listeners may remove themselves or add others without changing this
    // round.
    for (const listener of [...(listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? [])]) {
      try {
        listener(message.params as never);
      } catch (error) {
        reportHandled(error);
        console.error('[window] A browser event could not be handled:', error);
      }
    }
  }

  // Holds the beginning of a message whose zero byte has not come yet.
  let parts: Buffer[] = [];
  input.on('data', (data: Buffer) => {
    let start = 0;
    // A chunk need not end where a message does. For `ab\0cd` the first round takes `ab` and sets
    // `start` to 3; `cd` is kept until a later chunk brings its zero byte.
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      parts.push(data.subarray(start, end));
      // Joined before decoding, since a character of several bytes may be split between two
      // chunks.
      const text = (parts.length === 1 ? parts[0]! : Buffer.concat(parts)).toString('utf8');
      parts = [];
      start = end + 1;
      take(JSON.parse(text) as Message);
    }
    if (start < data.length) parts.push(data.subarray(start));
  });
  input.on('close', close).on('error', close);
  output.on('error', close);

  const session = (sessionId?: string): DevtoolsSession => ({
    send: (method, ...[params]) =>
      new Promise((resolve, reject) => {
        if (!isOpen) return reject(new Error('The browser has closed'));
        lastId += 1;
        // Entered before the write, so the answer always finds its call.
        waiting.set(lastId, { resolve, reject });
        // Without a session `sessionId` is undefined, and JSON leaves it out: the command goes to
        // the browser itself.
        output.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      }),
    on(event, listener) {
      // Must be built just as in `take`. For the browser itself the part before the space is
      // empty.
      const key = `${sessionId ?? ''} ${event}`;
      const ofEvent = listeners.get(key) ?? new Set();
      listeners.set(key, ofEvent.add(listener));
      return () => {
        ofEvent.delete(listener);
      };
    },
  });
  return { ...session(), session };
}
