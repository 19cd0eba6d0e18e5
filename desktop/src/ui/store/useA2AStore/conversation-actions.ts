/** What the user does with a conversation. */
import { getErrorMessage } from '../../../shared/api-errors';
import { singleFlight } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import { isText } from '../../../shared/values';
import { extractErrorCode, jsonRequest } from '../../services/api-client';
import { desktopBridge } from '../../services/desktop-bridge';
import type { ConversationList } from './conversation-list';
import { buildOptimisticMessage, confirmOptimisticMessage, fetchNewestMessages, newTemporaryId } from './message-list';
import type { OpenConversation } from './open-conversation';
import { a2aFetch, conversationPath, expectSuccess, isRefused } from './requests';
import { type A2AAccess, type A2AActions, type A2AData, NO_ERROR, NO_SELECTION } from './types';
import { beginFirstMessage, endFirstMessage, type FirstMessage, findFirstMessage } from './unanswered-first-message';
import { beginReply, endReply, findReply, withoutArrived } from './unanswered-replies';

/** What was done is shown as done, however long the lists take to come. */
const LONGEST_REFRESH_MS = 2000;

type ConversationActions = Pick<
  A2AActions,
  | 'archiveConversation'
  | 'setAgentProcessingEnabled'
  | 'acceptConversation'
  | 'rejectConversation'
  | 'withoutArrived'
  | 'showReply'
  | 'hideReplies'
  | 'replyToConversation'
  | 'resolveConversation'
  | 'initiateConversation'
>;

async function forAWhile(refresh: unknown[]): Promise<void> {
  // `allSettled` keeps a failed refresh from failing the action, and it accepts plain values such
  // as the `false` of a skipped load. After 2000 ms the refreshes go on, but nobody waits for
  // them.
  await Promise.race([Promise.allSettled(refresh), new Promise((resolve) => setTimeout(resolve, LONGEST_REFRESH_MS))]);
}

/**
 * Tells whether the user is still where an action began; `begin` opens the new conversation only
 * then.
 */
const isSameView = (one: A2AData, other: A2AData): boolean =>
  one.selectedConversationId === other.selectedConversationId &&
  one.composeTarget === other.composeTarget &&
  one.newChatOpen === other.newChatOpen;

/**
 * Attachment ids in the form of the request: ['a', 'b'] becomes [{ upload_id: 'a' }, { upload_id:
 * 'b' }], and no ids become an empty list.
 */
const asUploads = (ids: string[] = []) => ids.map((upload_id) => ({ upload_id }));
const post = (path: string, body?: object) => a2aFetch(path, body ? jsonRequest('POST', body) : { method: 'POST' });

/** Sends what may have arrived already, or arrives although only the answer is lost; `lookFor` gives that answer. */
async function sendOnce(
  request: () => Promise<Response>,
  lookFor: () => Promise<Response | undefined>,
  isAgain: boolean,
): Promise<Response> {
  // On a repeat the search comes before the sending. If the search itself fails, the error goes
  // out and nothing is sent, because a second copy might otherwise arrive.
  const earlier = isAgain && (await lookFor());
  if (earlier) return earlier;
  try {
    return await request();
  } catch (error) {
    // After a refusal there is nothing to look for. After any other error the request may have
    // arrived; a search that fails or finds nothing leaves the first error to be thrown.
    const arrived = isRefused(error) ? undefined : await lookFor().catch(() => undefined);
    if (arrived) return arrived;
    throw error;
  }
}

