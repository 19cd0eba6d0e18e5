/*
 * Renders tool results to static markup and compares the text left after the tags are removed,
 * then checks the sentences built for window actions. Block tags turn into `|`, so an expectation
 * such as `fine|` also proves that a block ends there. Static rendering runs no effects and takes
 * no clicks, so folded output is tested in its first, closed state.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { LiveOutputBlock } from './LiveOutputBlock';
import { ToolResultBody, type ToolResultBodyProps } from './ToolResultBody';
import { describeUiControlAction, describeUiPanelAction } from './ui-actions';

/** What a reader sees, block by block. */
const textOf = (markup: string) =>
  markup
    .replace(/<\/?(div|p|figure|button|li|ul)\b[^>]*>/g, '|')
    .replace(/<[^>]+>/g, '')
    .replaceAll('&quot;', '"')
    .replaceAll('&lt;', '<')
    .replace(/\|+/g, '|');
/**
 * Starts from an empty result without error, so a case names just the props it is about; they are
 * spread last and override these.
 */
const result = (props: Partial<ToolResultBodyProps>) =>
  textOf(renderToStaticMarkup(<ToolResultBody content="" isError={false} {...props} />));
const shownAs = (output: object) => ({ tool_activity: { version: 1, kind: 'command', title: 'Run', output } });

test('live output shows its last lines and counts the rest', () => {
  // Ten entries less the blank first and last make 8 lines. The five `wait` hold 4 repeats and
  // fold into one row, which is the 1 earlier line above the last three.
  const lines = ['', 'wait', 'wait', 'wait', 'wait', 'wait', 'Traceback of it', 'a', 'b', ' '];
  const text = textOf(renderToStaticMarkup(<LiveOutputBlock lines={lines} />));
  for (const part of ['8 lines', '4 repeated', '1 error-like', 'Show 1 earlier lines', 'Traceback of it\na\nb']) {
    expect(text).toContain(part);
  }
  // Two equal lines become one row with a count, so nothing is hidden and no button appears.
  const repeated = textOf(renderToStaticMarkup(<LiveOutputBlock lines={['wait', 'wait']} />));
  expect(repeated).toContain('wait  ×2');
  expect(repeated).not.toContain('Show');
});

// A row holds the case's name, its props, the parts that must be seen and the parts that must not.
// In the outside tool's row `Tool:` must be absent because the input names no tool, and `s#t`
// because the arguments are redacted before display.
test.each<[string, Partial<ToolResultBodyProps>, string[], string[]]>([
  ['a long text', { content: 'a\nb\nc\nd' }, ['a\nb\nc', 'Show 1 more lines'], ['d|']],
  [
    'an error, whole',
    { content: 'x <tool_use_error>1\n2\n3\n4</tool_use_error> y', isError: true, toolName: 'KillShell' },
    ['1\n2\n3\n4'],
    ['x', 'Show'],
  ],
  [
    'a command',
    { content: 'raw', display: shownAs({ format: 'command', stdout: 'fine\n', stderr: 'odd', exit_code: 0 }) },
    ['fine|', 'stderr', 'odd', 'exit 0'],
    ['raw'],
  ],
  [
    'a command of which only the text is known',
    { content: 'no shell', isError: true, display: shownAs({ format: 'command' }) },
    ['no shell'],
    [],
  ],
  [
    'an edited file',
    { content: 'Edited', resultType: 'file_edit', path: 'a/b.ts', unifiedDiff: '@@ -1 +1 @@\n-a\n+b' },
    ['b.ts', '+1', '-1'],
    ['Edited'],
  ],
  [
    'a task list',
    { toolName: 'TodoWrite', toolInput: { items: [{ subject: 'One', status: 'completed' }, {}] } },
    ['Updated task list', '[x] One', '[ ] Task 2'],
    [],
  ],
  [
    'an outside tool, without the password it was given',
    { toolName: 'MCP', content: 'done', toolInput: { server: 'db', args: { uri: 'db://u:s#t@h' } } },
    ['Server: db', '"uri": "db://u@h"', 'Result:', 'done'],
    ['Tool:', 's#t'],
  ],
  [
    'a background task',
    { toolName: 'TaskOutput', content: '[Task 1 running]\n\nline\n[More output available. Ask]\nagain' },
    ['[Task 1 running]|', 'line|', '[More output available. Ask]\nagain'],
    [],
  ],
  ['a broken record', { toolName: 'Git', content: '{"a": ' }, ['History search', '{"a": '], []],
])('shows %s', (_name, props, seen, unseen) => {
  const text = result(props);
  for (const part of seen) expect(text).toContain(part);
  for (const part of unseen) expect(text).not.toContain(part);
});

test('what an agent did to the window is told in words', () => {
  const size = { title: 'Captured app window screenshot', details: ['Size: 8 × 6'] };
  // The size comes from the `data` member of the JSON result, not from the action's input.
  expect(describeUiControlAction({ action: 'screenshot', scope: 'full' }, '{"data":{"width":8,"height":6}}')).toEqual(
    size,
  );
  const read = describeUiControlAction({ action: 'read_elements', scope: 'panel' }, '{"data":{"elements":[1]}}');
  expect(read.title).toBe('Read 1 interactive element in the right panel');
  // Neither a null input nor a text that isn't JSON throws: the action falls to the default title
  // and the scope to `UI`.
  expect(describeUiControlAction(null, 'no').title).toBe('Completed UI action in the UI');
  const added = { title: 'Added "Plan" to the right panel', details: ['Type: file'] };
  // With neither `tab_name` nor `label` directly in `args`, the name is taken from the nested
  // `tab`.
  expect(describeUiPanelAction({ action: 'add_tab', args: { tab: { label: 'Plan', type: 'file' } } })).toEqual(added);
  // The entries aren't looked into; the length of the list alone gives the 2.
  expect(describeUiPanelAction({ action: 'set_tabs', args: { tabs: [1, 2] } }).title).toBe('Opened 2 panel tabs');
});
