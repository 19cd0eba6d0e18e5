/** What all parts of an open conversation need to know of it: who takes part, how they are called and pictured. */
import { useEffect, useMemo } from 'react';
import type { A2AConversation, A2AParticipant, A2AParticipants } from '../../../shared/a2a-records';
import type { AgentRecord } from '../../../shared/types';
import { trimmed } from '../../../shared/values';
import { useAgentsStore } from '../../store/useAgentsStore';
import { type Connection, useConnectionsStore } from '../../store/useConnectionsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { type ConversationPresentation, classifyConversation } from './classify-conversation';
import { type CurrentUser, describeConversation } from './conversation-list';
import {
  buildHeaderParties,
  getLinkedAgentThreads,
  type HeaderLayout,
  hasLocalAgent,
  usernameFromAddress,
} from './header-parties';
import { firstText } from './names';
import { getCallerParticipant } from './parties';
import { useCurrentUser } from './useCurrentUser';

export interface ConversationView {
  /**
   * A copy without the fields in CHANGING, so unread_count, for one, has to be read from the
   * record itself.
   */
  conversation: A2AConversation;
  participants: A2AParticipants;
  presentation: ConversationPresentation;
  title: string;
  /** For an agent that nothing else names. */
  agentName: string;
  /** The user's agent, as the composer speaks of it; empty where none takes part. */
  assistantName: string;
  isChannel: boolean;
  caller: A2AParticipant | undefined;
  /**
   * Falls back to the caller's identity, and then to agentName.
   */
  callerName: string;
  /** Whether one message can be answered by itself. */
  allowsReply: boolean;
  /** Whether the user's agent can be told to leave new messages alone. */
  hasAgentSwitch: boolean;
  header: HeaderLayout;
  /**
   * Null as long as no profile is there to take it from.
   */
  currentUsername: string | null;
  currentUserAvatarUrl: string | null;
  counterpartyUsername: string | null;
  /**
   * Known only through a connection; null for everybody else.
   */
  counterpartyUserAvatarUrl: string | null;
  localAgents: AgentRecord[];
}

/** What changes with every message and is read elsewhere. */
const CHANGING: ReadonlySet<string> = new Set<keyof A2AConversation>([
  'agent_processing_enabled',
  'commerce',
  'last_message',
  'last_message_authored_by',
  'last_message_from',
  'last_read_message_at',
  'pending_review_count',
  'status',
  'unread_count',
  'updated_at',
]);

/** The list brings new records all the time; the messages are drawn anew only for one that says something else. */
function useSteady(conversation: A2AConversation): A2AConversation {
  // The replacer drops these keys at every depth, not just at the top, so a nested field called
  // status is lost as well. A field that the messages are to follow must not be in CHANGING.
  const text = JSON.stringify(conversation, (key, value) => (CHANGING.has(key) ? undefined : value));
  // The text is the dependency: two records that differ only in unread_count give the same text,
  // and so the same object as before.
  return useMemo(() => JSON.parse(text), [text]);
}

/**
 * Joins the steadied conversation with the stores. Everything returned keeps its identity until
 * one of these inputs changes, so parts that depend on the view aren't drawn anew for a mere new
 * record.
 */
export function useConversationView(record: A2AConversation): ConversationView {
  const conversation = useSteady(record);
  const currentUser = useCurrentUser();
  const currentUserAvatarUrl = useProfileStore(({ profile }) => profile?.avatar_url || null);
  const localAgents = useAgentsStore(({ agents }) => agents);
  const connections = useConnectionsStore((state) => state.connections);
  const hasConnections = connections.length > 0;

  useEffect(() => {
    // Connections are asked for only while there are none. The dependency is a yes or no, so going
    // from none to three runs the effect again and loads the agents once more, while going from
    // three to four does not.
    if (!hasConnections) void useConnectionsStore.getState().loadConnections();
    void useAgentsStore.getState().loadAgents();
  }, [hasConnections]);

  return useMemo(
    () => ({
      ...describeView(conversation, currentUser, localAgents, connections),
      currentUserAvatarUrl,
      localAgents,
    }),
    [conversation, currentUser, currentUserAvatarUrl, localAgents, connections],
  );
}

