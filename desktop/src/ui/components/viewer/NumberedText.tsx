import { useMemo } from 'react';
import { ScrollRegion } from '../shared/ScrollRegion';
import { TextLines } from '../shared/TextLines';

interface NumberedTextProps {
  text: string;
  /** Names the text for those who reach it by keyboard to scroll. */
  label: string;
  /** What it is written in, as a class for highlighters. */
  language: string;
}

/** Text as it stands in its file, with line numbers that stay in sight and out of what is copied. */
export function NumberedText({ text, label, language }: NumberedTextProps) {
  const { rows, numbers, columns, isCut } = useMemo(() => {
    const lines = text ? linesOf(text) : [];
    return { ...layOut(lines.slice(0, MOST_LINES)), isCut: lines.length > MOST_LINES };
  }, [text]);
  const gutter = Math.max(String(numbers.length).length * 0.6 + 0.5, 2);
  return (
    <ScrollRegion label={label} className="flex size-full bg-ground font-mono text-sm/[18px]">
      <div
        aria-hidden="true"
        className="sticky left-0 z-1 h-max min-h-full flex-none bg-ground py-2 pr-3 pl-2 text-right whitespace-pre text-ink-400 select-none"
        style={{ width: `calc(${gutter}em + 20px)` }}
      >
        <TextLines lines={numbers} />
      </div>
      <pre className="h-max flex-none py-2 pr-4 text-ink-800">
        <code className={`language-${language} block [tab-size:4]`} style={{ width: `${columns}ch` }}>
          <TextLines lines={rows} />
        </code>
        {isCut && (
          <span className="sticky left-0 block w-max py-2 font-sans text-ink-500 select-none">
            Only the first 500,000 lines are shown. The rest can be read in an editor.
          </span>
        )}
      </pre>
    </ScrollRegion>
  );
}

/** Of millions of lines a browser reaches no end, and takes long to find that out. */
const MOST_LINES = 500_000;

/** Much faster than one pattern for both kinds of line break. One line more than are shown tells that there are more. */
const linesOf = (text: string): string[] =>
  (text.includes('\r\n') ? text.replaceAll('\r\n', '\n') : text).split('\n', MOST_LINES + 1);

/** A browser draws nothing of a line that is much longer. */
const LONGEST_ROW = 5000;

/** Lines as rows: one that is too long goes on in rows without a number. */
function layOut(lines: string[]): { rows: string[]; numbers: string[]; columns: number } {
  if (lines.every((line) => line.length <= LONGEST_ROW)) {
    return { rows: lines, numbers: lines.map((_, index) => String(index + 1)), columns: widest(lines) };
  }
  const rows: string[] = [];
  const numbers: string[] = [];
  for (const [index, line] of lines.entries()) {
    for (let from = 0; from === 0 || from < line.length; from += LONGEST_ROW) {
      rows.push(line.slice(from, from + LONGEST_ROW));
      numbers.push(from === 0 ? String(index + 1) : '');
    }
  }
  return { rows, numbers, columns: widest(rows) };
}

/** Letters of these scripts take two places. */
const WIDE =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]|[\ud800-\udbff]/g;

/**
 * The places that the longest line takes. Pieces out of sight are not laid out, so the browser can't tell how far the
 * text reaches to the side.
 */
function widest(lines: readonly string[]): number {
  let places = 0;
  for (const line of lines) {
    // No letter takes more than four places, a tab at the most.
    if (line.length * 4 <= places) continue;
    const tabs = line.includes('\t') ? line.split('\t').length - 1 : 0;
    places = Math.max(places, line.length + 3 * tabs + (line.match(WIDE)?.length ?? 0));
  }
  return places;
}
