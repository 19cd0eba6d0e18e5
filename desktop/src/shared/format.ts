/** What a person reads of a message that came in through a channel: the text without its envelope. */

/** Removes the tags and keeps what stands between them. Long blank runs are looked at once, not from each blank on. */
export const removeReminderTags = (text: string): string =>
  text
    .replace(/<system-reminder>\s*/g, '')
    .replace(/(?<!\s)\s*<\/system-reminder>/g, '')
    .trim();

export function extractChannelDisplayText(message: string): string {
  const text = removeReminderTags(message);
  const marker = /\[new messages?\]\s*\n/i.exec(text);
  if (!marker) return stripChannelHeaders(text);
  const body = text.slice(marker.index + marker[0].length).trim();
  const [, ...lines] = body.split('\n');
  if (lines.length === 0) return body;
  return lines
    .map((line) => line.replace(/^\s{2}/, ''))
    .join('\n')
    .trim();
}

/** Drops the bracketed lines at the top. */
export function stripChannelHeaders(text: string): string {
  const lines = text.split('\n');
  const first = lines.findIndex((line) => !/^\[.+\]\s*$/.test(line));
  return first < 0 ? '' : lines.slice(first).join('\n').trim();
}
