/**
 * What the user is writing. The open session's text is `prompt`; each other session keeps its own until it is opened
 * again, and so does the start of a new one.
 */
import type { PromptResource } from '../../../shared/types';
import type { AppState, PromptAttachment } from './types';

type Drafts = Pick<AppState, 'activeSessionId' | 'prompt' | 'drafts'>;

const keyOf = (id: string | null): string => id ?? '';

/** What comes back stands above what has been written since. */
export const joinPrompts = (...texts: string[]): string => texts.filter((text) => text.trim()).join('\n\n');

export function openDraft(state: Drafts, id: string | null, withDraft = false): Partial<Drafts> {
  const { activeSessionId, prompt, drafts } = state;
  if (id === activeSessionId) return {};
  const { [keyOf(id)]: own = '', [keyOf(activeSessionId)]: _shown, ...others } = drafts;
  if (withDraft) return { drafts: others, prompt: joinPrompts(own, prompt) };
  return { drafts: prompt ? { ...others, [keyOf(activeSessionId)]: prompt } : others, prompt: own };
}

export function changedDraft(state: Drafts, id: string | null, change: (text: string) => string): Partial<Drafts> {
  const { activeSessionId, prompt, drafts } = state;
  if (id === activeSessionId) return { prompt: change(prompt) };
  const { [keyOf(id)]: text = '', ...others } = drafts;
  const next = change(text);
  return { drafts: next ? { ...others, [keyOf(id)]: next } : others };
}

/** A file that the service holds already. */
export const uploadedAttachment = (resource: PromptResource): PromptAttachment => ({
  id: crypto.randomUUID(),
  name: resource.title ?? '',
  size: resource.size ?? 0,
  status: 'uploaded',
  resource,
});
