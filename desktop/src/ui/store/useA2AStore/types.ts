import type { A2AConversation, A2AMessage } from '../../../shared/a2a-records';
import type { DealCommerce } from '../../../shared/deal-commerce';
import type { ServerEvent } from '../../../shared/types';
import type { UserScope } from '../user-scope';

/** Where the next older page of messages ends. */
export interface MessagesCursor {
  created_at: string;
  id: string;
}

export interface A2AData {
  conversations: A2AConversation[];
  /** There is a list to show, from the service or from the offline copy. */
  conversationsLoaded: boolean;
  cacheHydrated: boolean;
  selectedConversationId: string | null;
  /** Of the open conversation, oldest first. */
  messages: A2AMessage[];
  /** The newest messages of the conversations opened last, in the order in which they were written. */
  messagesByConversationId: ReadonlyMap<string, A2AMessage[]>;
  /** The deal of the open conversation. */
  commerce: DealCommerce | null;
  messagesError: string | null;
  messagesHistoryError: string | null;
  /** By the agent's thread that they belong to. */
  linkedConversations: Record<string, A2AConversation[]>;
  /** Conversations that wait for the user. */
  pendingCount: number;
  loading: boolean;
  messagesLoading: boolean;
  messagesLoadingOlder: boolean;
  hasMoreMessages: boolean;
  nextMessagesBefore: MessagesCursor | null;
  actionLoading: boolean;
  actionInFlight: string | null;
  error: string | null;
  errorCode: string | null;
  /** The address that a new conversation is written to. */
  composeTarget: string | null;
  composeTargetDisplayName: string | null;
  newChatOpen: boolean;
}

export interface ReplyOptions {
  /** Upload ids. */
  attachments?: string[];
  remoteContextId?: string | null;
  replyToMessageId?: string | null;
  /** It stands in the conversation already, under this id. */
  shownAs?: string;
}

export interface UnsentReply {
  content: string;
  /** Upload ids. */
  attachments: string[];
}

/** Actions answer true when the service has taken them; else `error` says why. */
export interface A2AActions {
  hydrateCache: () => Promise<void>;
  loadConversations: (actionId?: string, options?: { silent?: boolean; staleMs?: number }) => Promise<void>;
  ensureConversationsLoaded: () => Promise<void>;
  loadPendingCount: (actionId?: string) => Promise<void>;
  loadLinkedConversations: (threadId: string) => Promise<void>;
  selectConversation: (id: string | null) => void;
  setComposeTarget: (address: string | null, displayName?: string) => void;
  openNewChat: () => void;
  closeNewChat: () => void;
  clearError: () => void;

  loadMessages: (conversationId: string, options?: { afterSequence?: number }) => Promise<boolean>;
  loadOlderMessages: () => Promise<void>;
  /** Brings the open conversation up to date with what may have been missed. */
  catchUp: () => Promise<void>;

  archiveConversation: (id: string) => Promise<boolean>;
  setAgentProcessingEnabled: (id: string, enabled: boolean) => Promise<boolean>;
  acceptConversation: (id: string, instructions?: string | null, messageId?: string | null) => Promise<boolean>;
  rejectConversation: (id: string, messageId?: string | null) => Promise<boolean>;
  /** Leaves out of a reply what has arrived already; null when that can't be told now. */
  withoutArrived: (id: string, reply: UnsentReply) => Promise<UnsentReply | null>;
  /** Shows a reply that waits for those before it; gives the id under which it stands there. */
  showReply: (id: string, content: string, replyToMessageId?: string) => string;
  /** Takes out replies that go back into the composer. */
  hideReplies: (id: string, shown: string[]) => void;
  replyToConversation: (id: string, content: string, final?: boolean, options?: ReplyOptions) => Promise<boolean>;
  resolveConversation: (
    id: string,
    action: 'accept' | 'thats_me' | 'ignore',
    replyText?: string | null,
    messageId?: string | null,
  ) => Promise<boolean>;
  /** The new conversation's id, empty when it was sent and the service didn't name one; null when it was not sent. */
  initiateConversation: (
    to: string,
    message: string,
    attachments?: string[],
    options?: { sourceAgentSlug?: string },
  ) => Promise<string | null>;
  handleServerEvent: (event: ServerEvent) => void;
  resetStore: () => void;
}

export type A2AState = A2AData & A2AActions;

/** What the parts of the store work with. */
export interface A2AAccess {
  get: () => A2AState;
  set: (change: Partial<A2AData> | ((state: A2AState) => Partial<A2AData>)) => void;
  user: UserScope;
}

export const initialData: A2AData = {
  conversations: [],
  conversationsLoaded: false,
  cacheHydrated: false,
  selectedConversationId: null,
  messages: [],
  messagesByConversationId: new Map(),
  commerce: null,
  messagesError: null,
  messagesHistoryError: null,
  linkedConversations: {},
  pendingCount: 0,
  loading: false,
  messagesLoading: false,
  messagesLoadingOlder: false,
  hasMoreMessages: false,
  nextMessagesBefore: null,
  actionLoading: false,
  actionInFlight: null,
  error: null,
  errorCode: null,
  composeTarget: null,
  composeTargetDisplayName: null,
  newChatOpen: false,
};

export const NO_ERROR = { error: null, errorCode: null };

export const NO_SELECTION = {
  selectedConversationId: null,
  messages: [],
  commerce: null,
  messagesError: null,
  messagesHistoryError: null,
  messagesLoadingOlder: false,
  hasMoreMessages: false,
  nextMessagesBefore: null,
  composeTarget: null,
  composeTargetDisplayName: null,
  newChatOpen: false,
};
