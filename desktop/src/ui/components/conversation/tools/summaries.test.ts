/*
 * Checks the short text beside a tool's name for one input after another, with the limits at which
 * text is cut. Each row names the tool, its input and the expected summary, and a fourth value
 * stands for the display data where the row has any. Undefined means that there is no summary.
 */
import { expect, test } from 'vitest';
import { shortenSqlStatement, summarizeToolInput } from './summaries';

/**
 * Longer than the 30 and 50 characters that Skill and Grag allow, and just as long as one member
 * of an unknown tool may be.
 */
const long = 'x'.repeat(60);

test.each<[tool: string, input: unknown, summary: string | undefined, display?: unknown]>([
  ['Bash', { command: ' npm   test ' }, 'npm test'],
  ['Bash', { command: 'npm run build\n&& npm test' }, 'npm run *'],
  ['Bash', { command: 7 }, undefined],
  ['Grep', { pattern: 'a', path: 'src' }, 'pattern: "a", path: "src"'],
  ['Glob', { path: 'src' }, undefined],
  ['Grag', { query: long }, `query: "${'x'.repeat(50)}…"`],
  ['ChannelMessaging', { channel: 'slack', to: 'U1' }, 'slack:Robin', { recipient_label: ' Robin ' }],
  ['ChannelMessaging', { channel: 'slack', action: 'send', account_id: 'A' }, 'slack:A'],
  ['ChannelMessaging', { channel: 'slack', action: 'read', to: 'U1' }, 'read:slack'],
  ['AgentMessaging', { to: 'mika' }, 'mika'],
  ['LocalAgent', { action: 'start', agent: 'coder', message: 'no' }, 'action="start", agent="coder"'],
  ['LocalAgent', { action: 'constructor' }, 'action="constructor"'],
  [
    'TodoWrite',
    {
      items: [
        { subject: 'One', status: 'completed' },
        { subject: 'Two' },
        { status: 'new' },
        'no',
        { subject: 'Three' },
      ],
    },
    '3 pending, 1 completed · One; Two',
  ],
  ['TodoWrite', { items: [] }, undefined],
  ['Scheduler', { action: 'add', args: { agent_id: 'mika' } }, 'add:mika'],
  ['Skill', { prompt: long }, `${'x'.repeat(50)}…`],
  ['Skill', { skill: 'sum', prompt: long }, `sum: ${'x'.repeat(30)}…`],
  ['WebFetch', { url: 'https://example.com:80/a' }, 'domain:example.com'],
  ['WebFetch', { url: 'no address' }, 'no address'],
  ['SQL', { uri: 'postgresql://ada:p#s/s@db/main/', query: 'select 1' }, 'postgresql://ada@db/main · select 1'],
  ['SQL', { workspace: 'home', query: ' ' }, undefined],
  ['TaskOutput', { task_id: 't', block: false }, 't · non-blocking'],
  ['TaskOutput', { block: false }, undefined],
  ['CompressContext', null, 'preserve key context'],
  ['MCP', { server: 'calendar', tool: 'list', workspace: 'home' }, 'calendar / list · home'],
  ['MCP', { workspace: 'home' }, undefined],
  ['Sqlite', { query: 'select *\n from a' }, 'select * from a'],
  ['unknown', { a: long + long, b: [1], c: 'db://u:secret@h' }, `a: ${long}…, b: [1], c: db://u@h`],
  ['toString', {}, undefined],
  ['Read', undefined, undefined],
])('%s %j', (tool, input, summary, display) => {
  expect(summarizeToolInput(tool, input, display)).toBe(summary);
});

test('a statement keeps what it does and to what, not its values', () => {
  expect(shortenSqlStatement("insert into guests values ('Kim')")).toBe('insert into guests');
  expect(shortenSqlStatement("UPDATE guests SET name = 'Kim'")).toBe('UPDATE guests');
  // CREATE keeps four words, which ends just before the value.
  expect(shortenSqlStatement("CREATE USER kim PASSWORD 'x'")).toBe('CREATE USER kim PASSWORD');
});
