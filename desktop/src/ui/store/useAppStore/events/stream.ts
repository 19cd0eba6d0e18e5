/** The fate of prompts that wait for the agent. */
import { confirmPendingPrompt, dequeueEchoedPrompt, isEchoed, upsertLocalPromptPlaceholder } from '../queued-prompts';
import { withFields } from '../session-record';
import { type EventHandlers, updateSession } from '../store-access';
import { returnPrompt, takeHeardPrompt } from '../unheard-prompts';

export const streamEvents: EventHandlers = {
  'stream.user_prompt': (store, { sessionId, prompt, queueItemId }) => {
    takeHeardPrompt(store, { sessionId, prompt, queueItemId });
    updateSession(store, sessionId, (record) => {
      const { queuedPrompts } = record;
      // It never waited here, or has left already: another prompt must not go in its place.
      if (queueItemId && !queuedPrompts.some(({ id }) => id === queueItemId)) return record;
      return withFields(record, { queuedPrompts: dequeueEchoedPrompt(queuedPrompts, queueItemId) });
    });
  },

  'stream.user_message_pending': (store, { sessionId, queueItemId, content, resources }) => {
    takeHeardPrompt(store, { sessionId, prompt: content, queueItemId });
    updateSession(store, sessionId, (record) => {
      const { messages, queuedPrompts } = record;
      const isQueued = queuedPrompts.some(({ id }) => id === queueItemId);
      if (!isQueued && isEchoed(messages, queueItemId)) return record;
      const prompt = { id: queueItemId ?? '', content, source: 'user_message' as const, confirmed: true, resources };
      return {
        ...record,
        messages: queueItemId ? upsertLocalPromptPlaceholder(messages, prompt) : messages,
        queuedPrompts: confirmPendingPrompt(queuedPrompts, queueItemId, content, resources),
      };
    });
  },

  'prompt.returned': returnPrompt,

  /** At the end of a turn the queue may still hold prompts, where it failed for instance: there the queue check decides. */
  'stream.user_message_pending_cleared': (store, { sessionId }) =>
    updateSession(store, sessionId, (record) =>
      record.status === 'running' && record.queuedPrompts.some(({ confirmed }) => confirmed)
        ? // One that is still on its way there can't be missed in the service's queue.
          { ...record, queuedPrompts: record.queuedPrompts.filter(({ confirmed }) => !confirmed) }
        : record,
    ),

  /** Also where it is no longer thought to wait: the transcript must not show what nobody will take up. */
  'stream.user_message_pending_canceled': (store, { sessionId, queueItemIds }) =>
    store.get().removeQueuedPrompts(sessionId, queueItemIds),
};
