/** Prompts that wait for the agent, and the local copies of them that the transcript shows until the echo comes. */
import type { PromptResource, SessionMessage, UserPromptMessage } from '../../../shared/types';
import type { QueuedPrompt } from './types';

const LOCAL_PROMPT_PREFIX = 'local-user-prompt:';

export const isLocalPromptPlaceholder = (uuid: unknown): boolean =>
  typeof uuid === 'string' && uuid.startsWith(LOCAL_PROMPT_PREFIX);

const withResources = (resources?: PromptResource[]) => (resources?.length ? { resources } : {});

export const localPromptPlaceholder = ({ id, content, resources }: QueuedPrompt): UserPromptMessage => ({
  type: 'user_prompt',
  uuid: `${LOCAL_PROMPT_PREFIX}${id}`,
  queue_item_id: id,
  prompt: content,
  author_role: 'self',
  ...withResources(resources),
});

export const fallbackQueuedPrompt = (content: string): QueuedPrompt => ({
  id: `queued-fallback-${crypto.randomUUID()}`,
  content,
  source: 'user_message',
  confirmed: true,
});

export const appendQueuedPrompt = (queue: QueuedPrompt[], prompt: QueuedPrompt): QueuedPrompt[] => [...queue, prompt];

export const hasPromptForQueueItem = (messages: SessionMessage[], queueItemId?: string): boolean =>
  Boolean(queueItemId) &&
  messages.some(
    (message) =>
      message.type === 'user_prompt' &&
      (message.queue_item_id === queueItemId || message.uuid === `${LOCAL_PROMPT_PREFIX}${queueItemId}`),
  );

/** The agent has taken the prompt up: the transcript holds more of it than our own copy. */
export const isEchoed = (messages: SessionMessage[], queueItemId?: string): boolean =>
  Boolean(queueItemId) &&
  messages.some(
    (message) =>
      message.type === 'user_prompt' &&
      message.queue_item_id === queueItemId &&
      !isLocalPromptPlaceholder(message.uuid),
  );

/** Shows a queued prompt. One that the back end has already echoed is left alone. */
export function upsertLocalPromptPlaceholder(messages: SessionMessage[], queued: QueuedPrompt): SessionMessage[] {
  if (!hasPromptForQueueItem(messages, queued.id)) return [...messages, localPromptPlaceholder(queued)];
  const index = messages.findIndex((message) => isPlaceholderOf(message, new Set([queued.id])));
  const held = messages[index] as UserPromptMessage | undefined;
  if (!held || (held.prompt === queued.content && !queued.resources?.length)) return messages;
  return messages.with(index, { ...held, prompt: queued.content, ...withResources(queued.resources) });
}

const isPlaceholderOf = (message: SessionMessage, queueItemIds: ReadonlySet<string>): message is UserPromptMessage =>
  message.type === 'user_prompt' &&
  isLocalPromptPlaceholder(message.uuid) &&
  queueItemIds.has(message.queue_item_id ?? '');

export function removeLocalPromptPlaceholders(
  messages: SessionMessage[],
  queueItemIds: ReadonlySet<string>,
): SessionMessage[] {
  if (!messages.some((message) => isPlaceholderOf(message, queueItemIds))) return messages;
  return messages.filter((message) => !isPlaceholderOf(message, queueItemIds));
}

/** The back end reports a prompt as waiting. Without an id it is known by its text. */
export function confirmPendingPrompt(
  queue: QueuedPrompt[],
  queueItemId: string | undefined,
  content: string,
  resources?: PromptResource[],
): QueuedPrompt[] {
  const confirm = (index: number) =>
    queue.with(index, { ...queue[index]!, content, confirmed: true, ...withResources(resources) });
  if (queueItemId) {
    const index = queue.findIndex(({ id }) => id === queueItemId);
    if (index >= 0) return confirm(index);
    return [
      ...queue,
      { id: queueItemId, content, source: 'user_message', confirmed: true, ...withResources(resources) },
    ];
  }
  const index = queue.findIndex((prompt) => !prompt.confirmed && prompt.content === content);
  if (index >= 0) return confirm(index);
  return queue.some((prompt) => prompt.content === content) ? queue : [...queue, fallbackQueuedPrompt(content)];
}

/** The back end has started a prompt; one that it doesn't name is the oldest. */
export function dequeueEchoedPrompt(queue: QueuedPrompt[], queueItemId?: string): QueuedPrompt[] {
  if (queue.length === 0) return queue;
  const isNamed = queueItemId && queue.some(({ id }) => id === queueItemId);
  return isNamed ? queue.filter(({ id }) => id !== queueItemId) : queue.slice(1);
}
