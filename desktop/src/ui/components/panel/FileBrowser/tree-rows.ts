import type { FileTreeEntry } from '../../../store/file-tree';

/** One line of a file tree: an entry, or what is to be said about the folder above it. */
export type TreeRow = { path: string; depth: number } & (
  | { entry: FileTreeEntry; isExpanded: boolean }
  | { note: string; isError: boolean }
);

/** The lines of all folders that are open, from the top down. */
export function treeRows(
  entries: readonly FileTreeEntry[],
  expanded: ReadonlySet<string>,
  errorOf: (folder: string) => string | undefined,
  parent = '',
  depth = 0,
): TreeRow[] {
  return entries.flatMap((entry) => {
    const path = parent ? `${parent}/${entry.name}` : entry.name;
    const isExpanded = entry.type === 'dir' && expanded.has(path);
    const row: TreeRow = { path, depth, entry, isExpanded };
    if (!isExpanded) return [row];
    const below = depth + 1;
    const children = treeRows(entry.children ?? [], expanded, errorOf, path, below);
    const error = errorOf(path);
    if (entry.childrenLoading && !entry.children) {
      return [row, { path: `${path}/`, depth: below, note: 'Loading...', isError: false }];
    }
    return error
      ? [row, { path: `${path}/`, depth: below, note: error, isError: true }, ...children]
      : [row, ...children];
  });
}
