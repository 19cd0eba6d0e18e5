const CONTEXT = 3;

/** The one place in which two texts differ, as a patch shows it. */
export function unifiedDiff(path: string, before: string, after: string): string {
  const old = before.split('\n');
  const fresh = after.split('\n');
  let start = 0;
  while (start < old.length && old[start] === fresh[start]) start++;
  let end = 0;
  while (end < Math.min(old.length, fresh.length) - start && old.at(-1 - end) === fresh.at(-1 - end)) end++;

  const from = Math.max(0, start - CONTEXT);
  // What follows the last line feed is no line.
  const behind = old.slice(old.length - end, old.length - end + CONTEXT);
  if (end <= CONTEXT && behind.at(-1) === '') behind.pop();
  const lines = [
    ...old.slice(from, start).map((line) => ` ${line}`),
    ...old.slice(start, old.length - end).map((line) => `-${line}`),
    ...fresh.slice(start, fresh.length - end).map((line) => `+${line}`),
    ...behind.map((line) => ` ${line}`),
  ];
  const count = (sign: string) => lines.filter((line) => line[0] === ' ' || line[0] === sign).length;
  const head = `@@ -${from + 1},${count('-')} +${from + 1},${count('+')} @@`;
  return [`--- a/${path}`, `+++ b/${path}`, head, ...lines, ''].join('\n');
}
