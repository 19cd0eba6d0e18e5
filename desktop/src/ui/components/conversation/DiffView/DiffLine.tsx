import { mergeClassNames } from '../../shared/mergeClassNames';
import type { UnifiedDiffLine } from './unified-diff';

const LOOKS = {
  addition: { mark: '+', className: 'bg-success/10 before:text-success' },
  deletion: { mark: '-', className: 'bg-error/9 before:text-error' },
  context: { mark: ' ', className: 'before:text-ink-500' },
  special: { mark: ' ', className: 'text-ink-500 italic' },
};

interface DiffLineProps {
  line: UnifiedDiffLine;
  /** Characters that the longest line number has. */
  gutterWidth: number;
}

/** Number and mark stand outside the text, so that copied lines are just the file's. */
export function DiffLine({ line, gutterWidth }: DiffLineProps) {
  const { mark, className } = LOOKS[line.type];
  const number = String(line.newLine ?? line.oldLine ?? '').padStart(gutterWidth);
  return (
    <div
      data-gutter={`${number} ${mark}`}
      style={{ paddingLeft: `${gutterWidth + 4}ch` }}
      className={mergeClassNames(
        'relative min-h-[18px] pr-2 before:absolute before:left-[1ch] before:whitespace-pre before:content-[attr(data-gutter)]',
        className,
      )}
    >
      {line.content}
    </div>
  );
}