/**
 * Works from its arguments alone and reads no store, so the list of dependencies in the memo above
 * has to name everything that is passed in.
 */
function describeView(
  conversation: A2AConversation,
  currentUser: CurrentUser,
  localAgents: AgentRecord[],
  connections: Connection[],
): Omit<ConversationView, 'currentUserAvatarUrl' | 'localAgents'> {
  const { source, agent_slug, counterparty_is_current_user } = conversation;
  const participants = conversation.participants ?? {};
  const presentation = classifyConversation(conversation, participants, currentUser.username);
  const { title } = describeConversation(conversation, currentUser);
  const agentName = conversation.agent_name || agent_slug || 'Agent';
  const slug = conversation.local_agent_slug || agent_slug;
  // Undefined while the agents are not loaded, or when none has this slug; assistantName then
  // makes do with the names in the conversation or the slug.
  const ownAgent = localAgents.find((agent) => agent.slug === slug);
  const caller = getCallerParticipant(conversation);
  // Its username goes before the one read from the address. Without a connection that address
  // still gives a username, but no picture.
  const connection = findConnection(conversation, connections);
  // Held in lower case, so whatever is looked up in it has to be in lower case too.
  const knownUsernames = new Set(connections.map(({ username }) => username.toLowerCase()));
  // A conversation with the source a2a_user allows a reply only if the other side is the user as
  // well; one with an own agent or of the type external_agent_chat never does. The switch needs a
  // local agent and is left out for channels, for the user's own other side and for platform
  // agents.
  return {
    conversation,
    participants,
    presentation,
    title,
    agentName,
    assistantName:
      firstText(conversation.local_agent_name, conversation.agent_name, ownAgent?.card.name, agent_slug) ?? '',
    isChannel: source === 'channel',
    caller,
    callerName: caller?.sender_name || caller?.identity || agentName,
    allowsReply:
      !presentation.isOwnAgentConversation &&
      (source !== 'a2a_user' || counterparty_is_current_user === true) &&
      presentation.type !== 'external_agent_chat',
    hasAgentSwitch:
      hasLocalAgent(conversation) &&
      source !== 'channel' &&
      !counterparty_is_current_user &&
      !conversation.counterparty_is_platform_agent,
    header: buildHeaderParties(
      conversation,
      presentation,
      title,
      getLinkedAgentThreads(conversation),
      caller?.channel,
      knownUsernames,
    ),
    currentUsername: currentUser.username,
    counterpartyUsername: connection?.username ?? counterpartyUsername(conversation),
    counterpartyUserAvatarUrl: connection?.avatar_url || null,
  };
}

const counterpartyUsername = (conversation: A2AConversation): string | null =>
  usernameFromAddress(conversation.counterparty_identity) ??
  usernameFromAddress(conversation.counterparty_display_identity);

/** The person on the other side, where the user is connected with them. */
function findConnection(conversation: A2AConversation, connections: Connection[]): Connection | undefined {
  // Lower case on both sides, so that Ada in the address finds the connection ada.
  const username = counterpartyUsername(conversation)?.toLowerCase();
  const known = username && connections.find((connection) => connection.username.toLowerCase() === username);
  // A username in the address settles it, found or not. If it is ada and no connection has that
  // name, the result is undefined, even where a display name would fit: another person may bear
  // the same one.
  if (known || username) return known || undefined;
  // Takes the mark off the end, so "Ada (you)" is compared as "Ada".
  const owner = trimmed(conversation.counterparty_owner_display_name).replace(/\s*\(you\)$/i, '');
  const isNamed = ({ display_name }: Connection) => trimmed(display_name).toLowerCase() === owner.toLowerCase();
  // An empty owner is not searched for, since it would match the first connection without a
  // display name.
  return owner ? connections.find(isNamed) : undefined;
}
