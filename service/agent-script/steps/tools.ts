import { projectFilesOf } from '../../state/project-files';
import type { ToolCall, Turn } from '../../turn';
import type { Step } from '..';

type Activity = { kind: string; title: string; summary?: string; output?: Record<string, unknown> };

/** How the tool wishes to be shown, before and after. */
const activity = (fields: Activity & Record<string, unknown>) => ({ tool_activity: { version: 1, ...fields } });

export const DIFF = [
  '--- a/notes/plan.md',
  '+++ b/notes/plan.md',
  '@@ -1,5 +1,6 @@',
  ' # Plan',
  ' ',
  '-- Call the printer on Friday',
  '+- Call the printer on Thursday',
  '+- Ask for a second proof',
  ' - Send the invitations',
  ' - Book the room',
  '',
].join('\n');

async function use(
  turn: Turn,
  call: ToolCall & { shown: Activity },
  output: string,
  extra: Record<string, unknown> = {},
): Promise<void> {
  const { shown, ...rest } = call;
  const [id = ''] = turn.call({ ...rest, display: { ...rest.display, ...activity(shown) } });
  await turn.pause(700);
  const failed = extra.is_error === true;
  const done = activity({ ...shown, status: failed ? 'failed' : 'completed', is_error: failed });
  // Such a file can be opened from the card.
  const place = 'path' in (call.args ?? {}) && turn.thread.workspaceId ? { workspace: turn.thread.workspaceId } : {};
  turn.result(id, output, { display: done, ...place, ...extra });
}

export const steps: Record<string, Step> = {
  command: async (turn) => {
    const [id = ''] = turn.call({
      name: 'Bash',
      args: { command: 'npm test -- --reporter=dot', description: 'Run the tests' },
      display: activity({ kind: 'command', title: 'Run command', summary: 'npm test' }),
    });
    for (const line of ['Collecting tests', '. . . . . . . .', '48 passed, 0 failed']) {
      await turn.pause(500);
      turn.progress(id, line);
    }
    const stdout = 'Collecting tests\n. . . . . . . .\n48 passed, 0 failed';
    turn.result(id, stdout, {
      display: activity({
        kind: 'command',
        title: 'Run command',
        summary: 'npm test',
        status: 'completed',
        is_error: false,
        output: { format: 'command', stdout, stderr: '', exit_code: 0 },
      }),
    });
  },

  read: (turn, path = 'notes/plan.md') =>
    use(
      turn,
      { name: 'Read', args: { path }, shown: { kind: 'read_file', title: 'Read file', summary: path } },
      '# Plan\n\n- Call the printer on Friday\n- Send the invitations\n- Book the room',
    ),

  write: (turn) => {
    const [path, content] = ['notes/summary.md', '# Summary\n\nAll is on time.\n'];
    projectFilesOf(turn.service).write(turn.thread.userId, path, content);
    return use(
      turn,
      { name: 'Write', args: { path, content }, shown: { kind: 'write_file', title: 'Write file', summary: path } },
      'Wrote 3 lines to notes/summary.md',
    );
  },

  edit: (turn) =>
    use(
      turn,
      {
        name: 'Edit',
        args: {
          path: 'notes/plan.md',
          old_string: '- Call the printer on Friday',
          new_string: '- Call the printer on Thursday\n- Ask for a second proof',
        },
        shown: { kind: 'edit_file', title: 'Edit file', summary: 'notes/plan.md' },
      },
      'Edited notes/plan.md',
      { result_type: 'file_edit', path: 'notes/plan.md', unified_diff: DIFF },
    ),

  search: (turn) =>
    use(
      turn,
      {
        name: 'Grep',
        args: { pattern: 'invitation', path: 'notes' },
        shown: { kind: 'search', title: 'Search', summary: 'invitation' },
      },
      'notes/plan.md:4:- Send the invitations\nnotes/guests.md:1:# Invitation list',
    ),

  web: (turn) =>
    use(
      turn,
      {
        name: 'WebSearch',
        args: { query: 'opening hours of the city library' },
        shown: { kind: 'web_search', title: 'Search the web', summary: 'opening hours of the city library' },
      },
      '1. [City library](https://example.com/library): open Tuesday to Saturday, 10 to 19',
    ),

  python: (turn) =>
    use(
      turn,
      {
        name: 'Python',
        args: { code: 'print(sum(range(1, 11)))' },
        shown: { kind: 'python', title: 'Run Python', summary: 'print(sum(range(1, 11)))' },
      },
      '55',
    ),

  message: (turn) =>
    use(
      turn,
      {
        name: 'ChannelMessaging',
        args: { action: 'send', channel: 'slack', to: 'U024', content: 'The plan is ready.' },
        display: { recipient_label: 'Robin' },
        shown: { kind: 'message', title: 'Send message', summary: 'Robin on Slack' },
      },
      'Message sent',
    ),

  /** A tool of which the application knows nothing beforehand. */
  mcp: async (turn) => {
    const [id = ''] = turn.call({
      name: 'MCP',
      args: { server: 'calendar', tool: 'list_events', args: { day: 'monday' } },
    });
    await turn.pause(700);
    turn.result(id, [{ type: 'text', text: '{"events": [{"title": "Breakfast with Kim", "at": "09:00"}]}' }]);
  },

  failing: (turn) =>
    use(
      turn,
      {
        name: 'Bash',
        args: { command: 'cat notes/missing.md', description: 'Read the old notes' },
        shown: { kind: 'command', title: 'Run command', summary: 'cat notes/missing.md' },
      },
      'cat: notes/missing.md: No such file or directory',
      { is_error: true, system_messages: ['The folder was searched, but nothing has this name.'] },
    ),

  /** Two calls in one step of the agent, answered in the other order. */
  parallel: async (turn) => {
    const [first = '', second = ''] = turn.call(
      { name: 'Glob', args: { pattern: '**/*.md' } },
      { name: 'TodoWrite', args: { items: [{ subject: 'Read the notes', status: 'in_progress' }] } },
    );
    await turn.pause(500);
    turn.result(second, 'To-do list updated');
    await turn.pause(500);
    turn.result(first, 'notes/plan.md\nnotes/guests.md');
  },

  tools: async (turn) => {
    for (const name of ['command', 'read', 'write', 'edit', 'search', 'web', 'python', 'message', 'mcp', 'failing']) {
      await steps[name]?.(turn, undefined);
    }
  },
};
