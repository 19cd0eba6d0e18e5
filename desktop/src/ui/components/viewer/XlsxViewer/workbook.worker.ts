/** Reads a workbook away from the page, which a large or hostile file could otherwise bring to a halt. */
import { type CellObject, read, utils } from '@e965/xlsx';
import type { Sheet, WorkbookReply } from './workbook';

addEventListener('message', ({ data }: MessageEvent<Uint8Array>) => {
  let reply: WorkbookReply;
  try {
    reply = { sheets: readSheets(data) };
  } catch (error) {
    reply = { error: error instanceof Error ? error.message : String(error) };
  }
  postMessage(reply);
});

/** How the two kinds of files begin that a workbook can be. */
const ARCHIVE = [0x50, 0x4b, 3, 4];
const ENCRYPTED = [0xd0, 0xcf, 0x11, 0xe0];

function readSheets(bytes: Uint8Array): Sheet[] {
  // Anything else would be taken for a text table.
  if (![ARCHIVE, ENCRYPTED].some((start) => start.every((byte, index) => bytes[index] === byte))) {
    throw new Error('This is not a workbook.');
  }
  const { SheetNames, Sheets } = read(bytes, { type: 'array', dense: true, cellFormula: false, cellHTML: false });
  return SheetNames.map((name) => ({ name, rows: textRows(Sheets[name]?.['!data'] ?? []) }));
}

/**
 * From the first cell on, so that row numbers are those of the file. Empty places stay holes: one cell in the last
 * corner would otherwise make billions of them.
 */
function textRows(data: (CellObject | undefined)[][]): string[][] {
  const rows: string[][] = [];
  data.forEach((cells, rowIndex) => {
    const texts: string[] = [];
    cells.forEach((cell, column) => {
      const text = cell && utils.format_cell(cell);
      if (text) texts[column] = text;
    });
    if (texts.length) rows[rowIndex] = texts;
  });
  return rows;
}
