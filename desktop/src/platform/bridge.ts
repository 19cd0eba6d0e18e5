/** The back end's end of the bridge: who handles which channel, and the pages that listen. */
import { type Base64, fromWire, type ToBackEnd, type ToPage, toWire } from '../shared/bridge-wire';
import { reportHandled } from '../shared/report-handled';
import type { BridgeTransport, Sender } from './types';

type Handler = Parameters<BridgeTransport['handle']>[1];
type Listener = Parameters<BridgeTransport['on']>[1];

const handlers = new Map<string, Handler>();
const oneWay = new Map<string, Listener>();
const windows = new Set<{ push: (channel: string, payload?: unknown) => void }>();
const frames = new Map<string, { html: string; headers: Record<string, string> }>();
/**
 * Until a decider is set, no address gets headers of its own.
 */
let headersFor: (url: string) => Record<string, string> | null = () => null;

export const bridge: BridgeTransport = {
  handle(channel, handler) {
    // A request has exactly one answer, so a second handler is refused. With `on` the later
    // listener silently replaces the earlier one.
    if (handlers.has(channel)) throw new Error(`"${channel}" already has its handler`);
    handlers.set(channel, handler);
  },
  on(channel, listener) {
    oneWay.set(channel, listener);
  },
  handledChannels: () => [...handlers.keys()],
  broadcast(channel, payload) {
    for (const window of windows) window.push(channel, payload);
  },
  setResponseHeaders(decide) {
    headersFor = decide;
  },
  serveFrame(url, html, headers) {
    frames.set(url, { html, headers });
  },
};

export const servedFrame = (url: string) => frames.get(url);

export const responseHeaders = (url: string): Record<string, string> => headersFor(url) ?? {};

/** Takes part in broadcasts until the undo is called. */
export function joinBroadcasts(window: { push: (channel: string, payload?: unknown) => void }): () => void {
  windows.add(window);
  return () => {
    windows.delete(window);
  };
}

const base64: Base64 = {
  // Passes on the view's own offset and length, since it may cover just part of a larger buffer
  // whose other bytes must not be sent.
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  // Small Node buffers can share a pool; the copy gives the bytes an array of their own.
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
};

export const encodeForPage = (message: ToPage): string => toWire(message, base64);

type Answer = (text: string, isPicture?: boolean) => void;

/**
 * Successful answers on these channels are marked as pictures for `answer`; failures are not.
 */
const PICTURES = ['attachment:getPreview', 'picture:fetchPublic'];

/** What has come so far of the files that a page sends; it goes with the page. */
const begun = new WeakMap<Answer, Map<number, string>>();

/** Handles one message of a page; `answer` sends to that very page and drops what comes after it has gone. */
export async function receiveFromPage(text: string, sender: Sender, answer: Answer): Promise<void> {
  const message = fromWire(text, base64) as ToBackEnd;
  if (message.kind === 'piece') {
    // Keyed by page and then by message id, so pieces of different messages may arrive mixed. The
    // caller must pass the same `answer` function for all messages of a page, or the pieces are
    // not found again.
    const requests = begun.get(answer) ?? new Map<number, string>();
    // Pieces are joined as they arrive, so those of one message must come in order.
    const received = (requests.get(message.id) ?? '') + message.text;
    begun.set(answer, requests.set(message.id, received));
    if (!message.isLast) return;
    requests.delete(message.id);
    // The joined text is a complete message in itself and takes the same way as one sent whole.
    return receiveFromPage(received, sender, answer);
  }
  if (message.kind === 'event') {
    // An event without a listener is dropped, and the page is told nothing.
    oneWay.get(message.channel)?.(sender, message.payload as never);
    return;
  }
  const { id, channel, args } = message;
  try {
    const handler = handlers.get(channel);
    // Thrown inside the `try`, so the page receives a failure and does not wait for an answer that
    // never comes.
    if (!handler) throw new Error(`No handler is registered for "${channel}"`);
    const value = await handler(sender, ...(args as never[]));
    // Encoding happens inside the `try` as well: a value that cannot be encoded also reaches the
    // page as a failure.
    answer(encodeForPage({ kind: 'answer', id, value }), PICTURES.includes(channel));
  } catch (error) {
    reportHandled(error);
    answer(encodeForPage({ kind: 'failure', id, message: error instanceof Error ? error.message : String(error) }));
  }
}
