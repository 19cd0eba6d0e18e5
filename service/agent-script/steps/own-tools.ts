/** The agent's own tools, without a word of the service on how to show them: the application knows them itself. */
import type { Step } from '..';

/**
 * The result goes to `turn.result` as it stands. Those below are all strings, even where they hold
 * JSON, so whoever shows them has to parse the text.
 */
type Call = [name: string, args: Record<string, unknown>, result: unknown];

/**
 * One task in each of three states, so that a list shows them side by side.
 */
const TASKS = [
  { subject: 'Collect the figures', status: 'completed' },
  { subject: 'Write the summary', status: 'in_progress' },
  { subject: 'Ask Robin to read it', status: 'pending' },
];

/**
 * Played from top to bottom. The entries differ on purpose in shape: no arguments at all,
 * arguments within arguments, results of several lines, JSON as text, and a database address whose
 * password holds an unescaped `#` and `/`, where a URL parser would see the host end too early. A
 * new entry needs nothing but its place in this list, since the step below reads no names.
 */
const CALLS: Call[] = [
  ['Glob', { pattern: '**/*.md', path: 'notes' }, 'notes/plan.md\nnotes/guests.md\nnotes/budget.md\nnotes/old/2029.md'],
  ['Grag', { query: 'Where is the number of guests decided?' }, 'notes/guests.md:1: We expect forty guests.'],
  [
    'Task',
    { description: 'Compare three printers', prompt: 'Prices and dates' },
    '## Printers\n\nThe second is cheapest.',
  ],
  ['TodoWrite', { items: TASKS }, 'To-do list updated'],
  ['SetDefaultWorkspace', { workspace: 'garden-party' }, 'The default project is now garden-party'],
  [
    'Scheduler',
    { action: 'add', args: { agent_id: 'main' } },
    'Scheduled "Morning news"\n- Every weekday at 8:00\n- Next run: tomorrow',
  ],
  ['Skill', { skill: 'letters', prompt: 'An invitation for the neighbours' }, 'The skill is loaded.'],
  ['WebFetch', { url: 'https://example.com/library', prompt: 'Opening hours' }, 'Open Tuesday to Saturday, 10 to 19'],
  [
    'SQL',
    { uri: 'postgresql://kim:pa#ss/word@db.example.com/party', query: "UPDATE guests SET meal = 'soup' WHERE id = 7" },
    '1 row changed',
  ],
  ['KillShell', { task_id: 'shell_7' }, 'Stopped shell_7'],
  [
    'TaskOutput',
    { task_id: 'shell_8', block: false },
    '[Task shell_8: running]\n\nServing on port 8000\nGET / 200\n[More output available. Ask again for the rest.]',
  ],
  ['CompressContext', {}, 'The conversation so far was summed up.'],
  ['AgentMessaging', { to: 'mika', action: 'send', content: 'Can you take the shopping?' }, 'Sent'],
  ['UIControl', { action: 'screenshot', scope: 'panel' }, '{"ok": true, "data": {"width": 480, "height": 900}}'],
  ['UIPanel', { action: 'add_tab', args: { tab: { label: 'Guest list', type: 'markdown' } } }, 'Done'],
  ['Git', { query: 'who changed the guest list?' }, '[{"commit": "4f2a91c", "message": "Add the neighbours"}]'],
  ['GetChangeContext', { commit: '4f2a91c' }, '{"messages": ["Please add the neighbours to the list."]}'],
  ['GetMessage', { message_id: 'message_12' }, '{"from": "you", "text": "Please add the neighbours to the list."}'],
  ['GrepMessages', { pattern: 'neighbours' }, '2 messages: message_12, message_15'],
  ['Sqlite', { query: 'SELECT title\nFROM conversations' }, '[{"title": "Garden party"}]'],
  ['weather', { place: 'Porto', days: 3 }, 'Sunny, 24 degrees'],
];

export const steps: Record<string, Step> = {
  /** One call of each, one after another. */
  'own-tools': async (turn) => {
    // Each call gets its result before the next one begins, so there is never more than one open.
    for (const [name, args, result] of CALLS) {
      // `turn.call` gives a list of ids, one for each call handed in; here it is a single one. No
      // `display` goes along, which leaves the card to the name and the arguments.
      const [id = ''] = turn.call({ name, args });
      // Keeps the call open for a moment, so that its unfinished state can be seen. With 21
      // entries the whole step takes a little over three seconds.
      await turn.pause(150);
      turn.result(id, result);
    }
  },

  /** A command that writes more than anyone wants to read, and goes on until it is released. */
  output: async (turn) => {
    const [id = ''] = turn.call({
      name: 'Bash',
      args: { command: 'npm run deploy -- --wait', description: 'Bring the page online' },
    });
    // Eight lines, five of them equal and in a row. At 200 ms each they need 1.6 seconds.
    const lines = ['Uploading', ...Array<string>(5).fill('waiting for the server'), 'Error: no answer', 'Trying again'];
    for (const line of lines) {
      await turn.pause(200);
      // Progress is added to the open call under its id; it does not end it.
      turn.progress(id, line);
    }
    // All eight lines are out by now, but the call has no result yet, so it is seen as running for
    // as long as the hold lasts.
    await turn.hold();
    // The result repeats the streamed lines and adds "Online", nine in all. That last line is
    // never sent as progress, so it shows that the result has arrived.
    turn.result(id, [...lines, 'Online'].join('\n'), {
      system_messages: ['The server answered only at the second try.'],
    });
  },
};
