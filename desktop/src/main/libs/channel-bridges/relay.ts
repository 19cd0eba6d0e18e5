/** Brings a message that has come to an account on this computer to the service, with its file. */
import { createReadStream } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { asPlainObject, type Fields, isText } from '../../../shared/values';
import { authorize, backendCall, type HeaderRecord, mayPassLater, RequestFailedError } from '../backend-client';
import { readAtMost } from '../bounded-read';
import { sendForm } from '../uploads';

const MEDIA_MS = 60_000;
/** As much as may go with a prompt. */
const MEDIA_BYTES = 50 * 1024 * 1024;

/**
 * For so long after its arrival a message is sent again that the service doesn't take; later ones wait behind it. While there is
 * no connection at all none of them would get any further, so they all wait for that, and have their time from then on.
 */
const KEPT_MS = 3 * 60_000;
const KEPT_OFFLINE_MS = 24 * 60 * 60_000;
const PAUSES_MS = [500, 1000, 2000, 5000, 10_000];

export interface InboundMessage {
  media: MessageMedia | null;
  /** What the service is told; `media` are the fields that the file has there. */
  body: (media: Fields) => Fields;
}

export interface MessageMedia {
  /** A file of this computer or an address. */
  source: { path: string } | { url: string };
  name: string;
  type: string;
}

export interface MessageSource {
  channel: string;
  accountId: string;
  /** On the clock of `performance.now`, which doesn't count the computer's sleep. */
  arrivedAt: number;
  /** When there was no connection last, on the same clock. All messages know of it. */
  offline: { at: number };
  /** False once the user whose account it is has gone. */
  isWanted: () => boolean;
}

/**
 * Never fails: a message that the service refuses, or that it can't be brought in time, is given up. False if it still waits,
 * because its user has gone.
 */
export async function relayInboundMessage(source: MessageSource, read: () => InboundMessage): Promise<boolean> {
  const { channel, accountId, isWanted } = source;
  const tag = `[${channel}-bridge:${accountId}]`;
  try {
    const { media, body } = read();
    let stored: Fields | null = null;
    for (let attempt = 0; isWanted(); attempt += 1) {
      let authorization: HeaderRecord | null = null;
      try {
        authorization = await authorize();
        if (media && isWanted()) stored ??= await storeMedia(source, media, authorization, tag);
        if (!isWanted()) return false;
        const path = `/api/channels/${channel}/bridge-inbound`;
        await backendCall(path, { method: 'POST', body: body(stored ?? {}), authorization });
        return true;
      } catch (error) {
        if (!isWanted()) return false;
        // Without a token nothing was sent yet: it can't be renewed now, or the user is just leaving.
        const isPassing = !authorization || mayBeSentAgain(error, body({}).id !== undefined);
        if (!isPassing || isLate(source, authorization && error)) throw error;
        reportHandled(error);
        if (attempt < PAUSES_MS.length) {
          console.warn(`${tag} Inbound relay failed, trying again: ${errorText(error)}`);
        }
        const rest = error instanceof RequestFailedError ? error.retryAfterMs : undefined;
        await pause(rest ?? PAUSES_MS[Math.min(attempt, PAUSES_MS.length - 1)], undefined, { ref: false });
      }
    }
    return false;
  } catch (error) {
    reportHandled(error);
    console.error(`${tag} Failed to relay inbound message:`, error);
    return true;
  }
}

/** Those in which no connection came about. Any other may be due to the message itself. */
const NO_CONNECTION = /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETDOWN|ENETUNREACH|EHOSTUNREACH|UND_ERR_CONNECT_TIMEOUT)$/;

/** Without an error nothing was sent. */
function isLate({ arrivedAt, offline }: MessageSource, error: unknown): boolean {
  const now = performance.now();
  const { code } = ((error as Error | null)?.cause ?? {}) as { code?: string };
  if (error && !NO_CONNECTION.test(code ?? '')) return now - Math.max(arrivedAt, offline.at) > KEPT_MS;
  offline.at = now;
  return now - arrivedAt > KEPT_OFFLINE_MS;
}

/** Where the answer was lost, the service may have the message; it knows it again by its id alone. */
function mayBeSentAgain(error: unknown, hasId: boolean): boolean {
  const isAnswered = error instanceof RequestFailedError;
  return (isAnswered && error.status === 401) || (mayPassLater(error) && (isAnswered || hasId));
}

/** Fails where the service may take the file later. A message whose file can't be had goes without it. */
async function storeMedia(
  message: MessageSource,
  { source, name, type }: MessageMedia,
  authorization: HeaderRecord,
  tag: string,
): Promise<Fields> {
  const { channel, accountId } = message;
  const signal = AbortSignal.timeout(MEDIA_MS);
  try {
    const form = new FormData();
    form.append('file', new Blob([await readMedia(source, signal)], { type }), name);
    form.append('channel', channel);
    form.append('account_id', accountId);
    const reply = asPlainObject(await sendForm('/api/channels/media/upload', form, authorization, signal));
    return {
      mediaId: reply?.media_id,
      mediaUrl: reply?.media_url,
      mediaFilename: reply?.filename,
      mediaType: isText(reply?.mime_type) && reply.mime_type ? reply.mime_type : type,
      mediaStatus: 'available',
    };
  } catch (error) {
    if (mayBeSentAgain(error, true) && !signal.aborted && !isLate(message, error)) throw error;
    reportHandled(error);
    console.error(`${tag} Media upload failed:`, error);
    return { mediaStatus: 'unavailable' };
  }
}

async function readMedia(source: MessageMedia['source'], signal: AbortSignal): Promise<Buffer<ArrayBuffer>> {
  try {
    const bytes = 'path' in source ? createReadStream(source.path) : await download(source.url, signal);
    return await readAtMost(bytes, MEDIA_BYTES, `It is larger than ${MEDIA_BYTES} bytes`);
  } catch (error) {
    // No failure of the service, whatever it looks like.
    throw new Error('The file cannot be read', { cause: error });
  }
}

/** The messaging network's own storage knows nothing of our user: no token goes there. */
async function download(url: string, signal: AbortSignal): Promise<ReadableStream<Uint8Array>> {
  if (!/^https?:/i.test(url)) throw new Error('The file has no address on the web');
  const reply = await fetch(url, { signal });
  if (!reply.ok || !reply.body) throw new Error(`Source media fetch failed: ${reply.status}`);
  return reply.body;
}
