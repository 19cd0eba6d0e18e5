/*
 * Checks how diff text becomes typed, numbered lines, and what is derived from it: change counts,
 * whether it makes a new file, and a path's extension.
 */
import { expect, test } from 'vitest';
import { diffLineStats, makesFile, parseUnifiedDiff, pathExtension } from './unified-diff';

const rows = (text: string) =>
  parseUnifiedDiff(text).map(({ type, content, oldLine, newLine }) => [type[0], oldLine, newLine, content]);

test('lines carry the numbers of their own side', () => {
  // Starting at 10 and 12, a kept line advances both sides and a deleted one only the old, so the
  // empty line after it is 12 and 13.
  const diff = '--- a/x\n+++ b/x\n@@ -10,3 +12,2 @@ where\n keep\n-gone\n\n\\ No newline at end of file\n';
  expect(rows(diff)).toEqual([
    ['c', 10, 12, 'keep'],
    ['d', 11, undefined, 'gone'],
    ['c', 12, 13, ''],
    ['s', undefined, undefined, '\\ No newline at end of file'],
  ]);
});

test('a changed line that looks like a file header is shown and counted', () => {
  // The first hunk announces two lines per side. Until these are used up, a leading --- or +++ is
  // a change; after them it is a header again.
  const diff =
    '--- a/x.sql\n+++ b/x.sql\n@@ -1,2 +1,2 @@\n--- drop nothing\n+++ counter;\n same\n--- a/y\n+++ b/y\n@@ -1 +1 @@\n-a\n+b\n';
  expect(rows(diff).map(([type, , , content]) => `${type} ${content}`)).toEqual([
    'd -- drop nothing',
    'a ++ counter;',
    'c same',
    'd a',
    'a b',
  ]);
  expect(diffLineStats(diff)).toEqual({ additions: 2, deletions: 2 });
});

test('a text without hunks has no headers among its lines', () => {
  expect(rows('--- a\n+++ b\n+new')).toEqual([['a', undefined, 0, 'new']]);
  expect(parseUnifiedDiff('--- a\n+++ b\n')).toEqual([]);
});

// Adding lines alone isn't enough: the third case has no old lines either, but its old side stands
// at 5.
test.each([
  ['--- /dev/null\n+++ b/x\n@@ -0,0 +1 @@\n+a', true],
  ['+a\n+b', true],
  ['@@ -5,0 +6,2 @@\n+a\n+b', false],
  ['@@ -1,2 +1,3 @@\n a\n+b\n c', false],
  ['@@ -1 +1 @@\n-a\n+b', false],
])('%j makes a file: %s', (diff, expected) => expect(makesFile(diff, parseUnifiedDiff(diff))).toBe(expected));

test('endings', () => {
  // Case is kept, and a dot in a folder's name doesn't count.
  expect(['a.b/c.Test.TS', 'a.b/Makefile', 'C:\\x.md'].map(pathExtension)).toEqual(['TS', '', 'md']);
});
