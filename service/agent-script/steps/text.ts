/*
 * Makes the agent speak without any real work behind it. The steps hand their text to `turn.say`,
 * except `think`, which has its own way through `turn.think`. `stream` builds the pieces itself
 * instead of leaving the cutting to the turn, and `nested` speaks from within an open tool call.
 */
import type { Step } from '..';

/**
 * Holds one of many forms at once: a table with aligned columns, a list within a list, code, a
 * quote, ticked and open tasks, a bare link. The backticks are escaped because the text is itself
 * a template literal.
 */
const MARKDOWN = `# A week of small experiments

Three things were tried, each for two days. *The numbers are rounded*, the notes are not.

| Experiment | Effort | Effect |
|:--|--:|:--|
| Shorter stand-up | 10 min | calmer mornings |
| One task at a time | none | **two days sooner** |
| Tests before fixes | 40 min | fewer surprises |

## What carried the change

1. Work was cut until a piece fitted into a morning.
2. Nobody started a second piece:
   - interruptions went on a list,
   - the list was read at noon.
3. The result was shown, not described.

\`\`\`python
def pieces_left(board):
    """Only what is neither done nor dropped counts."""
    return [card for card in board if card.state not in ("done", "dropped")]
\`\`\`

> The best plan is the one that survives a Tuesday.

- [x] Write down what was learned
- [ ] Choose the next experiment

More on small batches: <https://example.com/small-batches>. Use \`pieces_left\` to follow along.`;

const PIECES_A_MESSAGE = 500;

export const steps: Record<string, Step> = {
  text: (turn) => turn.say('Here is a plain answer in a few words, written piece by piece so that you can read along.'),

  markdown: (turn) => turn.say(MARKDOWN),

  /** Says what follows the word. */
  repeat: (turn) => turn.say(turn.prompt.content.split('#repeat')[1]!.trim()),

  think: (turn) =>
    turn.think(
      'The question has two sides. First what is asked for, then what would really help. The second one matters more, so I will begin there.',
      'I would begin with what helps most, and come back to the rest afterwards.',
    ),

  /** `#stream:n` in messages of at most 500 pieces; `#stream:n:1` in a single one. */
  stream: async (turn, argument = '200') => {
    // "1200" gives messages of 500, 500 and 200 pieces; "1200:1" gives one of 1200. With 0 or a
    // word in place of the number the loop never runs and nothing is said.
    const [count = 0, single] = argument.split(':').map(Number);
    const size = single ? count : PIECES_A_MESSAGE;
    for (let first = 1; first <= count; first += size) {
      // The last message takes only what is left: from 1001 to 1200 are 200 pieces. The space
      // after each number keeps them apart when joined.
      const pieces = Array.from({ length: Math.min(size, count - first + 1) }, (_, index) => `${first + index} `);
      await turn.say('', {}, pieces);
    }
  },

  /** An answer of another agent's turn, drawn one level deeper. */
  nested: async (turn) => {
    const [call = ''] = turn.call({ name: 'Task', args: { description: 'Check the figures', prompt: 'Add them up' } });
    // The trace names the open call, which is why the words come before its result.
    await turn.say('The figures add up.', { tc_id_trace: call });
    turn.result(call, 'The figures add up.');
  },
};
