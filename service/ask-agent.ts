/*
 * Posts a prompt to a thread under a fresh id, waits until the thread has settled, and then finds
 * that id in the event log to read the outcome. The id is what ties the answer to this prompt, as
 * the thread may hold other prompts before and after it.
 */
import { randomUUID } from 'node:crypto';
import type { Service } from './service';
import { type QueuedPrompt, type Thread, threadsOf } from './state/threads';
import { turnsOf } from './turns';

/** Gives an agent something to do; resolves with what it said last, or why it failed. */
export async function askAgent(
  service: Service,
  thread: Thread,
  prompt: Pick<QueuedPrompt, 'content'> & Partial<QueuedPrompt>,
): Promise<{ summary?: string; error?: string }> {
  const promptId = randomUUID();
  const turns = turnsOf(service);
  const threads = threadsOf(service);
  // `id` comes after the spread so that an id in `prompt` cannot replace the one searched for
  // below.
  turns.post(thread, { resources: [], ...prompt, id: promptId });
  await turns.settled(thread.id);
  if (!threads.get(thread.id)) return { error: 'The conversation was deleted.' };
  const events = threads.log(thread).since(undefined) ?? [];
  const place = events.findIndex(({ data }) => data.queue_item_id === promptId);
  if (place < 0) return { error: 'The conversation has stopped with an error. The task waits there.' };
  const own = events.slice(place + 1);
  const next = own.findIndex(({ type }) => type === 'user_message');
  // Only events up to the next prompt belong to this one: of prompt, tool call, answer, next
  // prompt, the two in the middle remain.
  const said = next < 0 ? own : own.slice(0, next);
  const failure = said.find(({ type }) => type === 'error');
  const answer = said.findLast(({ type }) => type === 'assistant_message');
  return { summary: answer && String(answer.data.content), error: failure && String(failure.data.error) };
}
