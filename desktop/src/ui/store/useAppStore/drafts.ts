/**
 * What the user is writing. The open session's text is `prompt`; each other session keeps its own until it is opened
 * again, and so does the start of a new one.
 */
import type { AppState } from './types';

type Drafts = Pick<AppState, 'activeSessionId' | 'prompt' | 'drafts'>;

const keyOf = (id: string | null): string => id ?? '';

/** What comes back stands above what has been written since. */
export const joinPrompts = (...texts: string[]): string => texts.filter((text) => text.trim()).join('\n\n');

/** What is being written everywhere. A draft of an earlier run may wait behind the text in view. */
export function draftsWithPrompt({ activeSessionId, prompt, drafts }: Drafts): Readonly<Record<string, string>> {
  const key = keyOf(activeSessionId);
  const { [key]: behind = '', ...others } = drafts;
  const text = joinPrompts(behind, prompt);
  return text ? { ...others, [key]: text } : others;
}

export function openDraft(state: Drafts, id: string | null, withDraft = false): Partial<Drafts> {
  const { activeSessionId, prompt, drafts } = state;
  const isOpen = id === activeSessionId;
  if (isOpen && !(keyOf(id) in drafts)) return {};
  const goesAlong = withDraft || isOpen;
  const { [keyOf(id)]: own = '', ...others } = goesAlong ? drafts : draftsWithPrompt(state);
  return { drafts: others, prompt: goesAlong ? joinPrompts(own, prompt) : own };
}

export function changedDraft(state: Drafts, id: string | null, change: (text: string) => string): Partial<Drafts> {
  const { activeSessionId, prompt, drafts } = state;
  if (id === activeSessionId) return { prompt: change(prompt) };
  const { [keyOf(id)]: text = '', ...others } = drafts;
  const next = change(text);
  return { drafts: next ? { ...others, [keyOf(id)]: next } : others };
}

/** Takes out a text that stands there as it was put in, between other ones. */
export function withoutPrompt(text: string, prompt: string): string {
  const framed = `\n\n${text}\n\n`;
  const place = framed.indexOf(`\n\n${prompt}\n\n`);
  return place < 0 ? text : joinPrompts(framed.slice(2, place), framed.slice(place + prompt.length + 4, -2));
}

/**
 * Takes out what has been sent. A quick writer is at the next prompt already, right behind this one; and another one may
 * have come back before it.
 */
export function withoutSent(text: string, sent: string): string {
  if (text.startsWith(sent)) return text.slice(sent.length);
  const place = text.indexOf(`\n\n${sent}`);
  return place < 0 ? text : joinPrompts(text.slice(0, place), text.slice(place + 2 + sent.length));
}
