/*
 * Checks how updates from local agents become transcript lines, from the raw update to kind,
 * title, status, output and counts of changed lines. The kind and title cases run the whole path
 * through normalizeToolCall and ToolSpecBuilder, while paths, labels, diffs and user text are
 * tested on their functions directly.
 */
import { describe, expect, test } from 'vitest';
import {
  cleanTranscriptUserText,
  dedupePaths,
  formatContextDiff,
  normalizeToolCall,
  patchFilePaths,
  resolveToolKind,
  shortenToolTitlePaths,
  ToolCallRegistry,
  ToolSpecBuilder,
  toolDiffStats,
  toolKindLabel,
  toolOutputPart,
} from '.';

/**
 * The folder ends in a slash to show that shortenToolTitlePaths takes it off before it compares.
 */
const spec = (update: object) =>
  new ToolSpecBuilder().buildToolSpec(normalizeToolCall({ toolCallId: 't', ...update }), { cwd: '/home/u/proj/' });
const text = (content: string) => [{ type: 'content', content: { type: 'text', text: content } }];
const edit = (oldText: string, newText: string, path = 'a.ts') => [{ type: 'diff', path, oldText, newText }];
const lines = (count: number, word = 'l') => Array.from({ length: count }, (_, index) => `${word}${index}`).join('\n');

describe('kind and title', () => {
  // The 61 characters are one more than a command may have, so 57 of them and three dots remain.
  // Title 'x' counts as a fourth path beside a, b and c, which makes two shown and two more.
  test.each<[object, kind: string, title: string]>([
    [{ title: 'Search', kind: 'search', rawInput: { pattern: 'foo' } }, 'search', '"foo"'],
    [{ title: 'read', kind: 'read', rawInput: { file_path: '/home/u/proj/src/a.ts' } }, 'read', 'src/a.ts'],
    [{ title: 'Read b/notes.md', kind: 'read', rawInput: '{"path":"/x/a/notes.md"}' }, 'read', 'notes.md'],
    [{ title: 'Bash', kind: 'bash', rawInput: { command: 'x'.repeat(61) } }, 'execute', `${'x'.repeat(57)}...`],
    [{ title: 'toolu_01Ab-c', rawInput: { command: 'ls' } }, 'execute', 'ls'],
    [{ title: 'apply_patch', kind: 'other', rawInput: { patchText: '*** Add File: a' } }, 'edit', 'apply_patch'],
    [
      { title: 'x', content: [...edit('', 'a', 'a'), ...edit('', 'b', 'b'), ...edit('', 'c', 'c')] },
      'edit',
      'a, b (+2 more)',
    ],
    [{ title: 'WebFetch', rawInput: { url: 'https://example.com' } }, 'fetch', 'https://example.com'],
    [
      { title: 'TodoWrite', rawInput: { todos: [{ status: 'completed' }, { status: 'in_progress' }] } },
      'other',
      'Todo list (1/2 done, 1 active)',
    ],
    [{ title: 'Odd', _meta: { displayKind: 'Think', displayTitle: ' Plan ' } }, 'think', 'Plan'],
  ])('%j', (update, kind, title) => expect(spec(update)).toMatchObject({ kind, title }));

  test('labels and paths', () => {
    expect([undefined, 'command', 'custom_tool'].map(toolKindLabel)).toEqual(['Tool', 'Run', 'Custom tool']);
    // 'SRC/A.TS' falls to the whole path in lower case, 'lib/a.ts' to the bare name 'a.ts'.
    expect(dedupePaths(['src/a.ts (+1 -2)', 'SRC/A.TS', 'lib/a.ts'])).toEqual(['src/a.ts']);
    expect(patchFilePaths('*** Update File: a\n+x\n*** Add File: b\n*** Update File: a')).toEqual(['a', 'b']);
    expect(shortenToolTitlePaths('src/a.ts (+3 -1)', 'read')).toBe('a.ts (+3 -1)');
    expect(shortenToolTitlePaths('src\\a.ts', 'read')).toBe('src\\a.ts');
  });
});

