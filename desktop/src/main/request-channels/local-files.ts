/*
 * Answers the page's requests for folders, files, receipts, attachments and pictures, handing most
 * of them to the module that does the work. For attachments, the back end's address and the
 * authorization header are added here at the time of the request. Choosing a folder has logic of
 * its own: a starting place that exists is looked for before the dialog opens.
 */
import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { app, dialogs } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import { trimmed } from '../../shared/values';
import { BACKEND_URL } from '../config';
import { handleApiFetch } from '../libs/api-fetch-handler';
import { downloadAndOpenAttachment } from '../libs/attachment-download';
import { getAttachmentPreviewCached } from '../libs/attachment-preview-cache';
import { getAuthHeader, getSafeUserId } from '../libs/auth';
import { openExternal } from '../libs/open-external';
import { fetchPublicPicture } from '../libs/public-picture';
import { saveReceiptPdf, shareReceiptPdf } from '../libs/receipts';
import { saveTextFile } from '../libs/saved-files';
import { uploadFile } from '../libs/uploads';
import { getMainWindow } from '../main-window';
import { register } from './register';

export function registerFileChannels(): void {
  register({
    'select-directory': selectDirectory,
    'open-external': openExternal,
    'api:fetch': handleApiFetch,
    'api:uploadFile': uploadFile,
    'file:saveText': saveTextFile,
    'receipt:savePdf': (request) => saveReceiptPdf(request),
    'receipt:sharePdf': (request) => shareReceiptPdf(request),
    'attachment:downloadAndOpen': async (request) =>
      downloadAndOpenAttachment(request, { backendUrl: BACKEND_URL, authHeader: await getAuthHeader() }),
    'attachment:getPreview': async (request) =>
      getAttachmentPreviewCached(request, {
        backendUrl: BACKEND_URL,
        authHeader: await getAuthHeader(),
        // Whoever signs in next may not see what this user could.
        cacheDir: join(app.userDataFolder, 'attachment-preview-cache', (await getSafeUserId()) ?? 'nobody'),
      }),
    'picture:fetchPublic': (url) => fetchPublicPicture(url, BACKEND_URL),
  });
}

/** Lets the user choose a folder, beginning at the wanted one or the nearest above it that exists. */
export const selectDirectory = (wanted?: string): Promise<string | null> =>
  dialogs.chooseFolder({ window: getMainWindow(), defaultPath: nearestExisting(wanted) });

/**
 * Climbs from the wanted path through its parents: if only /work exists, /work/a/b is tried, then
 * /work/a, then /work. A file that exists is returned as it is.
 */
function nearestExisting(wanted: unknown): string | undefined {
  const seed = trimmed(wanted);
  // Resolving an empty string would give the working directory of the process, which nobody asked
  // for.
  if (!seed) return undefined;
  for (let path = resolve(seed); ; path = dirname(path)) {
    if (exists(path)) return path;
    // A root is its own parent, so without this check the climb would never end when even the root
    // is missing.
    if (dirname(path) === path) return undefined;
  }
}

function exists(path: string): boolean {
  try {
    return existsSync(path);
  } catch (error) {
    reportHandled(error);
    // A path that cannot be checked counts as missing, so the climb goes on with its parent.
    return false;
  }
}
