/** Reads the service's event streams and keeps the standing ones open. */
import { setTimeout as pause } from 'node:timers/promises';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';

/** The streams share their wire form but differ in what they make of its loose ends. */
export interface StreamFraming {
  /** Blanks at both ends of a line do not count; otherwise only a carriage return at its end. */
  trimLines: boolean;
  /** Stands between the data lines of one event. */
  dataJoiner: string;
  /** An event needs a name, and a blank line always forgets it; otherwise the name waits for the next data. */
  needsName: boolean;
  /** Text after the last line feed is a line too. */
  readUnfinishedLine: boolean;
}

export const executionFraming: StreamFraming = {
  trimLines: true,
  dataJoiner: '\n',
  needsName: true,
  readUnfinishedLine: true,
};

export const commandFraming: StreamFraming = {
  trimLines: false,
  dataJoiner: '',
  needsName: false,
  readUnfinishedLine: false,
};

export interface EventStreamOptions extends StreamFraming {
  /** Receives every "id:" line, also that of an event which is dropped. */
  onId?: (id: string) => void;
  /**
   * Takes what goes wrong with a single event, and reading goes on. Without it bad JSON still drops only its own
   * event, while a failing `onEvent` ends the reading.
   */
  onEventFailure?: (error: unknown, data: string) => void;
  /** Asked after each chunk; true ends the reading there and closes the stream. */
  isFinished?: () => boolean;
}

/** `name` is empty where the framing allows events without one. */
export type OnStreamEvent = (name: string, data: unknown) => void | Promise<void>;

/** The parts of one line; other lines (comments, "retry:") have none. */
export function parseSSELine(line: string): { eventType?: string; data?: string; sseEventId?: string } {
  if (line.startsWith('data:')) return { data: afterColon(line, 5) };
  if (line.startsWith('event:')) {
    const eventType = line.slice(6).trim();
    return eventType ? { eventType } : {};
  }
  if (line.startsWith('id:')) return { sseEventId: afterColon(line, 3) };
  return {};
}

const afterColon = (line: string, start: number): string => line.slice(line[start] === ' ' ? start + 1 : start);

/**
 * Reads a stream to its end, one event after the other: the next one waits until `onEvent` is done.
 * Fails when the connection breaks or is aborted.
 */
export async function readEventStream(
  response: Response,
  options: EventStreamOptions,
  onEvent: OnStreamEvent,
): Promise<void> {
  if (!response.body) throw new Error('The stream has no body');
  const reader = response.body.getReader() as ReadableStreamDefaultReader<Uint8Array>;
  const decoder = new TextDecoder();
  let name = '';
  let data: string[] = [];
  let rest = '';

  const dispatch = (): void | Promise<void> => {
    const text = data.join(options.dataJoiner);
    const isEvent = options.needsName ? name !== '' && data.length > 0 : text !== '';
    if (!isEvent) {
      if (options.needsName) name = '';
      data = [];
      return;
    }
    const type = name;
    name = '';
    data = [];
    return deliver(type, text, options, onEvent);
  };

  const readLine = (raw: string): void | Promise<void> => {
    const line = options.trimLines ? raw.trim() : raw.endsWith('\r') ? raw.slice(0, -1) : raw;
    if (line === '') return dispatch();
    const parts = parseSSELine(line);
    if (parts.data !== undefined) data.push(parts.data);
    else if (parts.eventType !== undefined) name = parts.eventType;
    else if (parts.sseEventId !== undefined) options.onId?.(parts.sseEventId);
  };

  try {
    for (;;) {
      const { done, value } = await reader.read();
      const chunk = done ? decoder.decode() : decoder.decode(value, { stream: true });
      // What was left over has no line feed: only the new text needs searching.
      let start = 0;
      for (let end = chunk.indexOf('\n'); end >= 0; end = chunk.indexOf('\n', start)) {
        const line = rest + chunk.slice(start, end);
        rest = '';
        start = end + 1;
        const pending = readLine(line);
        if (pending) await pending;
      }
      rest += chunk.slice(start);
      if (done) break;
      if (options.isFinished?.()) {
        await reader.cancel();
        return;
      }
    }
    if (options.readUnfinishedLine && rest.trim()) await readLine(rest);
    await dispatch();
  } catch (error) {
    reader.cancel().catch(() => undefined);
    throw error;
  }
}

