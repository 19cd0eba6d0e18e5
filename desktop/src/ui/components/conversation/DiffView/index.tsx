/*
 * Shows one file's unified diff as a card, with name, extension and change counts above a
 * scrolling list of lines. The text is parsed once into chunks, counts and a gutter width, and
 * rendering works from that result alone. Chunks let the browser skip the lines that are out of
 * view, which keeps long diffs cheap.
 */
import { memo, useMemo } from 'react';
import { fileBaseName } from '../../../lib/format';
import { DiffLine } from './DiffLine';
import { countChanges, makesFile, parseUnifiedDiff, pathExtension, type UnifiedDiffLine } from './unified-diff';

export { DiffLine } from './DiffLine';
export { diffLineStats, parseUnifiedDiff, pathExtension, type UnifiedDiffLine } from './unified-diff';

interface DiffViewProps {
  path: string;
  unifiedDiff: string;
}

const CHUNK_LINES = 100;
/**
 * Must match the line height in the figure's and DiffLine's classes, as the height of unrendered
 * chunks is reckoned from it: 100 lines take up 1800 px. Wrapped lines are taller, so it is an
 * estimate until a chunk has been rendered.
 */
const LINE_HEIGHT_PX = 18;

function readDiff(unifiedDiff: string) {
  const lines = parseUnifiedDiff(unifiedDiff);
  // Lines may lack a number on either side, which counts as 0 here, so an empty diff gives 0 as
  // well.
  const largest = lines.reduce((most, { oldLine = 0, newLine = 0 }) => Math.max(most, oldLine, newLine), 0);
  const chunks: UnifiedDiffLine[][] = [];
  // 250 lines become chunks of 100, 100 and 50; no lines give no chunks, which the view takes as
  // nothing to display.
  for (let from = 0; from < lines.length; from += CHUNK_LINES) chunks.push(lines.slice(from, from + CHUNK_LINES));
  // The gutter is as wide as the longest number but at least 2 characters, so a largest number of
  // 7 gives 2 and 1234 gives 4. All lines share it, which keeps their text aligned.
  return {
    chunks,
    ...countChanges(lines),
    isNewFile: makesFile(unifiedDiff, lines),
    gutterWidth: Math.max(String(largest).length, 2),
  };
}

const Badge = ({ text }: { text: string }) => (
  <span className="shrink-0 rounded-xs bg-ink-900/5 px-1.5 text-xs text-ink-500">{text}</span>
);

/** The changes of one file. */
export const DiffView = memo(({ path, unifiedDiff }: DiffViewProps) => {
  // Depends on the diff text alone, so a new path doesn't parse it again.
  const { chunks, additions, deletions, isNewFile, gutterWidth } = useMemo(() => readDiff(unifiedDiff), [unifiedDiff]);
  if (!chunks.length || !unifiedDiff) return <p className="text-base text-ink-500">No changes to display</p>;
  const extension = pathExtension(path);
  const name = fileBaseName(path);
  return (
    <div className="overflow-hidden rounded-lg border border-line bg-panel-card">
      <div className="flex h-8 items-center gap-2 border-b border-line px-2.5 text-sm">
        <span className="truncate font-medium text-ink-800" title={path}>
          {name}
        </span>
        {extension && <Badge text={extension} />}
        <span className="ml-auto flex shrink-0 items-center gap-2 tabular-nums">
          {additions > 0 && <span className="text-success">+{additions}</span>}
          {deletions > 0 && <span className="text-error">-{deletions}</span>}
          {isNewFile && <Badge text="new file" />}
        </span>
      </div>
      <figure
        aria-label={`Changes of ${name}`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without it the keyboard could not scroll the lines
        tabIndex={0}
        className="max-h-80 fade-rest overflow-y-auto py-1 font-mono text-sm/[18px] whitespace-pre-wrap text-ink-800 -outline-offset-2 [overflow-wrap:anywhere]"
      >
        {chunks.map((lines, index) => (
          <div
            key={index}
            style={{ contentVisibility: 'auto', containIntrinsicSize: `auto ${lines.length * LINE_HEIGHT_PX}px` }}
          >
            {lines.map((line, row) => (
              <DiffLine key={row} line={line} gutterWidth={gutterWidth} />
            ))}
          </div>
        ))}
      </figure>
    </div>
  );
});
