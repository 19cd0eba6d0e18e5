/** Chooses what an agent does in a turn: the steps that the prompt names, else a friendly answer. */
import type { Turn } from '../turn';
import { converse } from './conversation';

/** `argument` is what follows the word after a colon: `#stream:500`. */
export type Step = (turn: Turn, argument: string | undefined) => Promise<void> | void;

const files = import.meta.glob<{ steps: Record<string, Step> }>('./steps/*.ts', { eager: true });
const steps = new Map(Object.values(files).flatMap((file) => Object.entries(file.steps)));

export async function runScript(turn: Turn): Promise<void> {
  const named = [...turn.prompt.content.matchAll(/#([a-z][a-z-]*)(?::([^\s,;]+))?/g)].flatMap(
    ([, word = '', argument]) => {
      const step = steps.get(word);
      return step ? [{ step, argument }] : [];
    },
  );
  await turn.pause(400);
  if (!named.length) return converse(turn);
  for (const { step, argument } of named) await step(turn, argument);
  if (!turn.spoke) await turn.say('That is done.');
}
