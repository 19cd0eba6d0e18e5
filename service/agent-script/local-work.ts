/** What an agent on the user's computer does with a prompt: it reads, plans, edits a file and tells about it. */
import { randomUUID } from 'node:crypto';

/**
 * The script reaches its surroundings only through these two functions: it opens no file and runs
 * no command, so the reading, sorting and removing below are told, not done.
 */
export interface LocalWork {
  message: string;
  cwd: string;
  /** Tells what it does, then lets time pass. */
  update(update: Record<string, unknown> & { sessionUpdate: string }, milliseconds?: number): Promise<void>;
  /** Gives the id of the option that the user chose. */
  ask(request: { permission_id: string } & Record<string, unknown>): Promise<string>;
}

/**
 * The ids carry meaning: `removeFolder` takes a choice as consent when its id starts with `allow`,
 * so a new option that refuses must not start that way.
 */
const OPTIONS = [
  { optionId: 'reject_once', kind: 'reject_once', name: 'Reject' },
  { optionId: 'allow_always', kind: 'allow_always', name: 'Always allow' },
  { optionId: 'allow_once', kind: 'allow_once', name: 'Allow' },
];

/**
 * The first entry is sent as in progress and the rest as pending, because only index 0 is falsy.
 * No later update moves the plan on.
 */
const PLAN = ['Read the notes', 'Put them in order', 'Say what has changed'];

/**
 * Four lines that become three in `AFTER`. The closing words speak of one line less and of Ana's
 * day, so both texts and that sentence have to change together.
 */
const BEFORE = 'Buy seeds\nCall Ana\nbuy seeds\nWater the beds\n';
const AFTER = 'Buy seeds\nCall Ana on Monday\nWater the beds\n';

const textBlock = (text: string) => ({ type: 'text', text });

/** Words of the prompt change its course: "permission" makes it ask, "fail" makes it fail, "long" makes it write much. */
export async function workLocally(work: LocalWork): Promise<void> {
  // `update` is called here without its object, so an implementation must not depend on `this`.
  const { message, cwd, update } = work;
  await update({ sessionUpdate: 'agent_thought_chunk', content: textBlock('The notes are in the project folder.') });
  // Tested before "permission", so a prompt with both words fails and never asks. Parts of words
  // count too: "failure" is enough.
  if (/fail/i.test(message)) throw new Error('The helper cannot read the notes: access was refused.');
  if (/permission/i.test(message)) return removeFolder(work);
  await update({
    sessionUpdate: 'plan',
    entries: PLAN.map((content, index) => ({ content, status: index ? 'pending' : 'in_progress', priority: 'medium' })),
  });
  const path = `${cwd}/notes/todo.md`;
  // Six copies of four lines make a result of 24 lines.
  await call(work, { title: `Read ${path}`, kind: 'read', rawInput: { file_path: path } }, [
    { type: 'content', content: textBlock(BEFORE.repeat(6)) },
  ]);
  await call(work, { title: 'Sort', kind: 'execute', rawInput: { command: 'sort --unique notes/todo.md' } }, [
    { type: 'content', content: textBlock('Buy seeds\nCall Ana\nWater the beds') },
  ]);
  await call(work, { title: 'Edit', kind: 'edit', rawInput: { file_path: path } }, [
    { type: 'diff', path, oldText: BEFORE, newText: AFTER },
  ]);
  await say(work, 'The notes are tidy now: **one line less**, and Ana has her day in `todo.md`.');
  // "belong" matches as well. Each round asks for 600 ms for the call and 40 ms for each of five
  // words, about 800 ms, so sixty rounds take some 48 seconds.
  if (/long/i.test(message)) {
    for (let count = 1; count <= 60; count++) {
      await call(work, { title: `Page ${count}`, kind: 'other' }, []);
      await say(work, `Page ${count} is in order.`);
    }
  }
}

async function removeFolder(work: LocalWork): Promise<void> {
  // The same id joins the call, the question and the final update; with another one the answer
  // would not belong to the call that is shown.
  const toolCallId = randomUUID();
  const toolCall = { toolCallId, title: 'rm -r build', kind: 'execute', rawInput: { command: 'rm -r build' } };
  await work.update({ sessionUpdate: 'tool_call', ...toolCall, status: 'pending' });
  const description = 'Remove the folder "build" and all that is in it';
  const choice = await work.ask({ permission_id: toolCallId, description, tool_call: toolCall, options: OPTIONS });
  // `allow_once` and `allow_always` have the same effect here, and whatever else comes back leaves
  // the folder.
  const isAllowed = choice.startsWith('allow');
  await work.update({ sessionUpdate: 'tool_call_update', toolCallId, status: isAllowed ? 'completed' : 'failed' });
  await say(work, isAllowed ? 'Removed the folder.' : 'The folder stays.');
}

async function call(work: LocalWork, about: Record<string, unknown>, content: object[]): Promise<void> {
  const toolCallId = randomUUID();
  // `about` is spread before `status`, so it can't change the state, but an id or `sessionUpdate`
  // in it would win over the ones set here.
  await work.update({ sessionUpdate: 'tool_call', toolCallId, ...about, status: 'in_progress' }, 600);
  await work.update({ sessionUpdate: 'tool_call_update', toolCallId, status: 'completed', content });
}

async function say(work: LocalWork, text: string): Promise<void> {
  // Each piece keeps the space before it, so the joined pieces give the text again: "The folder
  // stays." goes out as "The", " folder", " stays.". Space at the very end is lost, and a blank
  // text matches nothing and sends nothing.
  for (const piece of text.match(/\s*\S+/g) ?? []) {
    await work.update({ sessionUpdate: 'agent_message_chunk', content: textBlock(piece) }, 40);
  }
}
