/** Previews of images and videos, kept on disk: those read last stay. */
import { createHash } from 'node:crypto';
import { readdirSync, rmSync, statSync } from 'node:fs';
import { mkdir, readFile, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { isPage, NOT_THE_SERVICE } from '../../shared/api-errors';
import { reportHandled } from '../../shared/report-handled';
import type { AttachmentPreview, AttachmentPreviewRequest } from '../../shared/types';
import { type AttachmentOptions, attachmentUrl } from './attachment-download';
import { bodyText, pathSegment, renewSessionAfter } from './backend-client';
import { writeFileAtomically } from './files';

export interface AttachmentPreviewOptions extends AttachmentOptions {
  /**
   * Holds one subfolder for each namespace, created at the first write.
   */
  cacheDir: string;
}

/**
 * Both limits apply at once, and to one namespace folder at a time, so many thumbnails never push
 * out an original.
 */
interface Caps {
  maxEntries: number;
  maxBytes: number;
}

const MIB = 1024 * 1024;
/**
 * The keys are also the names of the folders on disk: renaming one leaves its old files where no
 * pruning reaches them.
 */
export const PREVIEW_NAMESPACE_CAPS = {
  previews: { maxEntries: 24, maxBytes: 128 * MIB },
  'video-thumbnails': { maxEntries: 80, maxBytes: 64 * MIB },
} satisfies Record<string, Caps>;

const A2A_PREFIX = '/api/a2a/attachments/';

interface Preview {
  bytes: Buffer;
  mimeType: string;
}

/**
 * Looks on disk first and asks the service only on a miss. A failed fetch throws before anything
 * is written, so errors are not cached, while a failed write still returns the preview.
 */
export async function getAttachmentPreviewCached(
  request: AttachmentPreviewRequest,
  options: AttachmentPreviewOptions,
): Promise<AttachmentPreview> {
  const uri = String(request.uri ?? '').trim();
  const url = attachmentUrl(options.backendUrl, uri);
  // Checked before the cache is read, so an address outside the attachment paths is refused
  // whatever lies on disk.
  if (!url) throw new Error('Unsupported attachment preview URI');
  const isThumbnail = request.variant === 'thumbnail';
  const namespace = isThumbnail ? 'video-thumbnails' : 'previews';
  const folder = join(options.cacheDir, namespace);
  // The hash turns an address of any length into a fixed name that fits a file. The query is part
  // of it: the same file with and without ?disposition=inline makes two entries.
  const key = createHash('sha256')
    .update(`${isThumbnail ? 'thumbnail' : 'original'}|${uri}`)
    .digest('hex');

  let preview = await readEntry(folder, key);
  if (!preview) {
    preview = await (isThumbnail ? fetchThumbnail(uri, options) : fetchOriginal(url, options));
    await writeEntry(folder, key, preview, PREVIEW_NAMESPACE_CAPS[namespace]);
  }
  return { dataBase64: preview.bytes.toString('base64'), mimeType: preview.mimeType };
}

/**
 * An entry is this pair of files. Reading, writing and pruning all get the names from here, so
 * they must stay in step.
 */
const filesOf = (folder: string, key: string): [bytes: string, details: string] => [
  join(folder, `${key}.bin`),
  join(folder, `${key}.json`),
];

async function readEntry(folder: string, key: string): Promise<Preview | null> {
  const [bytesFile, detailsFile] = filesOf(folder, key);
  try {
    // The details are read first because they are written last: where they exist, the bytes were
    // written before them.
    const { mimeType } = JSON.parse(await readFile(detailsFile, 'utf8')) as { mimeType?: string };
    const bytes = await readFile(bytesFile);
    const now = new Date();
    // Marks the entry as just read, since pruning goes by the time of the bytes file. Should this
    // fail, the read counts as a miss.
    await Promise.all([utimes(bytesFile, now, now), utimes(detailsFile, now, now)]);
    return { bytes, mimeType: mimeType || 'application/octet-stream' };
  } catch (error) {
    // A file that is not there is the ordinary miss and goes unreported. Anything else, such as
    // broken JSON, is reported, and the caller then fetches and overwrites the entry.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      reportHandled(error);
    }
    return null;
  }
}

