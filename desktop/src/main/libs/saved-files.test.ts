/*
 * Runs the text save and the receipt export against a faked platform whose save dialog hands back
 * `desk.path` and records its requests in `desk.asked`. Both tests share that object: the second
 * empties the record first and relies on the path that the first left at null. The text file
 * itself is really written, into a temporary folder.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';

/**
 * Vitest moves vi.mock calls above the module's other code, so what their factories refer to is
 * hoisted as well.
 */
const desk = vi.hoisted(() => ({ path: null as string | null, asked: [] as unknown[] }));

vi.mock('../../platform', () => ({
  app: {},
  system: {},
  printToPdf: async (html: string) => Buffer.from(`%PDF ${html}`),
  dialogs: {
    chooseSavePath: async (options: object) => {
      desk.asked.push({ ...options, window: undefined });
      return desk.path;
    },
  },
}));
vi.mock('../main-window', () => ({ getMainWindow: () => ({}) }));

const { saveTextFile } = await import('./saved-files');
const { saveReceiptPdf, shareReceiptPdf } = await import('./receipts');

test('a text file keeps its own kind and replaces the old one whole', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kavu-save-'));
  desk.path = join(folder, 'contract.md');
  writeFileSync(desk.path, 'old');
  expect(await saveTextFile({ defaultPath: 'contract.md', content: 'Ä new' })).toEqual({
    saved: true,
    path: desk.path,
  });
  // The listing shows that the temporary file of the atomic write is gone too.
  expect([readFileSync(desk.path, 'utf8'), readdirSync(folder)]).toEqual(['Ä new', ['contract.md']]);
  desk.path = null;
  expect(await saveTextFile({ defaultPath: 'list.csv', content: '' })).toEqual({ saved: false });
  expect(desk.asked).toMatchObject([
    { filter: { name: 'Markdown files', extensions: ['md'] } },
    { filter: { name: 'CSV files', extensions: ['csv'] } },
  ]);
});

test('a receipt is checked before any dialog', async () => {
  desk.asked.length = 0;
  const limit = 2 * 1024 * 1024;
  const receipt = (html: string) => saveReceiptPdf({ html, defaultPath: 'receipt.pdf' });
  await expect(receipt(' \n')).rejects.toThrow('Receipt content is empty');
  // An é takes two bytes in UTF-8, so this is 2,097,153 bytes, one over the limit, in only
  // 1,048,577 characters.
  await expect(receipt(`${'é'.repeat(limit / 2)}x`)).rejects.toThrow('Receipt content is too large');
  expect(desk.asked).toEqual([]);
  expect(await receipt('x'.repeat(limit))).toEqual({ completed: false, supported: true });
  expect(await shareReceiptPdf({ html: '', defaultPath: '' }, 'linux')).toEqual({ completed: false, supported: false });
});