test('an update that comes before its call still counts', () => {
  const calls = new ToolCallRegistry();
  // No call 't' is known yet, so this lands in both maps, and upsert lays it over the later
  // 'pending'.
  calls.merge({ toolCallId: 't', status: 'completed' });
  expect(calls.upsert({ toolCallId: 't', title: 'Read', kind: 'read', status: 'pending' }).status).toBe('completed');
  // An empty kind and null fields must not wipe what is held, while the new input is taken.
  calls.merge({ toolCallId: 't', kind: '', rawInput: { file_path: 'a' } });
  calls.merge({ toolCallId: 't', status: null, rawInput: null });
  expect(calls.get('t')).toMatchObject({
    name: 'Read',
    kind: 'read',
    status: 'completed',
    rawInput: { file_path: 'a' },
  });
  expect(resolveToolKind(calls.get('t')!)).toBe('read');
});

test('short output is shown, long output told', () => {
  expect(toolOutputPart(text('```ts\na\nb\n```'))).toEqual({ outputContent: '    a\n    b' });
  expect(toolOutputPart(text('Tool: Bash'))).toEqual({});
  expect(toolOutputPart(text(lines(15)))).toHaveProperty('outputContent');
  expect(toolOutputPart(text(lines(16)))).toEqual({ outputSummary: '· 16 lines of output' });
  // One line, but one character over the limit of 800, so length alone can turn output into a
  // summary.
  expect(toolOutputPart(text('x'.repeat(801)))).toEqual({ outputSummary: '· 1 line of output' });
  expect(toolOutputPart(edit('', 'a\nb'))).toEqual({ outputContent: '    + a\n    + b' });
  // Numbers stay in their column.
  expect(toolOutputPart(edit(lines(10), lines(10).replace('l8', 'x')))).toEqual({
    outputContent: ['     8   l7', '     9 - l8', '     9 + x', '    10   l9'].join('\n'),
  });
});

test('a change is drawn with its neighbours, changes far apart as pieces', () => {
  expect(formatContextDiff('a\nb\nc\nd\ne\n', 'A\nb\nc\nd\nE\n')).toBe(
    ['1 - a', '1 + A', '2   b', '⋮', '4   d', '5 - e', '5 + E'].join('\n'),
  );
  expect(formatContextDiff('a\nb\nc\nd', 'A\nb\nc\nD').split('\n')).not.toContain('⋮');
  expect(formatContextDiff(lines(201), lines(200))).toBe('');
});

// In the third row b goes and x comes, one each way. Where only the final newline differs the
// result is undefined, not two zeros.
test.each<[string, string, object | undefined]>([
  ['', 'a\nb\n', { added: 3, removed: 0 }],
  ['a\n', 'a\nb\n', { added: 1, removed: 0 }],
  ['a\nb\nc\nd', 'a\nc\nx\nd', { added: 1, removed: 1 }],
  ['a', 'a\n', undefined],
])('changed lines from %j to %j', (before, after, stats) => expect(toolDiffStats(edit(before, after))).toEqual(stats));

// The '## A ' row is 2515 characters long and splits into four parts at '## ', past both limits of
// isSkillPrompt. An opening tag without its end matches no block, so that text stays whole.
test.each([
  ['<system-reminder>x</system-reminder>', ''],
  ['Fix it\n<system-reminder>a\nb</system-reminder>', 'Fix it'],
  ['<command-name>/run</command-name><command-message>run</command-message><command-args>src</command-args>', 'src'],
  ['Look <command-name>/run</command-name><command-args> src </command-args>', 'Look\nsrc'],
  ['<command-name>/model</command-name><command-args>opus</command-args>', ''],
  ['An open <system-reminder> stays', 'An open <system-reminder> stays'],
  ['x Base directory for this skill: y', ''],
  [`${'## A '.repeat(3)}${'x'.repeat(2500)}`, ''],
  ['Ready.', ''],
  ['SONNET[1m]', ''],
  ['ready to go', 'ready to go'],
])('of %j the user wrote %j', (text, own) => expect(cleanTranscriptUserText(text)).toBe(own));
