/**
 * What the user is writing. The open session's text is `prompt`; each other session keeps its own until it is opened
 * again, and so does the start of a new one.
 */
import type { PromptResource, ServerEventPayloads } from '../../../shared/types';
import { hasPromptForQueueItem, isLocalPromptPlaceholder } from './queued-prompts';
import type { StoreAccess } from './store-access';
import type { AppState, PromptAttachment, SessionState } from './types';

type ReturnedPrompt = ServerEventPayloads['prompt.returned'];
type DraftStore = Pick<StoreAccess, 'get' | 'set'>;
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

function withoutPrompt(text: string, prompt: string): string {
  const framed = `\n\n${text}\n\n`;
  const place = framed.indexOf(`\n\n${prompt}\n\n`);
  return place < 0 ? text : joinPrompts(framed.slice(2, place), framed.slice(place + prompt.length + 4, -2));
}

/** Gives back a prompt that the service has not taken. */
export function returnPrompt({ get, set }: DraftStore, { sessionId, ...returned }: ReturnedPrompt): void {
  const { prompt, queueItemId, resources = [] } = returned;
  const { removeQueuedPrompts, changeDraft, changeAttachments, returnedPrompts } = get();
  if (queueItemId) {
    // It waits at the service, or the agent has it: only the answer to it was lost.
    const isQueued = get().sessions[sessionId]?.queuedPrompts.some(
      ({ id, confirmed }) => id === queueItemId && confirmed,
    );
    if (isQueued || returnedPrompts.has(queueItemId)) return;
    removeQueuedPrompts(sessionId, [queueItemId]);
    if (hasPromptForQueueItem(get().sessions[sessionId]?.messages ?? [], queueItemId)) return;
    set({ returnedPrompts: new Set([...returnedPrompts, queueItemId]) });
  }
  // One of an earlier run must not come back into what the user has made of it since.
  changeDraft(sessionId, (text) => (queueItemId || !text.trim() ? joinPrompts(prompt, text) : text));
  changeAttachments(sessionId, (files) => [
    ...resources.map((resource) => uploadedAttachment(resource, queueItemId)),
    ...files,
  ]);
}

/** The page will not hear what becomes of the prompts that are on their way: each may be the only copy. */
export function returnUnansweredPrompts(store: DraftStore, { id, messages }: SessionState): void {
  for (const message of messages.toReversed()) {
    if (message.type !== 'user_prompt' || !isLocalPromptPlaceholder(message.uuid)) continue;
    const { prompt, queue_item_id: queueItemId, resources } = message;
    returnPrompt(store, { sessionId: id, prompt, queueItemId, resources });
  }
}

/** The service has taken a prompt after all, only its answer was lost: what the user has left unchanged goes again. */
export function withdrawReturnedPrompt(
  { get, set }: DraftStore,
  { sessionId, prompt, queueItemId = '' }: ReturnedPrompt,
): void {
  const { returnedPrompts, changeDraft, changeAttachments } = get();
  if (!returnedPrompts.has(queueItemId)) return;
  set({ returnedPrompts: new Set([...returnedPrompts].filter((id) => id !== queueItemId)) });
  changeDraft(sessionId, (text) => withoutPrompt(text, prompt));
  changeAttachments(sessionId, (files) => files.filter(({ id }) => !id.startsWith(queueItemId)));
}

/** A file that the service holds already. */
const uploadedAttachment = (resource: PromptResource, queueItemId = ''): PromptAttachment => ({
  id: `${queueItemId}:${resource.uri}`,
  name: resource.title ?? '',
  size: resource.size ?? 0,
  status: 'uploaded',
  resource,
});
