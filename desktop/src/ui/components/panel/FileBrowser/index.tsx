/*
 * Draws a folder tree above a viewer for the file that is picked in it. The parent owns the
 * listing and the file contents; the set of open folders and the selected path are kept here. A
 * click on a file stores its path and calls onSelect, and the body then shows whatever `files`
 * holds under that path, so the content arrives by a later render. Opening a folder calls onList
 * in the same way, and new entries come back through `tree`. A file whose text holds a null
 * character takes a second way and is read again through readWhole, if there is one.
 */
import { Monitor } from 'lucide-react';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { fileBaseName } from '../../../lib/format';
import { useReading } from '../../../lib/useReading';
import type { ViewerFile } from '../../../services/web-file-service';
import { type FileTreeEntry, ROOT } from '../../../store/file-tree';
import type { AdHocFileTab } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';
import { EmptyState } from '../../shared/EmptyState';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { PathText } from '../../shared/PathText';
import { RowWindow } from '../../sidebar/RowWindow';
import { CentredSpinner } from '../../viewer/CentredSpinner';
import { renderFileViewer } from '../../viewer/render-file-viewer';
import { FileLoadError, ViewerNotice } from '../../viewer/ViewerNotice';
import { FileTreeNode, TREE_ROW_HEIGHT } from './FileTreeNode';
import { treeRows } from './tree-rows';

/**
 * What is known of one file. FileBody looks at the error first, then at the content and at
 * `loading` last, so a file that is read anew stays on screen as long as its old content is kept.
 */
export interface BrowsedFile {
  content?: string | null;
  mimeType?: string;
  loading: boolean;
  error?: string | null;
}

export interface FileBrowserProps {
  /** Null until the top folder has been listed. */
  tree: FileTreeEntry[] | null;
  /** Why a folder could not be listed, by its path ("." is the top). */
  errorOf: (folder: string) => string | undefined;
  machineName: string;
  rootPath: string;
  rootPathTitle?: string;
  /**
   * Looked up by the same full path that onSelect is given. A selected path without an entry
   * leaves the body blank.
   */
  files: Readonly<Record<string, BrowsedFile>>;
  /** Reads a file that is more than text. */
  readWhole?: (path: string) => Promise<ViewerFile>;
  onSelect: (path: string) => void;
  /** Another one means that files may have come or gone; it is called with the folders that are open. */
  refresh?: (open: string[]) => void;
  /** A folder is opened; what is known of its entries may be old. */
  onList: (folder: string) => void;
}

