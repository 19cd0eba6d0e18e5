/**
 * Prompts that have left and of which the service has not been heard yet. One that it has not taken comes back into the
 * draft that it was written in; sent again unchanged, it goes out under its old id, so that the service knows it again.
 * They are kept with the drafts: what becomes of one that met the end of the application, the next start finds out.
 */
import { reportHandled } from '../../../shared/report-handled';
import type { PromptResource, ServerEventPayloads } from '../../../shared/types';
import { fetchChatQueue } from '../../services/chat-thread';
import { joinPrompts, withoutPrompt } from './drafts';
import { hasPromptForQueueItem, isLocalPromptPlaceholder } from './queued-prompts';
import type { StoreAccess } from './store-access';
import type { AppData, PromptAttachment, QueuedPrompt, SessionState } from './types';

type ReturnedPrompt = ServerEventPayloads['prompt.returned'];
type PromptStore = Pick<StoreAccess, 'get' | 'set'>;

export interface UnheardPrompt {
  sessionId: string;
  prompt: string;
  resources?: PromptResource[];
  /** It stands in a draft again. */
  isReturned?: boolean;
  /** It left in an earlier run, which nobody answers any more. */
  isLeftBehind?: boolean;
}

type Unheard = AppData['unheardPrompts'];

export const withUnheard = (
  unheard: Unheard,
  sessionId: string,
  { id, content, resources }: QueuedPrompt,
): Unheard => ({
  ...unheard,
  [id]: { sessionId, prompt: content, ...(resources?.length ? { resources } : {}) },
});

export function withoutUnheard(unheard: Unheard, isHeard: (id: string, prompt: UnheardPrompt) => boolean): Unheard {
  const left = Object.entries(unheard).filter(([id, prompt]) => !isHeard(id, prompt));
  return left.length === Object.keys(unheard).length ? unheard : Object.fromEntries(left);
}

/** Gives back a prompt that the service has not taken. */
export function returnPrompt({ get, set }: PromptStore, { sessionId, ...returned }: ReturnedPrompt): void {
  const { prompt, queueItemId, resources = [] } = returned;
  const { removeQueuedPrompts, changeDraft, changeAttachments } = get();
  if (queueItemId) {
    // It waits at the service, or the agent has it: only the answer to it was lost.
    const isQueued = get().sessions[sessionId]?.queuedPrompts.some(
      ({ id, confirmed }) => id === queueItemId && confirmed,
    );
    if (isQueued || get().unheardPrompts[queueItemId]?.isReturned) return;
    removeQueuedPrompts(sessionId, [queueItemId]);
    if (hasPromptForQueueItem(get().sessions[sessionId]?.messages ?? [], queueItemId)) return;
    const entry = { sessionId, prompt, isReturned: true, ...(resources.length ? { resources } : {}) };
    set({ unheardPrompts: { ...get().unheardPrompts, [queueItemId]: entry } });
  }
  // One of an earlier run must not come back into what the user has made of it since.
  changeDraft(sessionId, (text) => (queueItemId || !text.trim() ? joinPrompts(prompt, text) : text));
  changeAttachments(sessionId, (files) => [
    ...resources.map((resource) => uploadedAttachment(resource, queueItemId)),
    ...files,
  ]);
}

/** The page will not hear what becomes of the prompts that are on their way: each may be the only copy. */
export function returnUnansweredPrompts(store: PromptStore, { id, messages }: SessionState): void {
  for (const message of messages.toReversed()) {
    if (message.type !== 'user_prompt' || !isLocalPromptPlaceholder(message.uuid)) continue;
    const { prompt, queue_item_id: queueItemId, resources } = message;
    returnPrompt(store, { sessionId: id, prompt, queueItemId, resources });
  }
}

/** The service has the prompt, perhaps after all: what has come back and was left unchanged goes out of the draft. */
export function takeHeardPrompt(
  { get, set }: PromptStore,
  { sessionId, prompt, queueItemId = '' }: ReturnedPrompt,
): void {
  const { unheardPrompts, changeDraft, changeAttachments } = get();
  const unheard = unheardPrompts[queueItemId];
  if (!unheard) return;
  set({ unheardPrompts: withoutUnheard(unheardPrompts, (id) => id === queueItemId) });
  if (!unheard.isReturned) return;
  changeDraft(sessionId, (text) => withoutPrompt(text, prompt));
  changeAttachments(sessionId, (files) => files.filter(({ id }) => !id.startsWith(queueItemId)));
}

/** The session's transcript is here: what an earlier run left behind is in it, waits at the service, or never arrived. */
export async function settleLeftBehind(store: PromptStore, sessionId: string): Promise<void> {
  const ofSession = () =>
    Object.entries(store.get().unheardPrompts).filter(([, left]) => left.isLeftBehind && left.sessionId === sessionId);
  if (ofSession().length === 0) return;
  try {
    const { pending_messages: waiting = [] } = await fetchChatQueue(sessionId);
    // Each goes before what the draft holds: the last one first keeps their order.
    for (const [queueItemId, { prompt, resources }] of ofSession().reverse()) {
      const isWaiting = waiting.some(({ id }) => id === queueItemId);
      if (isWaiting) takeHeardPrompt(store, { sessionId, prompt, queueItemId });
      else returnPrompt(store, { sessionId, prompt, queueItemId, resources });
    }
  } catch (error) {
    // The next time that the transcript is read.
    reportHandled(error);
  }
}

/** The id under which a draft has left before, unless it was changed since. */
export function unchangedPromptId(
  { unheardPrompts }: Pick<AppData, 'unheardPrompts'>,
  sessionId: string,
  text: string,
  resources: PromptResource[] = [],
): string | undefined {
  const uris = (files: PromptResource[] = []) => files.map(({ uri }) => uri).join();
  return Object.entries(unheardPrompts).find(
    ([, unheard]) =>
      unheard.isReturned &&
      unheard.sessionId === sessionId &&
      unheard.prompt === text &&
      uris(unheard.resources) === uris(resources),
  )?.[0];
}

/** A file that the service holds already. */
const uploadedAttachment = (resource: PromptResource, queueItemId = ''): PromptAttachment => ({
  id: `${queueItemId}:${resource.uri}`,
  name: resource.title ?? '',
  size: resource.size ?? 0,
  status: 'uploaded',
  resource,
});
