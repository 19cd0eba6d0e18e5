import { useMemo } from 'react';
import { TextLines } from './TextLines';

/** A browser takes long to lay out a longer line. */
const LONGEST_LINE = 5000;

/** Lines as they are written; one that is far too long goes on in the next, if it can between two words. */
const linesOf = (text: string): string[] =>
  text.split('\n').flatMap((line) => (line.length <= LONGEST_LINE ? line : (line.match(PIECES) ?? [])));
const PIECES = new RegExp(`.{1,${LONGEST_LINE}}(?:\\s|$)|.{1,${LONGEST_LINE}}`, 'gsu');

/** A text of any length, as it is written; its place wraps the lines. */
export function LongText({ text }: { text: string }) {
  const lines = useMemo(() => linesOf(text), [text]);
  return <TextLines lines={lines} />;
}
