/** All that a font leaves out or shows as a gap, except what joins letters and emoji. */
const HIDDEN = /(?!\u200c|\u200d|[\ufe00-\ufe0f])[\p{Default_Ignorable_Code_Point}\u007f-\u009f\u2800]/gu;

const writtenOut = (character: string): string => {
  const code = character.codePointAt(0)!.toString(16).padStart(4, '0');
  return code.length > 4 ? `\\u{${code}}` : `\\u${code}`;
};

/** Characters that turn the order of what follows, or can't be seen, are written out. */
export const showHiddenCharacters = (text: string): string => text.replace(HIDDEN, writtenOut);

/** The same for the two that no language needs and that make a text read otherwise than it is copied. */
export const showOverrides = (text: string): string => text.replace(/[\u202d\u202e]/g, writtenOut);
