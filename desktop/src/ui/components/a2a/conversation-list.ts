/** What the list of conversations shows and finds. */
import type { A2AConversation } from '../../../shared/a2a-records';
import {
  type ConversationDisplayInfo,
  conversationDisplayInfo,
  getConversationHeader,
  sortConversationsByUpdated,
} from './conversation-display';
import { getCallerChannel } from './parties';

/** Whom the user is known as. */
export interface CurrentUser {
  displayName: string | null;
  username: string | null;
}

/**
 * The header is worked out first because the display info is built from it; the username goes into
 * both steps.
 */
export const describeConversation = (
  conversation: A2AConversation,
  { displayName, username }: CurrentUser,
): ConversationDisplayInfo =>
  conversationDisplayInfo(conversation, getConversationHeader(conversation, displayName, username), username);

/**
 * Only the exact value 'hidden' drops a conversation, so one without a visibility stays listed.
 * The filter makes a new array, so sorting gets that one and not the caller's.
 */
export const listedConversations = (conversations: A2AConversation[]): A2AConversation[] =>
  sortConversationsByUpdated(conversations.filter(({ visibility }) => visibility !== 'hidden'));

/** Each conversation is described once for all letters of a search. */
export function createConversationSearch(user: CurrentUser) {
  // The text is kept per object, not per id: a conversation changed in place would still be found
  // by its old text, so updates have to arrive as new objects. The user is fixed too, so a changed
  // name needs a new search.
  const texts = new WeakMap<A2AConversation, string>();
  const textOf = (conversation: A2AConversation): string => {
    const { title, detail } = describeConversation(conversation, user);
    const { source, last_message, caller_identity } = conversation;
    // For other sources this is false, which becomes an empty string below.
    const channel = source === 'channel' && getCallerChannel(conversation);
    return [title, detail, last_message, channel, caller_identity]
      .map((text) => text || '')
      .join(' ')
      .toLowerCase();
  };
  // `wanted` must already be in lower case, since only the stored text is lowered here. An empty
  // string matches each conversation.
  return (conversation: A2AConversation, wanted: string): boolean => {
    const text = texts.get(conversation) ?? textOf(conversation);
    texts.set(conversation, text);
    return text.includes(wanted);
  };
}
