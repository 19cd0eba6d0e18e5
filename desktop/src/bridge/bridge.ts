/**
 * The bridge script: runs once a page load, before the page's own scripts, and publishes `desktopBridge`.
 * The members that only forward come from the table in shared/bridge; the few that do more stand here.
 */
import {
  type BridgeRequests,
  bridgeMembers,
  CLIENT_EVENT_CHANNEL,
  type DesktopBridge,
  type PushMember,
  type RequestMember,
  type Unsubscribe,
} from '../shared/bridge';
import {
  type Base64,
  fromWire,
  type PageTransport,
  type ToBackEnd,
  type ToPage,
  toWire,
  toWireInSteps,
} from '../shared/bridge-wire';
import { reportHandled } from '../shared/report-handled';

/** Handed in by the platform layer, out of reach of the page's scripts. */
declare const kavuTransport: PageTransport;

type Listener = (...payload: unknown[]) => void;
type Waiting = { resolve: (value: unknown) => void; reject: (error: Error) => void };

const PIECE_CHARACTERS = 2 ** 18;
/** What they carry can be many megabytes. */
const IN_PIECES = ['api:uploadFile', 'a2a:setListCache'];

const base64: Base64 = {
  encode(bytes) {
    // Not every browser has it; it is many times as fast.
    if ('toBase64' in bytes) return (bytes as { toBase64: () => string }).toBase64();
    let binary = '';
    for (let start = 0; start < bytes.length; start += 0x8000) {
      binary += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
    }
    return btoa(binary);
  },
  decode: (text) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0)),
};

const transport = kavuTransport;
const waiting = new Map<number, Waiting>();
const listeners = new Map<string, Set<{ call: Listener }>>();
let lastRequest = 0;

const send = (message: ToBackEnd) => transport.send(toWire(message, base64));

/**
 * The browser takes its time with a long text, and the page would stand still meanwhile. Between two pieces it draws
 * and answers the user. Timers would wait for a second each in a hidden window.
 */
async function sendInPieces(message: ToBackEnd & { kind: 'request' }): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  const pause = () =>
    new Promise((resolve) => {
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
  let text = '';
  for (const step of toWireInSteps(message, base64)) {
    text += step;
    for (; text.length > PIECE_CHARACTERS; text = text.slice(PIECE_CHARACTERS)) {
      send({ kind: 'piece', id: message.id, text: text.slice(0, PIECE_CHARACTERS), isLast: false });
      await pause();
    }
  }
  send({ kind: 'piece', id: message.id, text, isLast: true });
  port1.close();
}

function invokeBridgeChannel(channel: string, ...args: unknown[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    lastRequest += 1;
    waiting.set(lastRequest, { resolve, reject });
    try {
      const message = { kind: 'request', id: lastRequest, channel, args } as const;
      // What comes after it may overtake it; all else keeps its order.
      if (IN_PIECES.includes(channel)) sendInPieces(message).catch(reject);
      else send(message);
    } catch (error) {
      waiting.delete(lastRequest);
      throw error;
    }
  });
}

function onBridgeChannel(channel: string, callback: Listener): Unsubscribe {
  const entry = { call: callback };
  const ofChannel = listeners.get(channel) ?? new Set();
  listeners.set(channel, ofChannel.add(entry));
  return () => {
    ofChannel.delete(entry);
  };
}

transport.receive((texts) => {
  for (const text of texts) take(fromWire(text, base64) as ToPage);
});

function take(message: ToPage): void {
  if (message.kind === 'push') {
    for (const listener of [...(listeners.get(message.channel) ?? [])]) {
      try {
        if ('payload' in message) listener.call(message.payload);
        else listener.call();
      } catch (error) {
        // As with the page's own events, one listener's failure is the page's to hear of and stops no other.
        reportError(error);
      }
    }
    return;
  }
  const request = waiting.get(message.id);
  waiting.delete(message.id);
  if (message.kind === 'answer') request?.resolve(message.value);
  else request?.reject(new Error(message.message));
}

type Entry = RequestMember | PushMember | { [name: string]: Entry };

function build(entry: Entry): unknown {
  if (entry.kind === 'request') return (...args: unknown[]) => invokeBridgeChannel(entry.channel as string, ...args);
  if (entry.kind === 'push') return (callback: Listener) => onBridgeChannel(entry.channel as string, callback);
  return Object.fromEntries(Object.entries(entry).map(([name, member]) => [name, build(member as Entry)]));
}

function onServerEvent(callback: Listener): Unsubscribe {
  return onBridgeChannel('server-event', (text) => {
    let event: unknown;
    try {
      event = JSON.parse(text as string);
    } catch (error) {
      reportHandled(error);
      console.error('Failed to parse server event:', error);
      return;
    }
    callback(event);
  });
}

const request = <Channel extends keyof BridgeRequests>(
  channel: Channel,
  ...args: Parameters<BridgeRequests[Channel]>
) => invokeBridgeChannel(channel, ...args);

const forwarded = build(bridgeMembers) as Record<string, object>;
const desktopBridge = {
  ...forwarded,
  platform: transport.platform,
  sendClientEvent: (event: unknown) => send({ kind: 'event', channel: CLIENT_EVENT_CHANNEL, payload: event }),
  onServerEvent,
  settings: {
    ...forwarded.settings,
    testConnection: (id, options) =>
      options ? request('settings:testConnectionWithOptions', id, options) : request('settings:testConnection', id),
  },
  agents: { ...forwarded.agents, listFiles: (slug, path = '.') => request('agents:listFiles', slug, path) },
  ...(transport.platform === 'darwin' && { shareReceiptPdf: (document) => request('receipt:sharePdf', document) }),
} as DesktopBridge;

for (const member of Object.values(desktopBridge)) Object.freeze(member);
Object.defineProperty(globalThis, 'desktopBridge', { value: Object.freeze(desktopBridge), enumerable: true });
