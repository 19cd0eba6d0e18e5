/*
 * Checks the transcript builder from outside: made-up session events go in, and the finished items
 * are compared. Small helpers write the events, and the table cases reduce items to one string
 * each, while the later tests look at whole items for tool calls, permission requests and the
 * length limit.
 */
import { expect, test } from 'vitest';
import type { LocalAgentPermission, LocalAgentSession } from '../../../../store/usePanelStore/types';
import { buildLocalAgentTranscript } from '.';

type Event = Record<string, unknown> & { type: string };

/**
 * Each event's index serves as its id and timestamp, and each permission's key is copied into
 * permissionId. The cast is needed because only the fields set here exist.
 */
function build(events: Event[], permissions: Record<string, Partial<LocalAgentPermission>> = {}) {
  const session = {
    cwd: '/home/u/proj',
    events: events.map((event, index) => ({ id: String(index), timestamp: index, type: event.type, event })),
    permissions: Object.fromEntries(
      Object.entries(permissions).map(([permissionId, fields]) => [permissionId, { permissionId, ...fields }]),
    ),
  };
  return buildLocalAgentTranscript(session as unknown as LocalAgentSession).items;
}
const update = (sessionUpdate: string, fields: object = {}): Event => ({
  type: 'session_update',
  update: { sessionUpdate, ...fields },
});
const said = (text: string) => update('agent_message_chunk', { content: { type: 'text', text } });
const echo = (text: string) => update('user_message_chunk', { content: { type: 'text', text } });
const prompt = (message: string, source = 'user'): Event => ({ type: 'prompt_started', message, source });

/** Texts as they are read, one line an item. */
const read = (events: Event[]) =>
  build(events).map((item) => (item.kind === 'text' ? `${item.role}: ${item.text}` : item.kind));

// In the echo cases a prompt swallows one equal chunk from the agent's stream; the second equal
// chunk is shown as text. In the case of events beside the talk, exit code 0 without an error
// leaves no line.
test.each<[string, Event[], string[]]>([
  [
    'pieces join until someone else speaks',
    [said('One '), said('two'), prompt('Go on'), said('Three')],
    ['assistant: One two', 'user: Go on', 'assistant: Three'],
  ],
  [
    'a prompt is shown once, whoever wrote it',
    [prompt('Tidy', 'agent'), echo('Tidy'), said('Yes')],
    ['user: Tidy', 'assistant: Yes'],
  ],
  ['a prompt that is said again stands again', [prompt('Tidy'), echo('Tidy'), echo('Tidy')], ['user: Tidy\nTidy']],
  [
    'what happens beside it stands line by line',
    [
      { type: 'prompt_queued', queue_depth: 2 },
      { type: 'terminal_started', command: 'ls', args: ['-l', 'src'] },
      { type: 'cancelled' },
      { type: 'process_exit', exit_code: 1, error: 'Killed' },
      { type: 'process_exit', exit_code: 0 },
    ],
    ['system: Queued prompt (2)\n$ ls -l src\nTurn cancelled', 'error: process exited code=1\nKilled'],
  ],
  [
    'what is no text is named',
    [
      update('agent_message_chunk', { content: { type: 'image' } }),
      update('agent_message_chunk', { content: { type: 'resource_link', title: 'Notes', uri: 'file:///n' } }),
      update('agent_thought_chunk', { content: { type: 'text', text: 'hm' } }),
    ],
    ['system: Image content', 'system: Notes\nfile:///n'],
  ],
])('%s', (_name, events, expected) => expect(read(events)).toEqual(expected));

// Request 't' stands right behind the call of the same id, although no event announces it. 'late'
// has neither call nor event and comes at the end; 'done' has an event but is resolved, so it is
// left out. The update changes the first line in place, ahead of 'Wait'.
test('a tool call stays one line, with its open request behind it and answered ones gone', () => {
  const events = [
    update('tool_call', { toolCallId: 't', title: 'Edit', kind: 'edit', status: 'pending' }),
    said('Wait'),
    update('tool_call_update', {
      toolCallId: 't',
      status: 'completed',
      content: [{ type: 'diff', path: '/home/u/proj/a.ts', oldText: 'a\n', newText: 'a\nb\n' }],
    }),
    { type: 'permission_request', permission_id: 'done' },
  ];
  expect(build(events, { late: {}, t: {}, done: { resolvedAt: 1 } })).toMatchObject([
    {
      kind: 'tool',
      id: 't',
      title: 'a.ts',
      toolKind: 'edit',
      status: 'completed',
      body: '    1   a\n    2 + b',
      diffStats: { added: 1, removed: 0 },
    },
    { kind: 'permission', permission: { permissionId: 't' } },
    { kind: 'text', role: 'assistant', text: 'Wait' },
    { kind: 'permission', permission: { permissionId: 'late' } },
  ]);
});

// 'a' brings no call of its own, so its input comes from the update that follows the placing of
// the request, parsed from JSON. 'b' has no call among the events and uses the one it carries.
// slice(1) drops the tool line of 'a'.
test('an open request holds what would be done, as its call tells it', () => {
  const events = [update('tool_call', { toolCallId: 'a', title: 'List the notes' })];
  const later = update('tool_call_update', { toolCallId: 'a', rawInput: '{"command":"rm -r notes"}' });
  const toolCall = { toolCallId: 'b', rawInput: { command: 'ls' } };
  expect(build([...events, later], { a: {}, b: { toolCall } }).slice(1)).toMatchObject([
    { permission: { permissionId: 'a' }, call: { command: 'rm -r notes' } },
    { permission: { permissionId: 'b' }, call: { command: 'ls' } },
  ]);
});

// 50 items fit exactly. Of 52, the first 2 go and a note takes their place, which makes 51,
// starting with 'Step 2'. The empty entry in each plan is dropped for want of content.
test('only the end of a long transcript is shown', () => {
  const plans = (count: number) =>
    Array.from({ length: count }, (_, index) => update('plan', { entries: [{ content: `Step ${index}` }, {}] }));
  expect(build(plans(50))).toHaveLength(50);
  const items = build(plans(52));
  expect(items).toHaveLength(51);
  expect(items[0]).toMatchObject({ kind: 'text', role: 'system', text: '… 2 earlier items hidden' });
  expect(items[1]).toMatchObject({ kind: 'plan', entries: [{ content: 'Step 2', status: 'pending' }] });
});