/** A cache that cannot be written costs only the next request. */
async function writeEntry(folder: string, key: string, preview: Preview, caps: Caps): Promise<void> {
  const [bytesFile, detailsFile] = filesOf(folder, key);
  try {
    await mkdir(folder, { recursive: true });
    // Bytes before details: if writing stops in between, a new entry has no details and reads as a
    // miss.
    await writeFileAtomically(bytesFile, preview.bytes);
    await writeFileAtomically(detailsFile, JSON.stringify({ mimeType: preview.mimeType }));
    prune(folder, key, caps);
  } catch (error) {
    reportHandled(error);
  }
}

function prune(folder: string, writtenKey: string, caps: Caps): void {
  // Counts the bytes files alone, so the small details files do not weigh against the caps.
  const entries = readdirSync(folder)
    .filter((name) => name.endsWith('.bin'))
    .map((name) => {
      const { size, mtimeMs } = statSync(join(folder, name));
      return { key: name.slice(0, -'.bin'.length), size, mtimeMs };
    });
  for (const key of selectPruneVictims(entries, writtenKey, caps)) {
    // Caught for each entry, so that one that cannot be deleted does not keep the others from
    // going.
    try {
      for (const file of filesOf(folder, key)) rmSync(file, { force: true });
    } catch (error) {
      reportHandled(error);
    }
  }
}

export interface CacheEntry {
  key: string;
  size: number;
  /**
   * The time of the last read or write, as readEntry renews it.
   */
  mtimeMs: number;
}

/** The entries that the caps leave no place for, going from the newest back. The one just written always stays. */
export function selectPruneVictims(entries: CacheEntry[], writtenKey: string, caps: Caps): string[] {
  let keptCount = 0;
  let keptBytes = 0;
  const victims: string[] = [];
  // toSorted makes a copy, so the caller's list keeps its order.
  for (const { key, size } of entries.toSorted((a, b) => b.mtimeMs - a.mtimeMs)) {
    // An entry that is too large is passed over without ending the search: with 60 bytes allowed
    // and sizes 10, 70 and 20, the 70 goes and the older 20 still stays.
    if (key !== writtenKey && (keptCount >= caps.maxEntries || keptBytes + size > caps.maxBytes)) {
      victims.push(key);
      continue;
    }
    keptCount += 1;
    keptBytes += size;
  }
  return victims;
}

async function fetchOriginal(url: URL, { authHeader, fetchImpl = fetch }: AttachmentOptions): Promise<Preview> {
  // With manual redirects a 3xx comes back as it is, is not ok, and ends in the error below.
  const response = await fetchImpl(url.href, { headers: authHeader, redirect: 'manual' });
  // Called before the status is checked, so that it also sees the answers that are refused.
  renewSessionAfter(response, authHeader);
  if (!response.ok) throw new Error((await bodyText(response)) || `Preview failed (${response.status})`);
  return readPreview(response, 'application/octet-stream');
}

/** The service names another address for the picture; the user's token does not go there. */
async function fetchThumbnail(uri: string, options: AttachmentOptions): Promise<Preview> {
  const { backendUrl, authHeader, fetchImpl = fetch } = options;
  if (!uri.startsWith(A2A_PREFIX)) throw new Error('Thumbnail previews are only available for A2A attachments');
  // Takes what stands between the prefix and the next slash or question mark:
  // /api/a2a/attachments/7/file?disposition=inline gives 7.
  const id = uri.slice(A2A_PREFIX.length).split(/[/?]/)[0] ?? '';
  const base = backendUrl.replace(/\/+$/, '');
  const opened = await fetchImpl(`${base}${A2A_PREFIX}${pathSegment(id)}/open-url?variant=thumbnail`, {
    method: 'POST',
    headers: authHeader,
  });
  renewSessionAfter(opened, authHeader);
  if (!opened.ok) throw new Error((await bodyText(opened)) || `Thumbnail URL failed (${opened.status})`);
  const { url } = (await opened.json()) as { url?: string };
  if (!url) throw new Error('Thumbnail URL missing from response');
  const response = await fetchImpl(url);
  if (!response.ok) throw new Error(`Thumbnail download failed (${response.status})`);
  return readPreview(response, 'image/jpeg');
}

async function readPreview(response: Response, defaultType: string): Promise<Preview> {
  // Kept, it would stand in the picture's place for good.
  if (isPage(response)) throw new SyntaxError(NOT_THE_SERVICE);
  // The type is stored with the bytes, so a later read from disk reports the same one as this
  // fetch.
  const mimeType = response.headers.get('content-type') || defaultType;
  return { bytes: Buffer.from(await response.arrayBuffer()), mimeType };
}
