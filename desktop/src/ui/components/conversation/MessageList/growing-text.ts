import type { AssistantEvent } from '../transcript';

/** An answer that is still being written, without the beginnings of marks that would flash up as something else. */
export function withCalmEnd(event: AssistantEvent): AssistantEvent {
  const last = event.contents.at(-1);
  if (last?.type !== 'text' || event.isError) return event;
  return { ...event, contents: event.contents.with(-1, { ...last, text: calmEnd(last.text) }) };
}

/** A lone "-" under a line makes that line a heading; a table begins with its second row. */
const UNDECIDED_LINE = /(^|\n)[ \t]*(?:[-=*+_>#`~]+|\d+[.)]?|\|[^\n]*(?:\n[ \t]*\|[-:| \t]*)?)[ \t]*$/;
const OPEN_LINK = /!?\[([^[\]\n]*)(?:\](?:\([^()\s]*)?)?$/;

export function calmEnd(text: string): string {
  const isInCode = (text.match(/^[ \t]*(?:```|~~~)/gm)?.length ?? 0) % 2 === 1;
  // The end of the code is on its way.
  if (isInCode) return text.replace(/\n[ \t]*(?:`{1,2}|~{1,2})$/, '');
  const start = text.lastIndexOf('\n\n') + 1;
  const calm = closed(text.slice(start).replace(UNDECIDED_LINE, isOpenTable(text.slice(start)) ? '$&' : '$1'));
  return text.slice(0, start) + calm;
}

/** Rows behind the second one belong to a table that is shown already. */
const isOpenTable = (passage: string): boolean => /\n[ \t]*\|[-:| \t]+\n/.test(passage);

/** Ends what has begun: code, strong text and links look like themselves from their first letter on. */
function closed(passage: string): string {
  const line = passage.slice(passage.lastIndexOf('\n') + 1);
  if ((line.match(/`/g)?.length ?? 0) % 2) return line.endsWith('`') ? passage.slice(0, -1) : `${passage}\``;
  const text = passage.replace(OPEN_LINK, '$1');
  if ((line.match(/\*\*/g)?.length ?? 0) % 2 === 0) return text;
  return text.endsWith('**') ? text.slice(0, -2) : `${text.replace(/\*$/, '').trimEnd()}**`;
}
