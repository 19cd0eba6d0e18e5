import { memo } from 'react';
import { mergeClassNames } from '../../shared/mergeClassNames';

const CHUNK_LINES = 200;
const LINE_HEIGHT_PX = 18;

const Chunk = memo(({ text, lineCount }: { text: string; lineCount: number }) => (
  <div style={{ contentVisibility: 'auto', containIntrinsicSize: `auto ${lineCount * LINE_HEIGHT_PX}px` }}>{text}</div>
));

/**
 * Lines of text in pieces: the browser lays out only those in sight, and a line that arrives touches only the last
 * one. So ten thousand lines are as light as ten.
 */
export function TextLines({ lines }: { lines: readonly string[] }) {
  const chunks = [];
  for (let from = 0; from < lines.length; from += CHUNK_LINES) {
    const piece = lines.slice(from, from + CHUNK_LINES);
    // A line break at the end of a block takes no room by itself.
    const text = piece.at(-1) === '' ? `${piece.join('\n')}\n` : piece.join('\n');
    chunks.push(<Chunk key={from} text={text} lineCount={piece.length} />);
  }
  return chunks;
}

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
