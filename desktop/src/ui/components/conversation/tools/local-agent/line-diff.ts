/** Line-by-line comparison of two texts, for edits that come as old and new text. */
import { recordsOf, textOf } from '../../../../../shared/values';
import { rememberByList } from './remember';

export const DIFF_CONTEXT_LINES = 1;
export const DIFF_MAX_LINE_PRODUCT = 40_000;
/** Beyond this, counting takes longer than a frame; every line that may have changed then counts as changed. */
const COUNT_MAX_LINE_PRODUCT = 4_000_000;

export type DiffEntry =
  | { type: 'same'; oldLine: number; newLine: number; text: string }
  | { type: 'remove'; oldLine: number; text: string }
  | { type: 'add'; newLine: number; text: string };

/** Without the empty last line of a text that ends with a line break. */
export function splitLines(text: string): string[] {
  const lines = text.split('\n');
  return lines.at(-1) === '' ? lines.slice(0, -1) : lines;
}

export function diffLines(oldLines: readonly string[], newLines: readonly string[]): DiffEntry[] {
  // common[i][j]: length of the longest common subsequence of what follows from i and from j on.
  const common = Array.from({ length: oldLines.length + 1 }, () => new Uint32Array(newLines.length + 1));
  for (let i = oldLines.length - 1; i >= 0; i--) {
    for (let j = newLines.length - 1; j >= 0; j--) {
      common[i]![j] =
        oldLines[i] === newLines[j] ? 1 + common[i + 1]![j + 1]! : Math.max(common[i + 1]![j]!, common[i]![j + 1]!);
    }
  }
  const entries: DiffEntry[] = [];
  let i = 0;
  let j = 0;
  while (i < oldLines.length || j < newLines.length) {
    const isRemoval = j === newLines.length || (i < oldLines.length && common[i + 1]![j]! >= common[i]![j + 1]!);
    if (i < oldLines.length && j < newLines.length && oldLines[i] === newLines[j]) {
      entries.push({ type: 'same', oldLine: i + 1, newLine: j + 1, text: oldLines[i]! });
      i++;
      j++;
    } else if (isRemoval) entries.push({ type: 'remove', oldLine: i + 1, text: oldLines[i++]! });
    else entries.push({ type: 'add', newLine: j + 1, text: newLines[j++]! });
  }
  return entries;
}

/** The changed lines with their neighbours, numbered; empty when nothing changed or the texts are too long. */
export function formatContextDiff(oldText: string, newText: string): string {
  const oldLines = splitLines(oldText);
  const newLines = splitLines(newText);
  const product = oldLines.length * newLines.length;
  if (product === 0 || product > DIFF_MAX_LINE_PRODUCT) return '';
  const width = String(Math.max(oldLines.length, newLines.length)).length;
  const entries = diffLines(oldLines, newLines);
  const isNearChange = entries.map((_, index) =>
    entries
      .slice(Math.max(index - DIFF_CONTEXT_LINES, 0), index + DIFF_CONTEXT_LINES + 1)
      .some(({ type }) => type !== 'same'),
  );
  const lines: string[] = [];
  for (const [index, entry] of entries.entries()) {
    if (!isNearChange[index]) continue;
    if (lines.length && !isNearChange[index - 1]) lines.push('⋮');
    const mark = { same: ' ', remove: '-', add: '+' }[entry.type];
    const number = entry.type === 'remove' ? entry.oldLine : entry.newLine;
    lines.push(`${String(number).padStart(width)} ${mark} ${entry.text}`);
  }
  return lines.join('\n');
}

export interface DiffStats {
  added: number;
  removed: number;
}

function countChangedLines(oldText: string, newText: string): DiffStats {
  if (!oldText || !newText) {
    const count = (text: string) => (text ? text.split('\n').length : 0);
    return { added: count(newText), removed: count(oldText) };
  }
  let before = splitLines(oldText);
  let after = splitLines(newText);
  const start = before.findIndex((line, index) => line !== after[index]);
  const sameStart = start < 0 ? before.length : start;
  before = before.slice(sameStart);
  after = after.slice(sameStart);
  while (before.length && after.length && before.at(-1) === after.at(-1)) {
    before.pop();
    after.pop();
  }
  const common = before.length * after.length > COUNT_MAX_LINE_PRODUCT ? 0 : commonLineCount(before, after);
  return { added: after.length - common, removed: before.length - common };
}

/** Length of the longest common subsequence; two rows of the table are enough for it. */
function commonLineCount(before: readonly string[], after: readonly string[]): number {
  let previous = new Uint32Array(after.length + 1);
  let row = new Uint32Array(after.length + 1);
  for (const line of before) {
    for (let j = 0; j < after.length; j++) {
      row[j + 1] = line === after[j] ? previous[j]! + 1 : Math.max(previous[j + 1]!, row[j]!);
    }
    [previous, row] = [row, previous];
  }
  return previous.at(-1)!;
}

/** Lines added and removed by the edits of a tool call. */
export const toolDiffStats = rememberByList((content): DiffStats | undefined => {
  const stats = { added: 0, removed: 0 };
  for (const item of recordsOf(content)) {
    if (item.type !== 'diff') continue;
    const { added, removed } = countChangedLines(textOf(item.oldText), textOf(item.newText));
    stats.added += added;
    stats.removed += removed;
  }
  return stats.added || stats.removed ? stats : undefined;
});
