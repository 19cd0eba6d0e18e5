/** Saves an attachment among the user's downloads and opens it. */
import { randomUUID } from 'node:crypto';
import { createReadStream, existsSync, renameSync } from 'node:fs';
import { mkdir, open, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { app } from '../../platform';
import { isPage, NOT_THE_SERVICE } from '../../shared/api-errors';
import { singleFlight } from '../../shared/async';
import { reportHandled } from '../../shared/report-handled';
import type { AttachmentDownloadRequest } from '../../shared/types';
import { bodyText, renewSessionAfter } from './backend-client';
import { openLocalPath } from './open-external';

export interface AttachmentOptions {
  backendUrl: string;
  authHeader: Record<string, string>;
  fetchImpl?: typeof fetch;
}

export interface AttachmentDownloadOptions extends AttachmentOptions {
  downloadsDir?: string;
  /** Attachments come from other people: the default only shows a program in its folder. */
  openPath?: (path: string) => Promise<void>;
}

const DOWNLOADABLE_ATTACHMENT_PREFIXES = ['/api/workspace/uploads/', '/api/a2a/attachments/', '/api/channels/media/'];

/** The address of an attachment, or null for a path that leads anywhere else, dot segments counted in. */
export function attachmentUrl(backendUrl: string, uri: string): URL | null {
  const base = backendUrl.replace(/\/+$/, '');
  if (!uri.startsWith('/') || !URL.canParse(base + uri)) return null;
  const url = new URL(base + uri);
  return DOWNLOADABLE_ATTACHMENT_PREFIXES.some((prefix) => url.href.startsWith(new URL(base + prefix).href))
    ? url
    : null;
}

const underWay = singleFlight<string, { path: string }>();

/** A large file takes its time, and people click again: that is no wish for a second copy. */
export const downloadAndOpenAttachment = (
  request: AttachmentDownloadRequest,
  options: AttachmentDownloadOptions,
): Promise<{ path: string }> =>
  underWay(JSON.stringify([request, options.authHeader]), () => downloadAndOpen(request, options));

async function downloadAndOpen(
  request: AttachmentDownloadRequest,
  options: AttachmentDownloadOptions,
): Promise<{ path: string }> {
  const url = attachmentUrl(options.backendUrl, String(request.uri ?? '').trim());
  if (!url) throw new Error('Unsupported attachment URI');
  const response = await fetchAttachment(url, options);
  const filename = safeAttachmentFilename(
    request.filename || filenameFromContentDisposition(response.headers.get('content-disposition')),
  );
  const path = await save(response, join(options.downloadsDir ?? app.downloadsFolder, filename));
  await (options.openPath ?? openLocalPath)(path);
  return { path };
}

/** The bytes may lie elsewhere: the user's token does not go there. */
async function fetchAttachment(url: URL, { authHeader, fetchImpl = fetch }: AttachmentOptions): Promise<Response> {
  let response = await fetchImpl(url.href, { headers: authHeader, redirect: 'manual' });
  renewSessionAfter(response, authHeader);
  if (response.status >= 300 && response.status < 400) {
    const location = response.headers.get('location');
    if (!location) throw new Error(`Download redirect missing Location (${response.status})`);
    response = await fetchImpl(new URL(location, url).href);
  }
  if (!response.ok) throw new Error((await bodyText(response)) || `Download failed (${response.status})`);
  return response;
}

/** Saves under a name that is free at the moment when the file is whole. */
async function save(response: Response, wanted: string): Promise<string> {
  const temporary = `${wanted}.tmp-${process.pid}-${randomUUID().slice(0, 8)}`;
  try {
    await mkdir(parse(wanted).dir, { recursive: true });
    // It is there before the bytes are asked for: one that came after they had failed would stay.
    const file = await open(temporary, 'wx');
    const body = response.body ? Readable.fromWeb(response.body as ReadableStream) : Readable.from([]);
    await pipeline(body, file.createWriteStream()).finally(() => file.close());
    if (await isForeignPage(response, wanted, temporary)) throw new Error(NOT_THE_SERVICE);
    const path = nextAvailablePath(wanted);
    renameSync(temporary, path);
    return path;
  } catch (error) {
    reportHandled(error);
    await rm(temporary, { force: true }).catch(() => undefined);
    throw error;
  }
}

const NAMED_AS_PAGE = /\.x?html?$/i;
const PAGE_START = /^\ufeff?\s*<(!doctype html|html|head|body)\b/i;

/**
 * The page on which a network asks people to sign in may come in place of any file. The service says what its files are
 * called, and some of them are pages themselves.
 */
async function isForeignPage(response: Response, name: string, file: string): Promise<boolean> {
  if (response.headers.has('content-disposition') || NAMED_AS_PAGE.test(name)) return false;
  if (response.headers.has('content-type')) return isPage(response);
  return PAGE_START.test(await text(createReadStream(file, { end: 511 })));
}

const lastComponent = (path: string): string => path.split(/[\\/]/).findLast(Boolean) ?? '';

export function filenameFromContentDisposition(header: string | null | undefined): string | undefined {
  const name =
    /filename\*\s*=\s*UTF-8''([^;]+)/i.exec(header ?? '')?.[1] ?? /filename="?([^";]+)/i.exec(header ?? '')?.[1];
  if (!name) return undefined;
  try {
    return lastComponent(decodeURIComponent(name));
  } catch (error) {
    reportHandled(error);
    return lastComponent(name);
  }
}

/** File systems take 255 bytes; a number or the ending of an unfinished download may still be added. */
const MAX_NAME_BYTES = 200;
const LONGEST_ENDING = 20;
/** Windows takes these for devices, whatever their ending. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** A name that every file system takes and that stays in its folder. */
export function safeAttachmentFilename(name: string | null | undefined): string {
  const safe = lastComponent(name || 'attachment')
    .trim()
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
    .replace(/[<>:"/\\|?*\u0000-\u001f\p{Bidi_Control}]/gu, '_')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(DEVICE, '$1_');
  return /^[._]*$/.test(parse(safe).name) ? 'attachment' : shorten(safe);
}

function shorten(fileName: string): string {
  const { name, ext } = parse(fileName);
  const [stem, ending] = ext.length > LONGEST_ENDING ? [fileName, ''] : [name, ext];
  const room = MAX_NAME_BYTES - Buffer.byteLength(ending);
  if (Buffer.byteLength(stem) <= room) return fileName;
  // A character that is cut in two reads as the replacement character.
  const cut = Buffer.from(stem)
    .toString('utf8', 0, room)
    .replace(/\ufffd+$/, '');
  return cut.trimEnd() + ending;
}

/** The path itself, or with the first number that makes it free. */
export function nextAvailablePath(path: string): string {
  if (!existsSync(path)) return path;
  const { dir, name, ext } = parse(path);
  for (let number = 1; number <= 999; number += 1) {
    const candidate = join(dir, `${name}-${number}${ext}`);
    if (!existsSync(candidate)) return candidate;
  }
  return join(dir, `${name}-${Date.now()}${ext}`);
}
