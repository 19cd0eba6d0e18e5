const BREAK = /\r\n?|\n/g;

/** A text field knows only one kind of line break. After an edit in it, each line has its own again. */
export function keepLineBreaks(before: string, edited: string): string {
  const breaks = before.match(BREAK) ?? [];
  if (breaks.every((one) => one === '\n')) return edited;
  const old = before.split(BREAK);
  const lines = edited.split('\n');
  const most = Math.min(old.length, lines.length);
  let start = 0;
  while (start < most && old[start] === lines[start]) start++;
  let end = 0;
  while (end < most - start && old.at(-1 - end) === lines.at(-1 - end)) end++;

  const shift = old.length - lines.length;
  const breakAfter = (index: number) =>
    breaks[index < start ? index : index < lines.length - end ? start : index + shift] ?? breaks[0];
  return lines.map((line, index) => (index < lines.length - 1 ? line + breakAfter(index) : line)).join('');
}
