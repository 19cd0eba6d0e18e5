/**
 * Pictures and videos that came with messages, as object URLs. The least recently used ones go first once they take too
 * much memory, but never one that stands on the screen.
 */
import { keyedQueue, singleFlight, withTimeout } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import type { AttachmentPreview, AttachmentPreviewRequest } from '../../../shared/types';
import { decodeBase64 } from '../../services/base64';
import { registerUserReset } from '../../store/user-reset';
import { harmlessPicture } from '../viewer/harmless-picture';

export const PREVIEW_URL_CACHE_MAX_BYTES = 120 * 1024 * 1024;

interface Preview {
  url: string;
  bytes: number;
}

type Fetch = (request: AttachmentPreviewRequest) => Promise<AttachmentPreview>;

/** A few messages can bring more than fits into memory. */
const oneByOne = keyedQueue<'preview'>();
/** One that takes longer goes on beside the next. */
const PATIENCE_MS = 10_000;
const waiting: (() => Promise<void>)[] = [];

/** A conversation opens at its end, so what was asked for last is what the user sees. */
function newestFirst<Result>(work: () => Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    waiting.push(() => work().then(resolve, reject));
    oneByOne('preview', () => withTimeout(waiting.pop()!(), PATIENCE_MS)).catch(reportHandled);
  });
}

export function createPreviewUrls(maxBytes = PREVIEW_URL_CACHE_MAX_BYTES) {
  /** The one used last stands at the end. */
  const previews = new Map<string, Preview>();
  const views = new Map<string, number>();
  let flights = singleFlight<string, string>();
  let totalBytes = 0;
  let owner = {};

  const drop = (key: string, { url, bytes }: Preview) => {
    previews.delete(key);
    totalBytes -= bytes;
    URL.revokeObjectURL(url);
  };
  const makeRoom = () => {
    for (const [key, preview] of [...previews].slice(0, -1)) {
      if (totalBytes <= maxBytes) return;
      if (!views.has(key)) drop(key, preview);
    }
  };
  const cached = (key: string): string | null => {
    const preview = previews.get(key);
    if (!preview) return null;
    previews.delete(key);
    previews.set(key, preview);
    return preview.url;
  };

  return {
    cached,

    load: (request: AttachmentPreviewRequest, fetch: Fetch): Promise<string> => {
      const key = previewKey(request);
      return flights(key, async () => {
        const known = cached(key);
        if (known !== null) return known;
        const mine = owner;
        const { dataBase64, mimeType } = await newestFirst(() => fetch(request));
        const file = new Blob([decodeBase64(dataBase64)], { type: mimeType || 'application/octet-stream' });
        const content = /^video\//i.test(file.type) ? file : await harmlessPicture(file).catch(reportHandled);
        if (mine !== owner) throw new DOMException('Another user has signed in.', 'AbortError');
        // One that can't be drawn is not tried again.
        const url = content ? URL.createObjectURL(content) : '';
        const bytes = content?.size ?? 0;
        previews.set(key, { url, bytes });
        totalBytes += bytes;
        makeRoom();
        return url;
      });
    },

    /** A view shows it from now on; gives the end of that. */
    hold: (key: string): (() => void) => {
      views.set(key, (views.get(key) ?? 0) + 1);
      return () => {
        const others = (views.get(key) ?? 1) - 1;
        if (others > 0) views.set(key, others);
        else views.delete(key);
        makeRoom();
      };
    },

    clear: () => {
      owner = {};
      flights = singleFlight();
      for (const [key, preview] of previews) drop(key, preview);
    },
  };
}

export const previewKey = ({ uri, variant = 'original' }: AttachmentPreviewRequest): string => `${variant}|${uri}`;

export const previewUrls = createPreviewUrls();
registerUserReset(previewUrls.clear);
