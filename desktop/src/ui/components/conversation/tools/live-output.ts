/** What a running command has written so far, made short: repeated lines once, with their number. */
export const LIVE_OUTPUT_TAIL_LINES = 3;

export interface OutputEntry {
  text: string;
  count: number;
}

/**
 * Whole words only: 'error:' counts, 'errors' doesn't. Without a g flag, test() keeps no position
 * between lines.
 */
export const ERROR_LIKE_LINE_PATTERNS = [
  /\berror\b/i,
  /\bfailed\b/i,
  /\bexception\b/i,
  /\btraceback\b/i,
  /\bnot found\b/i,
];

/**
 * With blank lines only, both searches give -1, so slice(0, 0) returns an empty list.
 */
export function trimBlankLines(lines: readonly string[]): string[] {
  const isText = (line: string) => line.trim() !== '';
  return lines.slice(Math.max(lines.findIndex(isText), 0), lines.findLastIndex(isText) + 1);
}

/**
 * Joins neighbours only: a, a, b, a becomes a ×2, b, a.
 */
export function compactOutputLines(lines: readonly string[]): OutputEntry[] {
  const entries: OutputEntry[] = [];
  for (const text of lines) {
    const last = entries.at(-1);
    if (last?.text === text) last.count += 1;
    else entries.push({ text, count: 1 });
  }
  return entries;
}

export const formatCompactLine = ({ text, count }: OutputEntry): string => (count > 1 ? `${text}  ×${count}` : text);

/**
 * For a ×2, b, a: 4 lines in total, 3 visible, 1 repeated. Error lines count with their repeats.
 */
export function outputLineStats(entries: readonly OutputEntry[]) {
  const stats = { totalLines: 0, visibleLineCount: entries.length, repeatedLineCount: 0, errorLineCount: 0 };
  for (const { text, count } of entries) {
    stats.totalLines += count;
    stats.repeatedLineCount += count - 1;
    if (ERROR_LIKE_LINE_PATTERNS.some((pattern) => pattern.test(text))) stats.errorLineCount += count;
  }
  return stats;
}
