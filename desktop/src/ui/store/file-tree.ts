/** The lazily listed folder trees of agent homes and workspaces. */
import { DIRECTORY_CACHE_TTL_MS } from '../../shared/constants';

/** A node of a tree. `children` is absent until the folder has been listed. */
export interface FileTreeEntry {
  name: string;
  type: 'dir' | 'file';
  size?: number;
  children?: FileTreeEntry[];
  childrenLoading?: boolean;
}

export const ROOT = '.';

export const folderPath = (path: string | undefined): string => path || ROOT;
export const pathSegments = (folder: string): string[] =>
  folder.split('/').filter((segment) => segment && segment !== ROOT);
export const isFresh = (listedAt: number | undefined): boolean =>
  listedAt !== undefined && Date.now() - listedAt < DIRECTORY_CACHE_TTL_MS;

/** The entries of a listing as tree nodes. */
export function treeEntries(files: unknown): FileTreeEntry[] {
  if (!Array.isArray(files)) return [];
  return files.map(({ name, type, size }) => ({
    name,
    type: type === 'directory' || type === 'dir' ? 'dir' : 'file',
    ...(size === undefined ? {} : { size }),
  }));
}

/** A new listing of a folder; what is known of the folders in it stays. */
export function relisted(before: FileTreeEntry[] | null | undefined, entries: FileTreeEntry[]): FileTreeEntry[] {
  const known = new Map(before?.flatMap((entry) => (entry.children ? [[entry.name, entry]] : [])));
  return entries.map((entry) => (entry.type === 'dir' ? { ...known.get(entry.name), ...entry } : entry));
}

/** Changes the folder at a path. A path that leads nowhere gives the very same tree. */
export function updateTreeAtPath<Tree extends FileTreeEntry[] | null>(
  tree: Tree,
  segments: string[],
  change: (folder: FileTreeEntry) => FileTreeEntry,
): Tree {
  const [name, ...rest] = segments;
  const index = tree?.findIndex((entry) => entry.type === 'dir' && entry.name === name) ?? -1;
  if (!tree || index < 0) return tree;
  const entry = tree[index]!;
  const changed = rest.length
    ? withChildren(entry, updateTreeAtPath(entry.children ?? null, rest, change))
    : change(entry);
  return changed === entry ? tree : (tree.with(index, changed) as Tree);
}

const withChildren = (entry: FileTreeEntry, children: FileTreeEntry[] | null): FileTreeEntry =>
  children && children !== entry.children ? { ...entry, children } : entry;

export function findFolder(tree: FileTreeEntry[] | null | undefined, folder: string): FileTreeEntry | undefined {
  let level = tree ?? undefined;
  let found: FileTreeEntry | undefined;
  for (const name of pathSegments(folder)) {
    found = level?.find((entry) => entry.type === 'dir' && entry.name === name);
    if (!found) return undefined;
    level = found.children;
  }
  return found;
}
