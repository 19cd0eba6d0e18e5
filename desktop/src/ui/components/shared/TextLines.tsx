import { memo, useMemo } from 'react';
import { BreakableText } from './BreakableText';
import { useStepwise } from './useStepwise';

const CHUNK_LINES = 200;
const LINE_HEIGHT_PX = 18;

interface ChunkProps {
  text: string;
  lineCount: number;
  isDrawn: boolean;
}

const Chunk = memo(({ text, lineCount, isDrawn }: ChunkProps) => {
  const height = lineCount * LINE_HEIGHT_PX;
  if (!isDrawn) return <div style={{ height }} />;
  return (
    <div style={{ contentVisibility: 'auto', containIntrinsicHeight: `auto ${height}px` }}>
      <BreakableText text={text} />
    </div>
  );
});

/**
 * Lines of text in pieces: the browser lays out only those in sight, and a line that arrives touches only the last
 * one. So ten thousand lines are as light as ten; of a million the last ones come a moment later.
 */
export function TextLines({ lines }: { lines: readonly string[] }) {
  const chunks = useMemo(() => inChunks(lines), [lines]);
  const drawnCount = useStepwise(chunks.length);
  return chunks.map((chunk, index) => <Chunk key={index} {...chunk} isDrawn={index < drawnCount} />);
}

function inChunks(lines: readonly string[]): Omit<ChunkProps, 'isDrawn'>[] {
  const chunks = [];
  for (let from = 0; from < lines.length; from += CHUNK_LINES) {
    const piece = lines.slice(from, from + CHUNK_LINES);
    // A line break at the end of a block takes no room by itself.
    const text = piece.at(-1) === '' ? `${piece.join('\n')}\n` : piece.join('\n');
    chunks.push({ text, lineCount: piece.length });
  }
  return chunks;
}
