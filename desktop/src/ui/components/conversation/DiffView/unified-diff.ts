export interface UnifiedDiffLine {
  type: 'addition' | 'deletion' | 'context' | 'special';
  content: string;
  oldLine?: number;
  newLine?: number;
}

/**
 * The lines of a unified diff with their numbers. A hunk tells how many lines it holds on each side; as long as some
 * are due, a line that looks like a file header ("--- " for a removed "-- ") is content and must be seen.
 */
export function parseUnifiedDiff(text: string): UnifiedDiffLine[] {
  const lines: UnifiedDiffLine[] = [];
  let oldLine = 0;
  let newLine = 0;
  let oldEnd = 0;
  let newEnd = 0;
  const source = text.split('\n');
  for (const [index, line] of source.entries()) {
    const isInHunk = oldLine < oldEnd || newLine < newEnd;
    const isLast = index === source.length - 1;
    if (line === '' && (isLast || (lines.length && !isInHunk))) continue;
    if (!isInHunk && /^(\+\+\+|---)/.test(line)) continue;
    if (line.startsWith('@@')) {
      const [, oldStart, oldCount = '1', newStart, newCount = '1'] =
        /^@@ -(\d+)(?:,(\d+))? \+(\d+)(?:,(\d+))? @@/.exec(line) ?? [];
      if (!oldStart) continue;
      oldLine = Number(oldStart);
      newLine = Number(newStart);
      oldEnd = oldLine + Number(oldCount);
      newEnd = newLine + Number(newCount);
    } else if (line.startsWith('\\')) lines.push({ type: 'special', content: line });
    else if (line.startsWith('+')) lines.push({ type: 'addition', content: line.slice(1), newLine: newLine++ });
    else if (line.startsWith('-')) lines.push({ type: 'deletion', content: line.slice(1), oldLine: oldLine++ });
    else lines.push({ type: 'context', content: line.slice(1) || line, oldLine: oldLine++, newLine: newLine++ });
  }
  return lines;
}

export function countChanges(lines: readonly UnifiedDiffLine[]): { additions: number; deletions: number } {
  const count = (type: UnifiedDiffLine['type']) => lines.filter((line) => line.type === type).length;
  return { additions: count('addition'), deletions: count('deletion') };
}

/** One that only adds lines may as well add them to a file that is there. */
export const makesFile = (text: string, lines: readonly UnifiedDiffLine[]): boolean =>
  lines.some(({ type }) => type === 'addition') &&
  lines.every(({ type }) => type === 'addition' || type === 'special') &&
  (/^--- \/dev\/null/m.test(text) || /^@@ -0,0 /m.test(text) || !/^@@ /m.test(text));

export const diffLineStats = (text: string) => countChanges(parseUnifiedDiff(text));

/** The ending of the file's name as it is written. */
export function pathExtension(path: string): string {
  const name = path.split(/[/\\]/).at(-1)!;
  return name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '';
}
