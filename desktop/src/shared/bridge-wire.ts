/**
 * How a value becomes text on its way between the page and the back end. Both are JSON; what JSON cannot
 * say (bytes, an absent value inside a list) travels as a record with the one key `$kavu`.
 */
const TAG = '$kavu';

type Tagged = { [TAG]: ['bytes', string] | ['absent'] | ['record', Record<string, unknown>] };

/** What the platform layer hands to the bridge script. */
export interface PageTransport {
  platform: string;
  send(text: string): void;
  /** Names the one receiver; messages come in the order in which they were sent. */
  receive(take: (texts: string[]) => void): void;
}

export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

/**
 * One message. Requests and their answers carry the page's own number; events and pushes want no answer. A
 * large one comes in pieces of its request's text, with other messages between them.
 */
export type ToBackEnd =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  | { kind: 'piece'; id: number; text: string; isLast: boolean }
  | { kind: 'event'; channel: string; payload: unknown };
export type ToPage =
  | { kind: 'answer'; id: number; value?: unknown }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'push'; channel: string; payload?: unknown };

export function toWire(value: unknown, base64: Base64): string {
  return JSON.stringify(pack(value, base64));
}

/** The levels that are taken apart: down to the entries of a list within what a request carries. */
const STEP_LEVELS = 4;

/** The same text little by little, for values that take long to write. */
export function* toWireInSteps(value: unknown, base64: Base64, levels = STEP_LEVELS): Generator<string> {
  const isWhole = levels === 0 || typeof value !== 'object' || value === null || asBytes(value) || 'toJSON' in value;
  if (isWhole || Object.hasOwn(value, TAG)) {
    yield toWire([value], base64).slice(1, -1);
    return;
  }
  const isList = Array.isArray(value);
  let before = isList ? '[' : '{';
  for (const [key, item] of Object.entries(value)) {
    if (item === undefined && !isList) continue;
    yield isList ? before : `${before}${JSON.stringify(key)}:`;
    yield* toWireInSteps(item, base64, levels - 1);
    before = ',';
  }
  yield (before === ',' ? '' : before) + (isList ? ']' : '}');
}

export function fromWire(text: string, base64: Base64): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes(`"${TAG}"`) ? unpack(value, base64) : value;
}

/** Gives the same object back when nothing in it needs a tag, so that plain data is not copied. */
function pack(value: unknown, base64: Base64): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const bytes = asBytes(value);
  if (bytes) return { [TAG]: ['bytes', base64.encode(bytes)] } satisfies Tagged;
  if (Array.isArray(value)) {
    let copy: unknown[] | undefined;
    for (let index = 0; index < value.length; index++) {
      const packed = value[index] === undefined ? { [TAG]: ['absent'] } : pack(value[index], base64);
      if (packed !== value[index]) {
        copy ??= value.slice();
        copy[index] = packed;
      }
    }
    return copy ?? value;
  }
  let copy: Record<string, unknown> | undefined;
  for (const [key, item] of Object.entries(value)) {
    const packed = pack(item, base64);
    if (packed !== item) {
      copy ??= { ...value };
      copy[key] = packed;
    }
  }
  const record = copy ?? value;
  return Object.hasOwn(value, TAG) ? { [TAG]: ['record', record] } : record;
}

function unpack(value: unknown, base64: Base64): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((item) => unpack(item, base64));
  if (!Object.hasOwn(value, TAG)) return unpackFields(value, base64);
  const [kind, content] = (value as Tagged)[TAG];
  if (kind === 'bytes') return base64.decode(content);
  return kind === 'absent' ? undefined : unpackFields(content, base64);
}

function unpackFields(record: object, base64: Base64): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).map(([key, item]) => [key, unpack(item, base64)]));
}

function asBytes(value: object): Uint8Array | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  return null;
}
