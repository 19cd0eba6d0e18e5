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

/** What the page takes over at once, so that it isn't held up for long. */
const MOST_CELLS = 4_000_000;
/** So much more does a row cost than a cell. */
const CELLS_A_ROW = 2;
const MOST_CHARACTERS = 100_000_000;

/** How the two kinds of files begin that a workbook can be. */
const ARCHIVE = [0x50, 0x4b, 3, 4];
const ENCRYPTED = [0xd0, 0xcf, 0x11, 0xe0];

function readSheets(bytes: Uint8Array): Sheet[] {
  // Anything else would be taken for a text table.
  if (![ARCHIVE, ENCRYPTED].some((start) => start.every((byte, index) => bytes[index] === byte))) {
    throw new Error('This is not a workbook.');
  }
  const { SheetNames, Sheets } = read(bytes, { type: 'array', dense: true, cellFormula: false, cellHTML: false });
  let cells = 0;
  let characters = 0;
  const count = (cellCount: number, text = '') => {
    cells += cellCount;
    characters += text.length;
    // Many cells may share one text; each gets its own on the way to the page.
    if (cells > MOST_CELLS || characters > MOST_CHARACTERS) throw new Error('It is too large to be shown here.');
  };
  return SheetNames.map((name) => ({ name, rows: textRows(Sheets[name]?.['!data'] ?? [], count) }));
}

/**
 * From the first cell on, so that row numbers are those of the file. Empty places stay holes: one cell in the last
 * corner would otherwise make billions of them.
 */
function textRows(data: (CellObject | undefined)[][], count: (cells: number, text?: string) => void): string[][] {
  const rows: string[][] = [];
  data.forEach((cells, rowIndex) => {
    const texts: string[] = [];
    cells.forEach((cell, column) => {
      const text = cell && utils.format_cell(cell);
      if (!text) return;
      count(1, text);
      texts[column] = text;
    });
    if (!texts.length) return;
    count(CELLS_A_ROW);
    rows[rowIndex] = texts;
  });
  return rows;
}
