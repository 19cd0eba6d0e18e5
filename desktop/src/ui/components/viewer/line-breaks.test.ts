/*
 * Checks that an edit made with "\n" alone gives back the line breaks the text had before, also
 * when breaks of several kinds are mixed.
 */
import { expect, test } from 'vitest';
import { keepLineBreaks } from './line-breaks';

test.each([
  ['a line changes', 'a\nb\r\nc\n', 'a\nbx\nc\n', 'a\nbx\r\nc\n'],
  ['a line is broken', 'a\nbc\r\nd\n', 'a\nb\nc\nd\n', 'a\nb\r\nc\r\nd\n'],
  ['lines go', 'a\r\nb\nc\rd', 'a\nd', 'a\r\nd'],
  ['lines come at the end', 'a\r\nb', 'a\nb\nc\n', 'a\r\nb\r\nc\r\n'],
  ['an empty line comes between two kinds', 'a\rb\nc', 'a\n\nb\nc', 'a\r\r\nb\nc'],
  ['nothing is left', 'a\r\nb', '', ''],
])('when %s, the others keep their line breaks', (_what, before, edited, after) =>
  expect(keepLineBreaks(before, edited, before)).toBe(after),
);

test('what was taken out and comes back has the line breaks of the file', () => {
  // The "x" has no line break left, so the second call must take them from its third argument.
  const file = 'a\r\nb\nc';
  expect(keepLineBreaks(keepLineBreaks(file, 'x', file), 'a\nb\nc', file)).toBe(file);
});
