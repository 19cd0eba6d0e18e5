import { Fragment } from 'react';
import { showOverrides } from '../../lib/hidden-characters';

/** Longer than any word, and short enough to be laid out at once. */
export const LONG_WORD = /(\S{250})(?=\S)/u;

/**
 * Text in which a browser finds places to break even the longest word. Looking for them takes it the square of the word's
 * length where each letter moves the next one ("AAAA…"): minutes for a message that anybody can write.
 */
export const BreakableText = ({ text }: { text: string }) =>
  showOverrides(text)
    .split(LONG_WORD)
    .filter(Boolean)
    .map((piece, index) => (
      <Fragment key={index}>
        {index > 0 && <wbr />}
        {piece}
      </Fragment>
    ));
