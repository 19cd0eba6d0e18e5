/*
 * Plays calls of tools, and for files does the real thing in the thread's folder. `use` carries
 * the steps with a single plain call: it opens the call, pauses, gets the result and closes the
 * call with the same card in its final state. Steps that touch the folder give it a function built
 * on `inFolder`, which turns errors into a failed outcome and falls back to a played text where
 * there is no folder. The plan, its change and the diff belong together: `write` lays down the
 * text whose line `edit` and `changePlan` later replace.
 */
import type { Folder } from '../../state/folders';
import { type ToolCall, type Turn, TurnEnded } from '../../turn';
import type { Step } from '..';
import { unifiedDiff } from '../unified-diff';
import { openFolder } from '../working-folder';

type Activity = { kind: string; title: string; summary?: string; output?: Record<string, unknown> };

/** How the tool wishes to be shown, before and after. */
const activity = (fields: Activity & Record<string, unknown>) => ({ tool_activity: { version: 1, ...fields } });

export const PLAN_FILE = 'notes/plan.md';
/**
 * Five lines, the number that `write` reports. It must contain the old text of `CHANGE`, or the
 * diff below would show no change.
 */
const PLAN = '# Plan\n\n- Call the printer on Friday\n- Send the invitations\n- Book the room\n';
const CHANGE = {
  old_string: '- Call the printer on Friday',
  new_string: '- Call the printer on Thursday\n- Ask for a second proof',
};
/**
 * Worked out once from the constants, for cases without a real file. `edit` puts a diff of the
 * true texts in its place.
 */
export const DIFF = unifiedDiff(PLAN_FILE, PLAN, PLAN.replace(CHANGE.old_string, CHANGE.new_string));

async function use(
  turn: Turn,
  call: ToolCall & { shown: Activity },
  result: string | (() => Promise<Outcome>),
  given: Record<string, unknown> = {},
): Promise<void> {
  // `shown` is taken out so that it does not travel as a field of the call; it goes into `display`
  // instead, beside what the call already has there, such as `recipient_label`.
  const { shown, ...rest } = call;
  const [id = ''] = turn.call({ ...rest, display: { ...rest.display, ...activity(shown) } });
  await turn.pause(700);
  // A function is started only now, after the pause, so the folder is untouched while the card
  // shows the call as running. `given` counts only for a played text; a function brings its own
  // fields in its outcome.
  const { output, ...extra } = typeof result === 'string' ? { output: result, ...given } : await turn.until(result());
  const failed = extra.is_error === true;
  // Repeats the title and summary from the start and adds the state, so the card stays the same
  // and only its state changes.
  const done = activity({ ...shown, status: failed ? 'failed' : 'completed', is_error: failed });
  // Such a file can be opened from the card.
  const place = 'path' in (call.args ?? {}) && turn.thread.workspaceId ? { workspace: turn.thread.workspaceId } : {};
  // `extra` comes last, so that fields of the outcome such as `result_type` and `unified_diff`
  // reach the result and win over the ones before.
  turn.result(id, output, { display: done, ...place, ...extra });
  // What is played may fail in the middle of a scene; what really failed is told.
  if (failed && typeof result !== 'string') await turn.say(`That did not work. ${output}`);
}

const LINES_READ = 200;

/** As much as an agent takes in at once. */
function startOf(bytes: Buffer): string {
  // A zero byte is taken as the sign of a binary file, of which only the size is told.
  if (bytes.includes(0)) return `A binary file of ${bytes.length} bytes`;
  // Line breaks at the end are cut first, or they would count as an empty line more.
  const lines = bytes.toString('utf8').trimEnd().split('\n');
  // 250 lines leave 50, so the first 200 are given and then "(50 more lines)". With exactly 200
  // nothing is left over and the whole text is given.
  const left = lines.length - LINES_READ;
  return left > 0 ? [...lines.slice(0, LINES_READ), `(${left} more lines)`].join('\n') : lines.join('\n');
}

/**
 * Open to further fields, because `use` passes on all but the output to `turn.result`.
 */
interface Outcome extends Record<string, unknown> {
  output: string;
  is_error?: boolean;
}

/** What really happens in the thread's folder; `played` stands for it where the thread has none. */
async function inFolder(turn: Turn, played: string, act: (folder: Folder) => Promise<string>): Promise<Outcome> {
  try {
    // Opened inside the `try`, so a folder that can't be opened is told like a tool that failed.
    const folder = await openFolder(turn);
    return { output: folder ? await act(folder) : played };
  } catch (error) {
    // The end of the turn is no failure of the tool. Were it caught here, the scene would go on
    // speaking in a turn that is over.
    if (error instanceof TurnEnded) throw error;
    return { output: (error as Error).message, is_error: true };
  }
}

