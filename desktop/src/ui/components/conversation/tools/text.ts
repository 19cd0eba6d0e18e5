/**
 * Pure string helpers that shorten, flatten and quote tool text, cut out a tagged part, or spot
 * Markdown; a quoted field is put on one line before it is truncated.
 */
export const truncateText = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length)}…` : text;

export const onOneLine = (text: string): string => text.trim().replace(/\s+/g, ' ');

export const formatQuotedField = (key: string, value: string, length = 72): string =>
  `${key}="${truncateText(onOneLine(value), length)}"`;

export function extractTagText(text: string, tag: string): string | undefined {
  const start = text.indexOf(`<${tag}>`);
  // For tag `a` found at 0, `from` is 0 + 1 + 2 = 3, just past `<a>`.
  const from = start + tag.length + 2;
  const end = start < 0 ? -1 : text.indexOf(`</${tag}>`, from);
  return end < 0 ? undefined : text.slice(from, end);
}

export const looksLikeMarkdown = (text: string): boolean =>
  /^#{1,6}\s/m.test(text) || /^[ \t]*```[\s\S]*?```/m.test(text);
