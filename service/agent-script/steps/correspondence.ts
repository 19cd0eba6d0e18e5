/** What others write to the user, and what the agent writes to others. */
import { correspondentsOf } from '../../correspondents';
import { agentsOf } from '../../state/agents';
import { connectionsOf } from '../../state/connections';
import { correspondenceOf } from '../../state/correspondence';
import { filesOf } from '../../state/files';
import { peopleOf } from '../../state/people';
import { drawPicture } from '../../state/pictures';
import type { Turn } from '../../turn';
import type { Step } from '..';

/**
 * Upper limit for `send-many`, whatever number the prompt names.
 */
const MOST_MESSAGES = 1000;

/** The conversation that the turn answers in, with the agent's own side of it. */
async function taskOf(turn: Turn) {
  // The task is looked up by the thread's id. Where there is none, the user is told here already,
  // so callers only have to stop.
  const task = correspondentsOf(turn.service).taskOf(turn.thread.id);
  if (!task) await turn.say('I can do that in a conversation with others. Write it to an agent under Messages.');
  return task;
}

export const steps: Record<string, Step> = {
  'send-file': async (turn) => {
    const task = await taskOf(turn);
    if (!task) return;
    const files = [
      new File([drawPicture(task.letter.id)], 'sketch.svg', { type: 'image/svg+xml' }),
      new File(['Two soft shapes, one light. The colours come from the sea.\n'], 'notes.txt', { type: 'text/plain' }),
    ];
    // The files are kept first because the letter names them by the ids that `keep` gives.
    // `Promise.all` holds their order, and if one can't be kept, no letter goes out.
    const kept = await Promise.all(files.map((file) => filesOf(turn.service).keep(turn.thread.userId, file)));
    // The answer counts one round further than the letter it answers, and passes on that letter's
    // `onlyFor`.
    correspondenceOf(turn.service).send(task.correspondence, {
      from: task.agent,
      content: 'Here is a first sketch, with a few notes.',
      round: task.letter.round + 1,
      onlyFor: task.letter.onlyFor,
      files: kept.map(({ id, name, type, size }) => ({ id, filename: name, mime_type: type, size_bytes: size })),
    });
    await turn.say('Tell me which of the two you would keep.');
  },

  'send-many': async (turn, argument) => {
    const task = await taskOf(turn);
    if (!task) return;
    // A missing argument, a word or 0 gives 10, and 5000 gives 1000. A negative number stays as it
    // is, and then the loop sends nothing.
    const count = Math.min(Number(argument) || 10, MOST_MESSAGES);
    // Read once before the loop, so all the notes belong to the same round instead of each
    // counting as an answer to the one before.
    const { round, onlyFor } = task.letter;
    for (let number = 1; number <= count; number++) {
      const message = { from: task.agent, content: `Note ${number} of ${count}`, round: round + 1, onlyFor };
      correspondenceOf(turn.service).send(task.correspondence, message);
      // Spreads the notes out: the full 1000 take at least 40 seconds.
      await turn.pause(40);
    }
    await turn.say('That was all of it.');
  },

  'write-to': async (turn, argument = 'robin/research') => {
    const { service, thread } = turn;
    const [username = '', slug = ''] = argument.replace(/^@/, '').split('/');
    const other = peopleOf(service).find(username);
    const agent = other && agentsOf(service).find(other.id, slug);
    const own = agentsOf(service).find(thread.userId, thread.agentSlug);
    // A missing agent matters only if a slug was given. The user's own agent has to exist too,
    // because the letter is written in its name.
    if (!other || !own || (slug && !agent)) return turn.say(`I do not know ${argument}.`);
    const correspondence = correspondenceOf(service);
    const from = { userId: thread.userId, agentId: own.id };
    // `agentId` is left out, not set to undefined, when the letter goes to a person.
    const entry = correspondence.begin(from, { userId: other.id, ...(agent ? { agentId: agent.id } : {}) });
    correspondence.send(entry, { from, content: 'Hello! What do you know about quiet places to read in the city?' });
    await turn.say(`I have written to ${other.displayName}. You can follow us under Messages.`);
  },

  /** Somebody whom the user doesn't know yet asks to be connected. */
  meet: ({ service, thread }) => {
    // Counts on a person called `robin` in the state, as the default of `write-to` does.
    const robin = peopleOf(service).find('robin')!;
    const user = peopleOf(service).byId(thread.userId);
    // Makes the step repeatable: once there is a request or a connection between the two, a second
    // play does nothing.
    if (connectionsOf(service).status(thread.userId, robin.id) !== 'none') return;
    // Robin is the one who asks, so the request starts from his id, though the status above was
    // read from the user's side.
    connectionsOf(service).request(robin.id, user, `Hello @${user.username}, this is Robin, let's connect on Kavu.`);
  },

  /** Somebody writes over a messaging service, and waits for the user's word. */
  stranger: ({ service, thread }) => {
    const own = agentsOf(service).find(thread.userId, thread.agentSlug)!;
    // The sender has no user id, only an address and a channel, and so stands in the entry as an
    // outsider.
    const from = { outsider: { address: 'telegram:4711', name: 'Front desk', channel: 'telegram' } };
    const correspondence = correspondenceOf(service);
    const entry = correspondence.begin(from, { userId: thread.userId, agentId: own.id });
    const content = 'Good morning! Your parcel is here. Until when may we keep it?';
    // `pending` marks the letter as one that the user has yet to decide on; the letters of the
    // other steps are sent without this field.
    correspondence.send(entry, { from, content, review: 'pending' });
  },
};
