/** No real name is longer. */
const LONGEST_NAME = 200;

/** A name that somebody chose, as one line in which no hidden character turns the order of the others. */
export const plainName = (value: string): string =>
  value
    .slice(0, LONGEST_NAME)
    .replace(/\p{Bidi_Control}/gu, '')
    .replace(/\p{Cc}+/gu, ' ');
