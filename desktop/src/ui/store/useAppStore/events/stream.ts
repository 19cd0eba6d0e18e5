/** What a running turn sends: messages, tool output and the fate of waiting prompts. */
import { extractChannelDisplayText } from '../../../../shared/format';
import { resortAfterInsert, upsertSessionMessage } from '../message-order';
import {
  confirmPendingPrompt,
  dequeueEchoedPrompt,
  hasPromptForQueueItem,
  upsertLocalPromptPlaceholder,
} from '../queued-prompts';
import { deriveSessionTitle, withFields } from '../session-record';
import { type EventHandlers, updateSession } from '../store-access';
import { applyMessageToolData, applyToolProgress } from '../tool-data';
import { refreshWrittenFiles } from './written-files';

export const streamEvents: EventHandlers = {
  'stream.message': (store, { sessionId, message }) => {
    updateSession(store, sessionId, (record) => {
      const { messages, replaced } = upsertSessionMessage(record.messages, message);
      const isPrompt = message.type === 'user_prompt';
      const { toolData, toolEventIds } = applyMessageToolData(record, message);
      return withFields(record, {
        messages: resortAfterInsert(messages, message, replaced),
        toolData,
        toolEventIds,
        executionPhase: isPrompt ? record.executionPhase : undefined,
        ...(isPrompt
          ? {
              title: deriveSessionTitle(message.prompt) ?? record.title,
              lastPrompt: extractChannelDisplayText(message.prompt) || record.lastPrompt,
            }
          : {}),
      });
    });
    refreshWrittenFiles(sessionId, message, store.get().sessions[sessionId]?.messages ?? []);
  },

  'stream.tool_progress': (store, { sessionId, toolCallId, content, eventId }) =>
    updateSession(store, sessionId, (record) => {
      const { toolData, toolEventIds } = applyToolProgress(record, toolCallId, content, eventId);
      return withFields(record, { toolData, toolEventIds });
    }),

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

  'stream.user_message_pending_cleared': (store, { sessionId }) =>
    updateSession(store, sessionId, (record) =>
      record.queuedPrompts.length ? { ...record, queuedPrompts: [] } : record,
    ),

  'stream.user_message_pending_canceled': (store, { sessionId, queueItemIds }) => {
    if (store.get().sessions[sessionId]?.queuedPrompts.length) {
      store.get().removeQueuedPrompts(sessionId, queueItemIds);
    }
  },
};
