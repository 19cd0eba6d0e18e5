/** The files that a tool call names, in its title, its input or its patch. */
import { FILE_TOOL_KINDS, toolKindLabel } from './tool-kinds';

export const normalizePathSeparators = (path: string): string => path.replaceAll('\\', '/');

export const toolPathBaseName = (path: string): string =>
  normalizePathSeparators(path).split('/').filter(Boolean).at(-1) ?? path;

/** Takes a count such as " (+3 -1)" off the end. */
export const stripDiffStatSuffix = (text: string): string => text.replace(/\s*\(\+\d+\s+-\d+\)\s*$/, '').trim();

export function stripToolKindPrefix(kind: string, title: string): string {
  const trimmed = title.trim();
  const prefix = `${toolKindLabel(kind)} `;
  return trimmed.toLowerCase().startsWith(prefix.toLowerCase()) ? trimmed.slice(prefix.length).trim() : trimmed;
}

/** Paths under the working folder without it, any other path by its name alone. */
export function shortenToolTitlePaths(title: string, kind: string, cwd?: string): string {
  const trimmed = title.trim();
  if (!trimmed.includes('/') || !FILE_TOOL_KINDS.has(kind)) return trimmed;
  const tailAt = trimmed.indexOf(' (', 1);
  const head = normalizePathSeparators(tailAt > 0 ? trimmed.slice(0, tailAt) : trimmed);
  const tail = tailAt > 0 ? trimmed.slice(tailAt) : '';
  if (cwd) {
    const prefix = `${normalizePathSeparators(cwd).replace(/\/+$/, '')}/`;
    const paths = head.split(', ').map((path) => (path.startsWith(prefix) ? path.slice(prefix.length) : path));
    if (paths.join(', ') !== head) return paths.join(', ') + tail;
  }
  return toolPathBaseName(head) + tail;
}

export function patchFilePaths(patch: string): string[] {
  const paths = [...patch.matchAll(/^\*\*\* +(?:Update|Add|Delete) +File: +(.+)$/gm)].map((match) => match[1]!.trim());
  return [...new Set(paths)];
}

/** Each file once. The same file comes with and without its folder, so its name alone tells it. */
export function dedupePaths(paths: readonly string[]): string[] {
  const seen = new Set<string>();
  return paths.map(stripDiffStatSuffix).filter((path) => {
    const keys = [normalizePathSeparators(path).toLowerCase(), toolPathBaseName(path).toLowerCase()];
    if (!path || keys.some((key) => seen.has(key))) return false;
    for (const key of keys) seen.add(key);
    return true;
  });
}

export function titlePathCandidates(kind: string, title: string): string[] {
  const text = stripToolKindPrefix(kind, title);
  if (['', kind, toolKindLabel(kind).toLowerCase()].includes(text.toLowerCase())) return [];
  return stripDiffStatSuffix(text)
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);
}
