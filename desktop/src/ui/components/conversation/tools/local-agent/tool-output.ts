/** The output of a tool call: itself while it is short, else how long it is. */
import { recordsOf, textOf } from '../../../../../shared/values';
import { formatCount } from '../../../../lib/format';
import { asRecord } from '../values';
import { formatContextDiff } from './line-diff';
import { rememberByList } from './remember';
import type { ToolSpec } from './tool-spec';

/**
 * Both limits include their own value, and output must keep within both to be shown.
 */
export const INLINE_OUTPUT_MAX_LINES = 15;
export const INLINE_OUTPUT_MAX_CHARS = 800;

export function textBlockText(block: unknown): string {
  const record = asRecord(block);
  return record?.type === 'text' ? textOf(record.text) : '';
}

export const indentLines = (text: string, indent: string): string => indent + text.replaceAll('\n', `\n${indent}`);

export function toolDiffItemText(oldText: string, newText: string): string {
  // Empty where there is no old text or no context diff could be made; then the old lines stand
  // whole above the new ones, or the new ones alone.
  const inContext = oldText && formatContextDiff(oldText, newText);
  if (inContext) return inContext;
  const added = indentLines(newText, '+ ');
  return oldText ? `${indentLines(oldText, '- ')}\n${added}` : added;
}

export const toolContentText = (content: unknown): string =>
  recordsOf(content)
    .map((item) => {
      if (item.type === 'content') return textBlockText(item.content);
      return item.type === 'diff' ? toolDiffItemText(textOf(item.oldText), textOf(item.newText)) : '';
    })
    .filter(Boolean)
    .join('\n');

export const outputLineCountText = (text: string): string =>
  `${formatCount(text.split('\n').length, 'line')} of output`;

export const fitsInlineOutput = (text: string): boolean =>
  text.length <= INLINE_OUTPUT_MAX_CHARS && text.split('\n').length <= INLINE_OUTPUT_MAX_LINES;

/** The first line keeps its indent, so that it stands in line with the others. */
const withoutBlankEdges = (text: string): string => text.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd();

export function unwrapCodeFence(text: string): string {
  // A fence is taken off only where the text starts and ends with it; one amid other text stays.
  const inner = /^```[^\n]*\n([\s\S]*)\n```$/.exec(text.trim())?.[1];
  return inner === undefined ? text : withoutBlankEdges(inner);
}

/**
 * Remembered by the content list itself, so a list changed in place would keep its old answer;
 * updates must bring a new one. Content that is no list gives undefined, which adds nothing when
 * buildToolSpec spreads it.
 */
export const toolOutputPart = rememberByList((content): Pick<ToolSpec, 'outputContent' | 'outputSummary'> => {
  const output = withoutBlankEdges(unwrapCodeFence(toolContentText(content)));
  // Output that only names a tool, such as 'Tool: Bash', tells nothing new.
  if (!output || /^\s*tool:\s*\S+$/i.test(output)) return {};
  return fitsInlineOutput(output)
    ? { outputContent: indentLines(output, '    ') }
    : { outputSummary: `· ${outputLineCountText(output)}` };
});
