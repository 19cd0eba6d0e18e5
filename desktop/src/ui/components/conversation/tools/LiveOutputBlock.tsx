import { useMemo, useState } from 'react';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { FoldButton } from './FoldButton';
import {
  compactOutputLines,
  formatCompactLine,
  LIVE_OUTPUT_TAIL_LINES,
  outputLineStats,
  trimBlankLines,
} from './live-output';
import { OutputBlock } from './OutputBlock';

const Chip = ({ text, isError }: { text: string; isError?: boolean }) => (
  <span
    className={mergeClassNames(
      'rounded-full px-1.5 text-xs tabular-nums',
      isError ? 'bg-error/9 text-error' : 'bg-ink-900/5 text-ink-500',
    )}
  >
    {text}
  </span>
);

/** The last lines of a command at work; the earlier ones on request. */
export function LiveOutputBlock({ lines }: { lines: readonly string[] }) {
  const [isOpen, setOpen] = useState(false);
  const { entries, stats } = useMemo(() => {
    const compact = compactOutputLines(trimBlankLines(lines));
    return { entries: compact, stats: outputLineStats(compact) };
  }, [lines]);
  const hiddenCount = Math.max(entries.length - LIVE_OUTPUT_TAIL_LINES, 0);
  const shown = isOpen ? entries : entries.slice(hiddenCount);
  return (
    <div className="flex flex-col items-start gap-1">
      <div className="flex items-center gap-1.5 text-sm text-ink-500">
        Live output
        <Chip text={`${stats.totalLines} lines`} />
        {stats.repeatedLineCount > 0 && <Chip text={`${stats.repeatedLineCount} repeated`} />}
        {stats.errorLineCount > 0 && <Chip text={`${stats.errorLineCount} error-like`} isError />}
      </div>
      {hiddenCount > 0 && (
        <FoldButton isOpen={isOpen} hidden={`${hiddenCount} earlier lines`} onToggle={() => setOpen(!isOpen)} />
      )}
      <div className="w-full">
        <OutputBlock label="Live output" lines={shown.map(formatCompactLine)} follow />
      </div>
    </div>
  );
}