/** Changes the plan of an earlier `#write`, and tells where it lies; without one there is nothing to change. */
export async function changePlan(turn: Turn): Promise<Record<string, unknown>> {
  // The approval in `questions.ts` calls this after the user has agreed. A failed edit is not
  // told: it only leaves the result without a workspace.
  const edit = inFolder(turn, '', async (folder) => {
    await folder.edit(PLAN_FILE, CHANGE.old_string, CHANGE.new_string);
    return PLAN_FILE;
  });
  const { output, is_error: isMissing } = await turn.until(edit);
  // The workspace is named only if the file was really changed there.
  return output && !isMissing ? { workspace: turn.thread.workspaceId } : {};
}

export const steps: Record<string, Step> = {
  // Does not go through `use`, because it sends progress while the call is open.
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
    // The same three lines that were streamed above, written out a second time; the two have to be
    // changed together.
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

  // Without a folder the plan is shown for any path. Its end is trimmed as `startOf` trims a real
  // file, so both ways look alike.
  read: (turn, path = PLAN_FILE) =>
    use(turn, { name: 'Read', args: { path }, shown: { kind: 'read_file', title: 'Read file', summary: path } }, () =>
      inFolder(turn, PLAN.trimEnd(), async (folder) => startOf((await folder.read(path)).bytes)),
    ),

  write: (turn, path = PLAN_FILE) => {
    const shown = { kind: 'write_file', title: 'Write file', summary: path };
    const done = `Wrote 5 lines to ${path}`;
    return use(turn, { name: 'Write', args: { path, content: PLAN }, shown }, () =>
      inFolder(turn, done, async (folder) => {
        await folder.write(path, PLAN, true);
        return done;
      }),
    );
  },

  edit: (turn, path = PLAN_FILE) => {
    const shown = { kind: 'edit_file', title: 'Edit file', summary: path };
    return use(turn, { name: 'Edit', args: { path, ...CHANGE }, shown }, async () => {
      // Begins as the played diff and is replaced inside the callback once the true texts are
      // known. It is read after `inFolder` has finished, so the result carries the right one.
      let diff = DIFF;
      const outcome = await inFolder(turn, `Edited ${path}`, async (folder) => {
        const texts = await folder.edit(path, CHANGE.old_string, CHANGE.new_string);
        diff = unifiedDiff(path, texts.old, texts.new);
        return `Edited ${path}`;
      });
      // A failed edit goes back as it is, since there is no change to show.
      return outcome.is_error ? outcome : { ...outcome, result_type: 'file_edit', path, unified_diff: diff };
    });
  },

  /** Says where it runs, and changes nothing. */
  where: (turn) => {
    // In a real folder the command runs and its output is the answer; otherwise a fixed path
    // stands in.
    const command = 'node -p process.cwd()';
    const args = { command, description: 'See where we are' };
    return use(turn, { name: 'Bash', args, shown: { kind: 'command', title: 'Run command', summary: command } }, () =>
      inFolder(turn, '/project', (folder) => folder.run(command)),
    );
  },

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

  // The numbers from 1 to 10 add up to 10 × 11 / 2 = 55, so the played answer is true to the code.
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
    // Sends no `display`, which is why `use` would not fit. The result is a list of content
    // blocks, with the JSON as text inside the one block.
    const [id = ''] = turn.call({
      name: 'MCP',
      args: { server: 'calendar', tool: 'list_events', args: { day: 'monday' } },
    });
    await turn.pause(700);
    turn.result(id, [{ type: 'text', text: '{"events": [{"title": "Breakfast with Kim", "at": "09:00"}]}' }]);
  },

  // The error is played through `given`, so the card turns to failed, but the agent adds no words:
  // `use` speaks only of what a function reports.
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
    // The ids come in the order of the calls. Results are matched by id and not by order, so the
    // second can be answered half a second before the first.
    const [first = '', second = ''] = turn.call(
      { name: 'Glob', args: { pattern: '**/*.md' } },
      { name: 'TodoWrite', args: { items: [{ subject: 'Read the notes', status: 'in_progress' }] } },
    );
    await turn.pause(500);
    turn.result(second, 'To-do list updated');
    await turn.pause(500);
    turn.result(first, 'notes/plan.md\nnotes/guests.md');
  },

  // One after another, with `write` before `read` and `edit`, which need the file it lays down.
  // The undefined argument lets each step take its default path, and a name without a step is
  // passed over.
  tools: async (turn) => {
    for (const name of ['command', 'write', 'read', 'edit', 'search', 'web', 'python', 'message', 'mcp', 'failing']) {
      await steps[name]?.(turn, undefined);
    }
  },
};