/** The folders of one place above the file that is chosen in them. */
export function FileBrowser(props: FileBrowserProps) {
  const { tree, errorOf, machineName, rootPath, rootPathTitle, files, readWhole, onSelect, refresh, onList } = props;
  // Full paths such as "src/lib", built as in treeRows. A folder stays in the set when its parent
  // is closed, so it is open again as soon as the parent is.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const [selected, setSelected] = useState<string | null>(null);
  // Built again only when one of the three is another value: a new folder error shows up only
  // together with another errorOf or another tree. A tree that is still null gives no rows, and
  // TopNote takes the place of the list.
  const rows = useMemo(() => treeRows(tree ?? [], expanded, errorOf), [tree, expanded, errorOf]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is opened later is listed then.
  useEffect(() => refresh?.(rows.flatMap((row) => ('entry' in row && row.isExpanded ? row.path : []))), [refresh]);

  const toggle = (path: string, entry: FileTreeEntry, wasExpanded: boolean) => {
    // A copy, because React ignores a state that is the same object, and the memo for the rows
    // compares by identity too.
    const next = new Set(expanded);
    // `delete` returns false for a path that was not in the set, so one call closes an open folder
    // or tells that a closed one has to be added.
    if (!next.delete(path)) next.add(path);
    setExpanded(next);
    // Closing asks for nothing. Opening asks even if entries are already known, but not while a
    // listing of this folder is under way.
    if (!wasExpanded && !entry.childrenLoading) onList(path);
  };
  // A second click on the selected file changes no state here, but the parent still hears of it
  // through onSelect.
  const select = (path: string) => {
    setSelected(path);
    onSelect(path);
  };

  return (
    <div className="flex h-full min-w-0 flex-col">
      <header className="flex flex-none items-center gap-2 border-b border-line px-3 py-2">
        <Monitor size={14} className="shrink-0 text-ink-500" aria-hidden="true" />
        <div className="min-w-0">
          <p className="truncate text-ink-800" title={machineName}>
            {machineName}
          </p>
          {rootPath && (
            <div className="text-sm text-ink-500">
              <PathText path={rootPath} title={rootPathTitle} />
            </div>
          )}
        </div>
      </header>
      <div className="flex max-h-2/5 flex-none flex-col border-b border-line py-1">
        {rows.length ? (
          <RowWindow
            items={rows}
            keyOf={({ path }) => path}
            rowHeight={TREE_ROW_HEIGHT}
            label="Files"
            currentKey={selected}
          >
            {(row, isTabStop) =>
              'entry' in row ? (
                <FileTreeNode
                  {...row}
                  isSelected={row.path === selected}
                  isTabStop={isTabStop}
                  onSelect={select}
                  onToggle={toggle}
                />
              ) : (
                <Note isError={row.isError} indent={row.depth * 14 + 24}>
                  {row.note}
                </Note>
              )
            }
          </RowWindow>
        ) : (
          <TopNote isListed={tree !== null} error={errorOf(ROOT)} onRetry={() => onList(ROOT)} />
        )}
      </div>
      <div className="min-h-0 flex-1 bg-ground">
        {selected === null ? (
          <EmptyState fill title="Click a file to view" />
        ) : (
          <FileBody path={selected} file={files[selected]} readWhole={readWhole} />
        )}
      </div>
    </div>
  );
}

interface TopNoteProps {
  /**
   * True as soon as there is a tree, even an empty one.
   */
  isListed: boolean;
  error: string | undefined;
  onRetry: () => void;
}

/**
 * Stands where the rows would be. A top folder that was listed and is empty reads "No files
 * found", even if an error is known as well. Before that it shows the error with a button that
 * lists the top again, or "Loading..." while there is no error.
 */
function TopNote({ isListed, error, onRetry }: TopNoteProps) {
  const hasFailed = !isListed && error !== undefined;
  return (
    <>
      <Note isError={hasFailed} indent={12}>
        {isListed ? 'No files found' : (error ?? 'Loading...')}
      </Note>
      {hasFailed && (
        <Button variant="secondary" size="sm" onClick={onRetry} className="mx-3 my-1 self-start">
          Retry
        </Button>
      )}
    </>
  );
}

/**
 * One line of text among the rows or in their place. A long error is cut off by the truncation, so
 * its full text is the title as well. The indent is in pixels: a note at depth 2 gets 2 * 14 + 24
 * = 52.
 */
const Note = ({ isError, indent, children }: { isError: boolean; indent: number; children: string }) => (
  <p
    role="status"
    title={isError ? children : undefined}
    style={{ paddingLeft: indent }}
    className={mergeClassNames('truncate pr-2 text-sm/6', isError ? 'text-error' : 'text-ink-500')}
  >
    {children}
  </p>
);

interface FileBodyProps {
  path: string;
  file: BrowsedFile | undefined;
  readWhole: FileBrowserProps['readWhole'];
}

function FileBody({ path, file, readWhole }: FileBodyProps) {
  if (file?.error) return <FileLoadError error={file.error} />;
  // `== null` covers a missing entry, undefined and null alike. An empty file has '' as its
  // content and goes on to the viewer.
  if (file?.content == null) return file?.loading ? <CentredSpinner /> : null;
  // The ending is compared with its case: "notes.md" opens as a preview, "notes.MD" as code.
  const isMarkdown = path.endsWith('.md');
  // These places give every file as text; one with such a character is none.
  if (file.content.includes('\0')) {
    if (!readWhole) return <ViewerNotice title="Unable to display this file type" detail={path} />;
    return <WholeFile path={path} text={file.content} readWhole={readWhole} />;
  }
  // What follows the spread wins over tabOf, whose viewMode of 'preview' becomes 'code' for
  // everything but Markdown.
  return renderFileViewer({
    ...tabOf(path),
    content: file.content,
    mimeType: isMarkdown ? 'text/markdown' : 'text/plain',
    encoding: 'utf8',
    viewMode: isMarkdown ? 'preview' : 'code',
  });
}

interface WholeFileProps {
  path: string;
  /** What it looks like as text: another one means that the file has changed. */
  text: string;
  /**
   * Required here, since FileBody has already dealt with the case that there is none.
   */
  readWhole: (path: string) => Promise<ViewerFile>;
}

/** A picture, a table and the like. */
function WholeFile({ path, text, readWhole }: WholeFileProps) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed file is read again
  const read = useCallback(() => readWhole(path), [readWhole, path, text]);
  // `text` is not used inside the callback. It is among the dependencies only to make the callback
  // another one when the file has changed.
  const { value, error } = useReading(read, 'Failed to read file');
  if (error) return <FileLoadError error={error} />;
  // The fields that were read stand after those of tabOf and replace them where both have one.
  return value ? renderFileViewer({ ...tabOf(path), ...value }) : <CentredSpinner />;
}

/**
 * A tab made up for the viewer, though none is open in the panel. Its id rests on the path alone,
 * so it stays the same when the content changes. `loading` is false because both callers already
 * hold the content.
 */
const tabOf = (path: string): AdHocFileTab => ({
  id: `file:${path}`,
  type: 'file',
  path,
  title: fileBaseName(path),
  loading: false,
  viewMode: 'preview',
});
