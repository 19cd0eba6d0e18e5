/*
 * Draws one row of the file tree as a button. The row holds no state: whether it is open, selected
 * or reached by Tab comes from the parent, and a press is reported back with the row's path. A
 * folder is toggled and any other entry selected, by click as well as by key.
 */
import { Braces, File, FileText, Folder } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import type { FileTreeEntry } from '../../../store/file-tree';
import { mergeClassNames } from '../../shared/mergeClassNames';

/**
 * The button fills its container and sets no height itself, so whoever places the rows has to give
 * them this one.
 */
export const TREE_ROW_HEIGHT = 24;

interface FileTreeNodeProps {
  entry: FileTreeEntry;
  path: string;
  depth: number;
  isExpanded: boolean;
  isSelected: boolean;
  /**
   * Rows without it get a tabIndex of -1: Tab passes over them, but they can still be focused by
   * script or click.
   */
  isTabStop: boolean;
  onSelect: (path: string) => void;
  /**
   * `wasExpanded` is the state before the press, so true means that the folder is to be closed.
   */
  onToggle: (path: string, entry: FileTreeEntry, wasExpanded: boolean) => void;
}

export function FileTreeNode(props: FileTreeNodeProps) {
  const { entry, path, depth, isExpanded, isSelected, isTabStop, onSelect, onToggle } = props;
  const isFolder = entry.type === 'dir';
  const press = () => (isFolder ? onToggle(path, entry, isExpanded) : onSelect(path));
  const foldByKey = ({ key }: KeyboardEvent) => {
    // Right only opens and Left only closes. On a folder already in that state, or on a file, the
    // key does nothing here and still bubbles to the elements above.
    if (isFolder && key === (isExpanded ? 'ArrowLeft' : 'ArrowRight')) press();
  };
  // Each level indents by 14 px after a base of 8, so depth 2 begins at 36 px. Only folders carry
  // aria-expanded, as on a file it would announce something to open.
  return (
    <button
      type="button"
      tabIndex={isTabStop ? undefined : -1}
      aria-expanded={isFolder ? isExpanded : undefined}
      aria-current={isSelected ? 'true' : undefined}
      onClick={press}
      onKeyDown={foldByKey}
      style={{ paddingLeft: depth * 14 + 8 }}
      className={mergeClassNames(
        'flex size-full items-center gap-1.5 pr-2 text-left text-sm text-ink-700 -outline-offset-2',
        isSelected ? 'bg-surface-tertiary text-ink-900' : 'hover:bg-surface-secondary',
      )}
    >
      <span aria-hidden="true" className="w-3 shrink-0 text-center text-ink-400">
        {isFolder && (isExpanded ? '▾' : '▸')}
      </span>
      <FileTreeIcon name={entry.name} type={entry.type} />
      <span className="min-w-0 truncate" title={entry.name}>
        {showHiddenCharacters(entry.name)}
      </span>
      {!isFolder && entry.size !== undefined && (
        <span className="ml-auto shrink-0 pl-2 text-xs text-ink-500 tabular-nums">{shortSize(entry.size)}</span>
      )}
    </button>
  );
}

function FileTreeIcon({ name, type }: Pick<FileTreeEntry, 'name' | 'type'>) {
  // The type is asked first, so a folder named `data.json` still gets the folder icon. The endings
  // are case-sensitive: `README.MD` gets the plain one.
  const Icon = type === 'dir' ? Folder : name.endsWith('.json') ? Braces : name.endsWith('.md') ? FileText : File;
  return <Icon size={13} className="shrink-0 text-ink-500" aria-hidden="true" />;
}

/**
 * 1023 gives 1023B, 1024 gives 1.0K and 1536 gives 1.5K. K is the largest unit, so 1048576 reads
 * 1024.0K.
 */
const shortSize = (bytes: number): string => (bytes < 1024 ? `${bytes}B` : `${(bytes / 1024).toFixed(1)}K`);
