/** The fate of prompts that wait for the agent. */
import { joinPrompts, uploadedAttachment } from '../drafts';
import {
  confirmPendingPrompt,
  dequeueEchoedPrompt,
  hasPromptForQueueItem,
  upsertLocalPromptPlaceholder,
} from '../queued-prompts';
import { withFields } from '../session-record';
import { type EventHandlers, updateSession } from '../store-access';

export const streamEvents: EventHandlers = {
  'stream.user_prompt': (store, { sessionId, queueItemId }) =>
    updateSession(store, sessionId, (record) =>
      withFields(record, { queuedPrompts: dequeueEchoedPrompt(record.queuedPrompts, queueItemId) }),
    ),

  'stream.user_message_pending': (store, { sessionId, queueItemId, content, resources }) =>
    updateSession(store, sessionId, (record) => {
      const { messages, queuedPrompts } = record;
      const isQueued = queuedPrompts.some(({ id }) => id === queueItemId);
      if (!isQueued && hasPromptForQueueItem(messages, queueItemId)) return record;
      const prompt = { id: queueItemId ?? '', content, source: 'user_message' as const, confirmed: true, resources };
      return {
        ...record,
        messages: queueItemId ? upsertLocalPromptPlaceholder(messages, prompt) : messages,
        queuedPrompts: confirmPendingPrompt(queuedPrompts, queueItemId, content, resources),
      };
    }),

  'prompt.returned': (store, { sessionId, prompt, queueItemId, resources = [] }) => {
    const { removeQueuedPrompts, changeDraft, changeAttachments } = store.get();
    if (queueItemId) removeQueuedPrompts(sessionId, [queueItemId]);
    // One of an earlier run must not come back into what the user has made of it since.
    changeDraft(sessionId, (text) => (queueItemId || !text.trim() ? joinPrompts(prompt, text) : text));
    changeAttachments(sessionId, (attachments) => [...resources.map(uploadedAttachment), ...attachments]);
  },

  /** At the end of a turn the queue may still hold prompts, where it failed for instance: there the queue check decides. */
  'stream.user_message_pending_cleared': (store, { sessionId }) =>
    updateSession(store, sessionId, (record) =>
      record.status === 'running' && record.queuedPrompts.length ? { ...record, queuedPrompts: [] } : record,
    ),

  'stream.user_message_pending_canceled': (store, { sessionId, queueItemIds }) => {
    if (store.get().sessions[sessionId]?.queuedPrompts.length) {
      store.get().removeQueuedPrompts(sessionId, queueItemIds);
    }
  },
};