export function createConversationActions(
  { get, set, user }: A2AAccess,
  list: ConversationList,
  open: OpenConversation,
): ConversationActions {
  // Clears the busy state. A `finish` may set it early, when the user needn't wait for what is
  // left.
  const ended = { actionLoading: false, actionInFlight: null };

  // The list, the count and the messages are loaded side by side; the messages only if this
  // conversation is open.
  const refreshAfterAction = (id: string) =>
    forAWhile([list.refresh(), get().loadPendingCount(), open.isOpen(id) && get().loadMessages(id)]);

  /** `finish` does what follows once the service has taken the request; nothing when it has not. */
  async function act<Result>(
    name: string,
    fallback: string,
    send: () => Promise<Response>,
    finish: (reply: Response) => Promise<Result>,
    takeBack?: (error: unknown) => void,
  ): Promise<Result | undefined> {
    // Taken before the request, to tell after each wait whether the same user is still signed in.
    // For another user neither `finish` nor `takeBack` runs.
    const isSame = user.same();
    set({ actionLoading: true, actionInFlight: name, ...NO_ERROR });
    try {
      const reply = await expectSuccess(await send(), fallback);
      if (!isSame()) return undefined;
      list.written();
      // The action stays in flight until `finish` is through. An error thrown in it is handled
      // like a failed request, takeBack included, so `finish` has to catch what shouldn't undo an
      // action that the service has taken.
      const result = await finish(reply);
      if (isSame()) set(ended);
      return result;
    } catch (error) {
      reportHandled(error);
      if (!isSame()) return undefined;
      // Runs before the error text is set. That `set` leaves `errorCode` alone, so a code put
      // there by `takeBack` stays.
      takeBack?.(error);
      set({ ...ended, error: getErrorMessage(error, fallback) });
      return undefined;
    }
  }

  /** Answers a request of the other side; the agent then goes on. */
  const decide = async (id: string, decision: 'accept' | 'reject', body: object): Promise<boolean> => {
    const send = () => post(conversationPath(id, decision), body);
    const isTaken = await act(`${decision}_conversation`, `Failed to ${decision} conversation`, send, async () => {
      // Shown at once, before the refresh brings the service's own state.
      list.change(id, { status: 'working' });
      await refreshAfterAction(id);
      return true;
    });
    // `act` gives undefined after a failure or a change of user; callers get a plain false for
    // both.
    return isTaken === true;
  };

  /** Whoever comes back to a first message while it is on its way can press "Send" once more. */
  const firstMessages = singleFlight<string, string | null>();

  const begin = async (body: FirstMessage): Promise<string | null> => {
    const fallback = 'Failed to start conversation';
    // The view at the time of sending, compared later with the one that the user has by then.
    const before = get();
    const { since, isAgain } = beginFirstMessage(body, before);
    const lookFor = async () => {
      // Searches a newly fetched list, not the one in the store. What is found is wrapped as a
      // reply with its `id` as `context_id`, so that `finish` reads a found conversation and a
      // fresh answer in the same way.
      const arrived = await findFirstMessage(body, since, await list.fetch());
      return arrived && Response.json({ ...arrived, context_id: arrived.id });
    };
    // Checked inside the request, so that a refusal is thrown within `sendOnce`, which must tell
    // it from a lost answer.
    const request = async () => expectSuccess(await post('/api/a2a/conversations/initiate', body), fallback);
    const send = () => sendOnce(request, lookFor, isAgain);
    const finish = async (answer: Response) => {
      endFirstMessage();
      // The message has been taken even if the answer can't be read, so an unreadable body counts
      // as an empty one instead of an error.
      const { thread_id, agent_slug, context_id } = (await answer.json().catch(() => null)) ?? {};
      // Ends the busy state before the refresh, which may take up to 2000 ms.
      set(ended);
      const agentSlug = isText(agent_slug) ? agent_slug.trim() : '';
      if (isText(thread_id) && thread_id && agentSlug) {
        const payload = { threadId: thread_id, agentSlug };
        desktopBridge()?.sendClientEvent?.({ type: 'session.subscribe-thread', payload });
      }
      const isSame = user.same();
      await forAWhile([list.refresh()]);
      const id = isText(context_id) ? context_id : '';
      // Whoever reads or writes something else by now goes on with that.
      if (id && isSame() && isSameView(get(), before)) get().selectConversation(id);
      // An empty string means that the message was sent but its conversation isn't known; null,
      // from the `??` below, means that it failed or the user changed.
      return id;
    };
    const takeBack = (error: unknown) => {
      // Only a refusal settles the matter. After a lost answer the note of the message stays, so
      // that the next try can look for it before sending.
      if (isRefused(error)) endFirstMessage();
      set({ errorCode: extractErrorCode(error) ?? null });
    };
    return (await act('initiate_conversation', fallback, send, finish, takeBack)) ?? null;
  };

  return {
    archiveConversation: async (id) => {
      const send = () => post(conversationPath(id, 'archive'));
      const isTaken = await act('archive_conversation', 'Failed to archive conversation', send, async () => {
        // The conversation leaves the list without a reload, and the selection is cleared only if
        // it was this one. The offline copy is written after that, so that it lacks the
        // conversation too.
        set(({ conversations, selectedConversationId }) => ({
          ...ended,
          conversations: conversations.filter((conversation) => conversation.id !== id),
          ...(selectedConversationId === id ? NO_SELECTION : {}),
        }));
        list.keepCopy();
        await get().loadPendingCount();
        return true;
      });
      return isTaken === true;
    },

    setAgentProcessingEnabled: async (id, enabled) => {
      const isSame = user.same();
      const flagOf = () => get().conversations.find((conversation) => conversation.id === id)?.agent_processing_enabled;
      // A missing flag counts as switched on; only an explicit false is off.
      const before = flagOf() !== false;
      const show = (agent_processing_enabled: boolean) => {
        list.change(id, { agent_processing_enabled });
        list.keepCopy();
      };
      // The hold begins before the new value is shown, and `finally` releases it on every way out,
      // a change of user included.
      const release = list.holdAgentProcessing(id, enabled);
      show(enabled);
      const fallback = 'Failed to update agent processing';
      try {
        const reply = await a2aFetch(conversationPath(id, 'agent-processing'), jsonRequest('PUT', { enabled }));
        await expectSuccess(reply, fallback);
        if (!isSame()) return false;
        list.written();
        set(NO_ERROR);
        return true;
      } catch (error) {
        reportHandled(error);
        if (!isSame()) return false;
        // Takes back only its own value. If switching off fails and the flag is still false, the
        // earlier value returns; if something else has changed it meanwhile, that stays.
        if (flagOf() === enabled) show(before);
        set({ error: getErrorMessage(error, fallback), errorCode: extractErrorCode(error) ?? null });
        return false;
      } finally {
        release();
      }
    },

    acceptConversation: (id, instructions, messageId = null) =>
      decide(id, 'accept', { instructions: instructions || null, message_id: messageId }),
    rejectConversation: (id, messageId = null) => decide(id, 'reject', { message_id: messageId }),

    resolveConversation: async (id, action, replyText, messageId) => {
      // Only the name of the action in flight is folded: 'accept' gives `resolve_accept`, and
      // anything other than the two listed gives `resolve_ignore`. The request carries the action
      // unchanged.
      const name = ['accept', 'thats_me'].includes(action) ? `resolve_${action}` : 'resolve_ignore';
      const body = { action, reply_text: replyText || null, message_id: messageId || null };
      const send = () => post(conversationPath(id, 'resolve'), body);
      const isTaken = await act(name, 'Failed to resolve conversation', send, async () => {
        await refreshAfterAction(id);
        return true;
      });
      return isTaken === true;
    },

    withoutArrived: async (id, reply) => {
      const isSame = user.same();
      try {
        // This calls the imported function, not the method itself. The `await` is needed for a
        // rejection to land in the `catch` here. Null tells the caller that the check failed.
        return await withoutArrived(id, reply);
      } catch (error) {
        reportHandled(error);
        if (isSame()) set({ error: getErrorMessage(error, 'Failed to send reply') });
        return null;
      }
    },

    showReply: (id, content, replyToMessageId) => {
      const own = buildOptimisticMessage(newTemporaryId(), content, replyToMessageId);
      // The id is returned even when the conversation isn't open and nothing is shown. It can be
      // passed on as `shownAs` to `replyToConversation`, or to `hideReplies`.
      if (open.isOpen(id)) open.changeMessages(id, (messages) => [...messages, own]);
      return own.id;
    },

    hideReplies: (id, shown) =>
      open.changeMessages(id, (messages) => messages.filter((message) => !shown.includes(message.id))),

    replyToConversation: async (
      id,
      content,
      final = false,
      { attachments, remoteContextId, replyToMessageId, shownAs } = {},
    ) => {
      const reply = {
        content,
        final,
        attachments: asUploads(attachments),
        remote_context_id: remoteContextId || null,
        reply_to_message_id: replyToMessageId || null,
      };
      // The id goes to the service as `client_message_id` and also names the message in the view,
      // so `lookFor`, the confirmation and the taking back all mean the same reply.
      const { id: clientId, isAgain } = beginReply(id, reply, shownAs);
      const own = buildOptimisticMessage(clientId, content, replyToMessageId);
      open.changeMessages(id, (messages) => {
        // A reply that `showReply` has put there is replaced where it stands, so the order doesn't
        // jump. Otherwise it is added at the end, and only if the conversation is open.
        const place = messages.findIndex((message) => message.id === shownAs);
        if (place >= 0) return messages.with(place, own);
        return open.isOpen(id) ? [...messages, own] : messages;
      });

      const fallback = 'Failed to send reply';
      const lookFor = async () => {
        const arrived = findReply(await fetchNewestMessages(id), clientId);
        return arrived && Response.json({ message_id: arrived.id });
      };
      const body = { ...reply, client_message_id: clientId };
      const request = async () => expectSuccess(await post(conversationPath(id, 'reply'), body), fallback);
      const send = () => sendOnce(request, lookFor, isAgain);
      const finish = async (answer: Response) => {
        endReply(id, clientId, true);
        const { message_id } = (await answer.json().catch(() => null)) ?? {};
        const serverId = isText(message_id) ? message_id.trim() : '';
        // Without a usable id in the answer the message keeps its temporary one.
        if (serverId) open.changeMessages(id, (messages) => confirmOptimisticMessage(messages, clientId, serverId));
        // It stands there already; whoever writes on doesn't wait for the lists.
        list.scheduleReload();
        if (open.isOpen(id)) void get().loadMessages(id);
        return true;
      };
      const takeBack = (error: unknown) => {
        // The last argument is true where the outcome is certain, taken or refused, and false
        // where the reply may still have arrived. The shown message is removed in either case.
        endReply(id, clientId, isRefused(error));
        get().hideReplies(id, [clientId]);
      };
      return (await act('reply_conversation', fallback, send, finish, takeBack)) === true;
    },

    initiateConversation: (to, message, attachments, { sourceAgentSlug } = {}) => {
      // A blank slug is left out altogether, so that it gives the same body as none.
      const slug = sourceAgentSlug?.trim();
      const source = slug ? { source_agent_slug: slug } : {};
      const body = { to, message, attachments: asUploads(attachments), ...source };
      // The whole body is the key: the same text, recipient, attachments and source join the
      // request under way and get its result, while any difference starts a message of its own.
      return firstMessages(JSON.stringify(body), () => begin(body));
    },
  };
}