/** Reads one of the standing streams. A failure is swallowed once the stream has been given up. */
export async function readCommandStream(
  response: Response,
  signal: AbortSignal,
  missingBodyText: string,
  onEvent: OnStreamEvent,
): Promise<void> {
  if (!response.body) throw new Error(missingBodyText);
  try {
    await readEventStream(response, commandFraming, (name, data) => (data ? onEvent(name, data) : undefined));
  } catch (error) {
    reportHandled(error);
    if (!signal.aborted) throw error;
  }
}

function deliver(
  name: string,
  text: string,
  options: EventStreamOptions,
  onEvent: OnStreamEvent,
): void | Promise<void> {
  let event: unknown;
  try {
    event = JSON.parse(text);
  } catch (error) {
    reportHandled(error);
    options.onEventFailure?.(error, text);
    return;
  }
  const { onEventFailure } = options;
  if (!onEventFailure) return onEvent(name, event);
  const failed = (error: unknown): void => {
    reportHandled(error);
    onEventFailure(error, text);
  };
  try {
    return onEvent(name, event)?.catch(failed);
  } catch (error) {
    failed(error);
  }
}

const RETRY_DELAY_MS = 2000;

export interface StreamLoopOptions {
  /** Bracketed tag of its log lines, such as "[user-events]". */
  tag: string;
  open: (signal: AbortSignal) => Promise<Response>;
  /** Reads the open stream to its end. */
  read: (response: Response, signal: AbortSignal) => Promise<void>;
  onConnected?: () => void;
  /** The user has to sign in again; the loop has ended. */
  onAuthExpired: () => void;
  /** Between a failure and the next attempt. */
  retryDelayMs?: number;
}

export interface StreamLoop {
  /** Does nothing while the loop runs. */
  start: () => void;
  /** Ends the loop; a start right after it begins a new one. */
  stop: () => void;
  isRunning: () => boolean;
}

/**
 * Keeps a stream open: after an orderly end it connects again at once, after a failure when a pause is over. A stream
 * that ends as soon as it has begun is no better than a failure.
 */
export function createStreamLoop(options: StreamLoopOptions): StreamLoop {
  let running: AbortController | null = null;
  return {
    start: () => {
      if (running) return;
      const loop = new AbortController();
      running = loop;
      void keepOpen(options, loop.signal).finally(() => {
        if (running === loop) running = null;
      });
    },
    stop: () => {
      running?.abort();
      running = null;
    },
    isRunning: () => running !== null,
  };
}

async function keepOpen(options: StreamLoopOptions, signal: AbortSignal): Promise<void> {
  const { tag, retryDelayMs = RETRY_DELAY_MS } = options;
  const wait = () => pause(retryDelayMs, undefined, { signal }).catch(() => undefined);
  console.log(`${tag} stream loop started`);
  while (!signal.aborted) {
    const startedAt = Date.now();
    try {
      console.log(`${tag} connecting`);
      const response = await options.open(signal);
      console.log(`${tag} connected`);
      options.onConnected?.();
      await options.read(response, signal);
      if (!signal.aborted) console.warn(`${tag} stream ended, reconnecting`);
      if (Date.now() - startedAt < retryDelayMs) await wait();
    } catch (error) {
      reportHandled(error);
      if (signal.aborted) break;
      const message = errorText(error);
      if (message.includes('Authentication required') || message.includes('No valid auth token')) {
        console.error(`${tag} Auth expired, stopping stream. User needs to sign in.`);
        options.onAuthExpired();
        break;
      }
      console.warn(`${tag} stream error, retrying:`, message);
      await wait();
    }
  }
  console.log(`${tag} stream loop stopped`);
}
