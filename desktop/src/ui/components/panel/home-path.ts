/** Writes a path from the user's home folder on. */
export function homeRelativePath(path: string | null, home: string | null): string {
  if (!path || !home || !path.startsWith(home)) return path ?? '';
  const rest = path.slice(home.length);
  return !rest || /^[/\\]/.test(rest) ? `~${rest}` : path;
}

/** The same for a path of another computer, whose home folder shows by its place alone. */
export const abbreviateHomeFolder = (path: string): string => path.replace(/^\/(Users|home)\/[^/]+(?=\/|$)/, '~');
