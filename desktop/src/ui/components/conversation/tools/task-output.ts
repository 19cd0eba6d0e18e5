/** The answer of a background task: a status line, what it has written, and whether there is more. */
export interface TaskOutputText {
  statusLine: string;
  output?: string;
  more?: string;
}

export function parseTaskOutputText(text: string): TaskOutputText | undefined {
  const [first = '', ...rest] = text.split('\n');
  const statusLine = first.trim();
  if (!statusLine.startsWith('[Task ')) return undefined;
  const moreAt = rest.findIndex((line) => line.startsWith('[More output available.'));
  const part = (lines: string[]) => lines.join('\n').trim() || undefined;
  return moreAt < 0
    ? { statusLine, output: part(rest) }
    : { statusLine, output: part(rest.slice(0, moreAt)), more: part(rest.slice(moreAt)) };
}
