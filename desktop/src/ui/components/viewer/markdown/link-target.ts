/** On Windows such a path reaches out to another machine as soon as it is looked at. */
export const isNetworkPath = (path: string): boolean => /^[\\/]{2}/.test(path);

/**
 * What a link of a text opens: a web or mail address, or a local path. Nothing for all else, network paths among
 * them.
 */
export function linkTarget(href: string | undefined): string | undefined {
  if (!href) return undefined;
  if (/^(https?|mailto):/i.test(href)) return href;
  // Markdown writes blanks, backslashes and letters of other scripts as percent codes.
  const path = decoded(href).replace(/^file:(?:\/\/(?:localhost)?(?=\/))?/i, '');
  const isWindowsPath = /^\/?[a-z]:[\\/]/i.test(path);
  if (isNetworkPath(path) || (!isWindowsPath && /^[a-z][a-z\d+.-]*:/i.test(path))) return undefined;
  return isWindowsPath ? path.replace(/^\//, '') : path;
}

export function decoded(text: string): string {
  // A path may hold a percent sign of its own.
  return text.replace(/(?:%[\da-f]{2})+/gi, (codes) => {
    const bytes = Uint8Array.from(codes.slice(1).split('%'), (code) => Number.parseInt(code, 16));
    const letters = new TextDecoder().decode(bytes);
    return letters.includes('\ufffd') ? codes : letters;
  });
}
