/** Brings a message that has come to an account on this computer to the service, with its file. */
import { readFile } from 'node:fs/promises';
import { reportHandled } from '../../../shared/report-handled';
import { asPlainObject, type Fields, isText } from '../../../shared/values';
import { authorize, backendCall, type HeaderRecord } from '../backend-client';
import { sendForm } from '../uploads';

const MEDIA_MS = 60_000;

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
  /** False once the user whose account it is has gone. */
  isWanted: () => boolean;
}

/** Never fails: a message that could not be brought over is not sent again. */
export async function relayInboundMessage(source: MessageSource, read: () => InboundMessage): Promise<void> {
  const { channel, accountId, isWanted } = source;
  const tag = `[${channel}-bridge:${accountId}]`;
  try {
    const { media, body } = read();
    const authorization = await authorize();
    if (!isWanted()) return;
    const stored = media && (await storeMedia(source, media, authorization, tag));
    if (!isWanted()) return;
    const path = `/api/channels/${channel}/bridge-inbound`;
    await backendCall(path, { method: 'POST', body: body(stored ?? {}), authorization });
  } catch (error) {
    reportHandled(error);
    console.error(`${tag} Failed to relay inbound message:`, error);
  }
}

async function storeMedia(
  { channel, accountId }: MessageSource,
  { source, name, type }: MessageMedia,
  authorization: HeaderRecord,
  tag: string,
): Promise<Fields> {
  try {
    const signal = AbortSignal.timeout(MEDIA_MS);
    const bytes = 'path' in source ? await readFile(source.path) : await download(source.url, signal);
    const form = new FormData();
    form.append('file', new Blob([new Uint8Array(bytes)], { type }), name);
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
    reportHandled(error);
    console.error(`${tag} Media upload failed:`, error);
    return { mediaStatus: 'unavailable' };
  }
}

/** The messaging network's own storage knows nothing of our user: no token goes there. */
async function download(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  if (!/^https?:/i.test(url)) throw new Error('The file has no address on the web');
  const reply = await fetch(url, { signal });
  if (!reply.ok) throw new Error(`Source media fetch failed: ${reply.status}`);
  return reply.arrayBuffer();
}
