const BREAK = /\r\n?|\n/g;

/**
 * A text field knows only one kind of line break. After an edit in it, each line has its own again. Where the text has
 * none left, as when all of it was taken out and comes back, the file's count.
 */
export function keepLineBreaks(text: string, edited: string, file: string): string {
  const before = /[\r\n]/.test(text) ? text : file;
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
  // "\r" and "\n" with nothing between them would be one line break.
  const wouldJoin = (index: number) =>
    !lines[index] && breakAfter(index) === '\n' && index > 0 && breakAfter(index - 1) === '\r';
  return lines
    .map((line, index) => (index < lines.length - 1 ? line + (wouldJoin(index) ? '\r\n' : breakAfter(index)) : line))
    .join('');
}
