/** What an agent asks before it goes on, and how much it may do unasked. */
import type { ServerEventType } from '../../../../shared/types';
import { settleAnswerDraft } from '../answer-drafts';
import { addInterruptPlaceholders, isInterrupt, removeInterruptPlaceholder } from '../interrupts';
import { mayOpenByItself } from '../selection';
import { withFields } from '../session-record';
import { type EventHandlers, updateSession } from '../store-access';
import { reopenInterruptedTool } from '../tool-data';

/**
 * `permissionEvents` below has a handler for these same types; the two are written out separately,
 * so a new type has to go into both.
 */
export const PERMISSION_EVENT_TYPES: readonly ServerEventType[] = [
  'permission.request',
  'permission.dismissed',
  'permission.mode',
  'permission.mode.pending',
  'permission.mode.failed',
];

export const isPermissionEvent = (type: ServerEventType): boolean => PERMISSION_EVENT_TYPES.includes(type);

/**
 * A change of mode goes through two steps: the pending event stores the wish beside the mode in
 * force, then either `permission.mode` puts the new mode in force or the failure drops the wish
 * and leaves the old mode.
 */
export const permissionEvents: EventHandlers = {
  'permission.request': (store, { sessionId, ...request }) => {
    // The request is recorded below whether or not the session may come to the front.
    if (mayOpenByItself(store.get())) store.get().setActiveSessionId(sessionId);
    updateSession(store, sessionId, (record) => {
      const { permissionRequests, toolData } = record;
      // The same request may come twice: with `a` held, another `a` leaves the list as it is,
      // while `b` makes it `a, b`.
      const isHeld = permissionRequests.some(({ toolUseId }) => toolUseId === request.toolUseId);
      return withFields(record, {
        messages: addInterruptPlaceholders(record.messages, [request]),
        toolData: reopenInterruptedTool(toolData, request.toolCallId || request.toolUseId),
        permissionRequests: isHeld ? permissionRequests : [...permissionRequests, request],
      });
    });
  },

  /** Without an id every request of the session is answered. */
  'permission.dismissed': (store, { sessionId, toolUseId }) => {
    // Read before the update below empties the list, or there would be no ids left to settle when
    // none is given.
    const requests = store.get().sessions[sessionId]?.permissionRequests ?? [];
    for (const id of toolUseId ? [toolUseId] : requests.map((request) => request.toolUseId)) {
      void settleAnswerDraft(store, sessionId, id);
    }
    updateSession(store, sessionId, (record) => {
      const { messages, permissionRequests } = record;
      const open = toolUseId ? permissionRequests.filter((request) => request.toolUseId !== toolUseId) : [];
      // Without an id the interrupts that history brought go too, not just the placeholders.
      const left = toolUseId
        ? removeInterruptPlaceholder(messages, toolUseId)
        : messages.filter((message) => !isInterrupt(message));
      // `filter` builds a new array even where nothing is dropped. It can only shorten, so an
      // equal length means equal content, and the old array is kept.
      return withFields(record, {
        messages: left.length === messages.length ? messages : left,
        permissionRequests: open.length === permissionRequests.length ? permissionRequests : open,
      });
    });
  },

  'permission.mode.pending': (store, { sessionId, permissionMode }) =>
    updateSession(store, sessionId, (record) => withFields(record, { pendingPermissionMode: permissionMode })),
  'permission.mode.failed': (store, { sessionId }) =>
    updateSession(store, sessionId, (record) => withFields(record, { pendingPermissionMode: undefined })),
  'permission.mode': (store, { sessionId, permissionMode }) =>
    updateSession(store, sessionId, (record) =>
      withFields(record, { permissionMode, pendingPermissionMode: undefined }),
    ),
};
