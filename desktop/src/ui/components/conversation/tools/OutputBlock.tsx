import { mergeClassNames } from '../../shared/mergeClassNames';
import { TextLines } from '../../shared/TextLines';

interface OutputBlockProps {
  /** Names the block for those who reach it by keyboard to scroll. */
  label: string;
  lines: readonly string[];
  /** Stays at its end while lines arrive, unless the user has scrolled up. */
  follow?: boolean;
  size?: 'small' | 'medium' | 'large';
  tone?: 'plain' | 'error';
}

const HEIGHTS = { small: 'max-h-40', medium: 'max-h-48', large: 'max-h-64' };

/** What a program wrote: monospace, line breaks kept, scrolling in itself. */
export function OutputBlock({ label, lines, follow, size = 'large', tone = 'plain' }: OutputBlockProps) {
  return (
    <figure
      aria-label={label}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: without it the keyboard could not scroll the block
      tabIndex={0}
      className={mergeClassNames(
        'flex overflow-y-auto rounded-md bg-ink-900/4 px-2.5 py-1.5 font-mono text-sm/[18px] break-words whitespace-pre-wrap',
        // Turned round, the browser itself holds the end of the text in place.
        follow ? 'flex-col-reverse' : 'flex-col fade-rest',
        HEIGHTS[size],
        tone === 'error' ? 'text-error' : 'text-ink-700',
      )}
    >
      <div className="min-w-0 [overflow-wrap:anywhere]">
        <TextLines lines={lines} />
      </div>
    </figure>
  );
}
