/** What the agent says to prompts that name no step: a short, friendly answer that fits the subject. */
import { agentsOf } from '../state/agents';
import type { Turn } from '../turn';

/**
 * Order decides, since the first pattern that matches gives the answer: "Hi, please draft a mail"
 * gets the greeting, and "plan a script" gets the plan, not the code. The greeting counts only at
 * the start of the prompt, the others anywhere in it. Word boundaries keep "history" from passing
 * for "hi", and also keep "planning" from matching "plan". The patterns must stay without the `g`
 * flag, because `test` would then remember its position from one prompt to the next.
 */
const SUBJECTS: [words: RegExp, answer: (turn: Turn) => string][] = [
  [
    /^\W*(hi|hello|hey|good (morning|afternoon|evening)|moin|hallo|salut|hola)\b/i,
    (turn) =>
      `Hello! I'm ${nameOf(turn)}. Tell me what's on your mind: a text to polish, a plan to sort out, a folder to tidy. We can start small.`,
  ],
  [
    /\b(what can you|who are you|help me get started|how does this work)\b/i,
    () =>
      [
        'Quite a lot of everyday work, really:',
        '',
        '- **Write and rewrite**: notes, mails, summaries, in your own tone',
        '- **Plan**: break something big into steps that fit into a day',
        '- **Work with files**: read, search and change what is in a folder that you share with me',
        '- **Ask before I act**: anything that changes your things needs your word first',
        '',
        'What would help you most right now?',
      ].join('\n'),
  ],
  [/\b(thanks|thank you|danke|merci)\b/i, () => "You're welcome. I'm here when the next thing comes up."],
  [
    /\b(plan|schedule|organi[sz]e|prepare)\b/i,
    () =>
      [
        "Here's a first cut that leaves room to breathe:",
        '',
        '1. **Decide what "done" looks like.** One sentence is enough.',
        '2. **Write down the three largest pieces.** Everything else hangs on them.',
        '3. **Give each piece a day and a person.** Half a day more than feels right.',
        '4. **Look at it again on the way.** Move what moved, drop what no longer matters.',
        '',
        'Tell me the three pieces and I will turn them into a week.',
      ].join('\n'),
  ],
  [
    /\b(write|draft|rewrite|summari[sz]e|mail|email|letter)\b/i,
    () =>
      [
        'Gladly. A draft to argue with:',
        '',
        '> Hello,',
        '>',
        '> thank you for the good talk this morning. I would like to take the next step this week and suggest Thursday at ten. If that suits you, I will send a short agenda the day before.',
        '>',
        '> Kind regards',
        '',
        'Shall I make it shorter, warmer or more formal?',
      ].join('\n'),
  ],
  [
    /\b(code|function|script|bug|program)\b/i,
    () =>
      [
        'Here is a small, readable way to do it:',
        '',
        '```ts',
        '/** Groups a list by what a function says about each entry. */',
        'export function groupBy<Item, Key>(items: Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {',
        '  const groups = new Map<Key, Item[]>();',
        '  for (const item of items) {',
        '    const key = keyOf(item);',
        '    groups.set(key, [...(groups.get(key) ?? []), item]);',
        '  }',
        '  return groups;',
        '}',
        '```',
        '',
        'Show me the place where it is needed and I will fit it in.',
      ].join('\n'),
  ],
];

/**
 * Says exactly one thing per turn. The checks run from the most specific circumstance to the
 * least: who wrote, then what is attached, then what the words are about. So a prompt with a file
 * gets the answer about the file, even when its text says "hello".
 */
export async function converse(turn: Turn): Promise<void> {
  const { content, resources, isByAgent } = turn.prompt;
  // Another agent gets a closing sentence without a question, whatever its message contains or
  // attaches.
  if (isByAgent) {
    await turn.say('Thank you, that helps. I will pass it on.');
    return;
  }
  if (resources.length) {
    // A resource without a title is named by its address. An empty title is kept as it is, since
    // `??` replaces only null and undefined.
    const names = resources.map(({ title, uri }) => `**${title ?? uri}**`).join(', ');
    await turn.say(`Thank you, I have ${names}. What would you like me to look for?`);
    return;
  }
  // Searches the raw text, so a subject is found on any line, save for the greeting, which must
  // come first.
  const subject = SUBJECTS.find(([words]) => words.test(content));
  await turn.say(subject ? subject[1](turn) : reflect(content));
}

/**
 * Answers what no subject fits by quoting the prompt back. Line breaks and runs of spaces become
 * single spaces, so that the quote stays on one line.
 */
function reflect(content: string): string {
  const subject = content.trim().replace(/\s+/g, ' ');
  // The quote never exceeds 120 characters: a text of 120 is shown whole, while one of 121 is cut
  // to 119 and the ellipsis makes up the last. Trimming the cut end avoids a space before the
  // ellipsis.
  const quoted = subject.length > 120 ? `${subject.slice(0, 119).trimEnd()}…` : subject;
  return [
    `Let's look at that together: "${quoted}"`,
    '',
    'I would begin with the part that changes most if we get it wrong. Which one is that for you? Then I can suggest a first step that takes less than an hour.',
  ].join('\n');
}

/**
 * Looks the agent up among those of the thread's user. `||` rather than `??` lets an empty name
 * fall back too, as does an agent that is not found.
 */
function nameOf(turn: Turn): string {
  const agent = agentsOf(turn.service).find(turn.thread.userId, turn.thread.agentSlug);
  return agent?.name || 'your agent';
}
