/** Receipts and commerce documents: the service renders them as HTML, the user keeps them as A4 PDF files. */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { app, dialogs, printToPdf, system } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import type { ReceiptDocumentRequest } from '../../shared/types';
import { requireWindow, writeUserFile } from './saved-files';

/**
 * Counted in UTF-8 bytes, 2,097,152 of them, so text beyond ASCII reaches the limit with fewer
 * characters.
 */
const MAX_HTML_BYTES = 2 * 1024 * 1024;
const SHARED_FILE_LIFE_MS = 5 * 60 * 1000;

export function assertValidReceiptDocument({ html }: ReceiptDocumentRequest): void {
  if (!html.trim()) throw new Error('Receipt content is empty');
  if (Buffer.byteLength(html) > MAX_HTML_BYTES) throw new Error('Receipt content is too large');
}

export const renderReceiptPdf = (html: string): Promise<Buffer> => printToPdf(html);
export const writeReceiptPdf = (target: string, pdf: Uint8Array): Promise<void> => writeUserFile(target, pdf);

export async function saveReceiptPdf(request: ReceiptDocumentRequest) {
  const window = requireWindow();
  // Checked before the dialog, so nobody chooses a place for a document that is then refused.
  assertValidReceiptDocument(request);
  const path = await dialogs.chooseSavePath({
    window,
    defaultPath: request.defaultPath,
    filter: { name: 'PDF documents', extensions: ['pdf'] },
  });
  // No path means that nothing was chosen: saving is supported but did not happen, and nothing is
  // rendered.
  if (!path) return { completed: false, supported: true };
  await writeReceiptPdf(path, await renderReceiptPdf(request.html));
  return { completed: true, supported: true, path };
}

/**
 * Writes the PDF into a temporary folder of its own and hands it to the system's sharing. Other
 * platforms than macOS get `supported: false` before a window is needed or the document is
 * checked.
 */
export async function shareReceiptPdf(request: ReceiptDocumentRequest, platform: string = process.platform) {
  if (platform !== 'darwin') return { completed: false, supported: false };
  const window = requireWindow();
  assertValidReceiptDocument(request);
  const folder = await mkdtemp(join(app.temporaryFolder, 'kavu-receipt-'));
  try {
    // Only the last part of the path counts: `/a/b.pdf` becomes `b.pdf` inside the new folder, and
    // an empty path becomes `receipt.pdf`.
    const path = join(folder, basename(request.defaultPath) || 'receipt.pdf');
    await writeFile(path, await renderReceiptPdf(request.html), { flag: 'wx' });
    await system.shareFile(window, path);
  } catch (error) {
    reportHandled(error);
    // A failed removal is swallowed so that the caller gets the error that stopped the sharing.
    await rm(folder, { recursive: true, force: true }).catch(() => undefined);
    throw error;
  }
  scheduleTemporaryReceiptCleanup(folder);
  return { completed: true, supported: true };
}

/** The program that the user shared with may still be reading the file. */
export function scheduleTemporaryReceiptCleanup(folder: string): void {
  // `unref` keeps this timer from holding the process open for five minutes.
  setTimeout(
    () => void rm(folder, { recursive: true, force: true }).catch(() => undefined),
    SHARED_FILE_LIFE_MS,
  ).unref();
}
