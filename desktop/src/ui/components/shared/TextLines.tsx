import { memo } from 'react';
import { BreakableText } from './BreakableText';

const CHUNK_LINES = 200;
const LINE_HEIGHT_PX = 18;

const Chunk = memo(({ text, lineCount }: { text: string; lineCount: number }) => (
  <div style={{ contentVisibility: 'auto', containIntrinsicHeight: `auto ${lineCount * LINE_HEIGHT_PX}px` }}>
    <BreakableText text={text} />
  </div>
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
