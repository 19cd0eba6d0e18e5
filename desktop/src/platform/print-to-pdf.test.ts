/*
 * Prints two small documents with `printToPdf` and reads the PDFs back with pdf.js, comparing the
 * first page's size and text. A throwaway folder stands in for the user data and is removed at the
 * end.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { afterAll, expect, it, vi } from 'vitest';
import { printToPdf } from './print-to-pdf';

const folder = mkdtempSync(join(tmpdir(), 'kavu-print-test-'));
vi.stubEnv('KAVU_USER_DATA', folder);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

it('prints a document as it stands, on A4 or the paper that it names, and runs no script of it', async () => {
  const printed = async (html: string) => {
    const document = await getDocument({ data: new Uint8Array(await printToPdf(html)) }).promise;
    const page = await document.getPage(1);
    const { items } = await page.getTextContent();
    // `view` holds left, bottom, right and top in points, 72 to the inch. Rounding to whole
    // millimetres evens out paper sizes given in inches: 8.27 inches are 210.06 mm, which gives
    // 210.
    const size = (page.view as number[]).slice(2).map((points) => Math.round((points / 72) * 25.4));
    return { size, text: items.map((item) => ('str' in item ? item.str : '')).join('') };
  };
  const [plain, own] = await Promise.all([
    printed('<p>Größe</p><script>document.body.textContent = "script"</script>'),
    printed('<style>@page { size: 100mm 50mm }</style>small'),
  ]);
  expect(plain).toEqual({ size: [210, 297], text: 'Größe' });
  expect(own).toEqual({ size: [100, 50], text: 'small' });
});
