/** How a conversation and its messages look to one of the users in it. */
import type { A2AConversation, A2AMessage } from '../desktop/src/shared/a2a-records';
import type { Service } from './service';
import { accountsOf } from './state/accounts';
import { type Agent, agentsOf } from './state/agents';
import { type Correspondence, correspondenceOf, type Letter, type Party } from './state/correspondence';

/** Pictures travel with every conversation; a large one is left to the profile. */
const LARGEST_PICTURE = 4096;
/** The list tells how a message begins; the message itself can have megabytes. */
const LONGEST_PREVIEW = 1000;

/**
 * agent is set just when the party names an agent that agentsOf still finds. A deleted one keeps
 * an address and a name, so callers test agent, not name, to learn whether there is an agent to
 * show.
 */
interface Named {
  address: string;
  name: string;
  ownerName: string;
  agent?: Agent;
  avatarUrl: string | null;
}

export function describeParty(service: Service, { userId, agentId, outsider }: Party): Named {
  if (outsider) return { address: outsider.address, name: outsider.name, ownerName: outsider.name, avatarUrl: null };
  const account = accountsOf(service).byId(userId ?? '');
  const username = account?.username ?? 'gone';
  // The || also passes over an empty display name, which ?? would keep.
  const ownerName = account?.displayName || username;
  if (!agentId) {
    const picture = account?.avatarUrl ?? '';
    // The limit counts characters of the stored URL: 4096 pass, 4097 give null.
    const avatarUrl = picture.length <= LARGEST_PICTURE ? picture || null : null;
    return { address: `@${username}`, name: ownerName, ownerName, avatarUrl };
  }
  const agent = agentsOf(service).find(userId ?? '', agentId);
  const slug = agent?.slug ?? 'gone';
  return {
    address: `@${username}/${slug}`,
    name: agent ? agent.name || slug : 'Deleted agent',
    ownerName,
    agent,
    avatarUrl: `/a2a/@${username}/${slug}/avatar`,
  };
}

/** The user's own side and the other one; between two of their own the one that began counts as theirs. */
export function sidesFor(userId: string, { caller, delegate }: Correspondence): { mine: Party; other: Party } {
  // Having begun is not enough when users talk in person with an agent of their own: caller {ada}
  // and delegate {ada, main} make the agent mine and the person other. With caller {ada, main} and
  // delegate {ada, coder} the caller is mine.
  const isCallerMine = caller.userId === userId && (delegate.userId !== userId || caller.agentId !== undefined);
  return isCallerMine ? { mine: caller, other: delegate } : { mine: delegate, other: caller };
}

export function conversationFor(service: Service, userId: string, entry: Correspondence): A2AConversation {
  const { mine, other } = sidesFor(userId, entry);
  const callerNamed = describeParty(service, entry.caller);
  const delegateNamed = describeParty(service, entry.delegate);
  // sidesFor hands back the entry's own Party objects, so === tells the sides apart even when both
  // belong to one user. Copies would break this test and counterparty_role below.
  const [local, peer] = mine === entry.caller ? [callerNamed, delegateNamed] : [delegateNamed, callerNamed];
  const own = entry.own[userId] ?? {};
  const letters = correspondenceOf(service).seenBy(userId, entry.id);
  const last = letters.at(-1);
  // True when the user in person talks with their own agent, because sidesFor then puts the person
  // on the other side.
  const isSelf = other.userId === userId && !other.agentId;
  const waiting = correspondenceOf(service).waitingFor(userId, entry.id);
  // Timestamps are compared as strings, so they need one sortable format. A letter stamped exactly
  // at readAt counts as read.
  const unread = (letter: Letter) => letter.from.userId !== userId && letter.createdAt > (own.readAt ?? '');
  const channel = entry.caller.outsider ? { channel: entry.caller.outsider.channel } : {};
  const caller = {
    identity: callerNamed.address,
    role: 'caller',
    sender_name: callerNamed.ownerName,
    ...channel,
  } as const;
  const delegate = { identity: delegateNamed.address, role: 'delegate', sender_name: delegateNamed.ownerName } as const;
  // A letter that waits for a decision counts in pending_review_count and not in unread_count: two
  // such letters give 2 and 0. The includes test compares objects, so seenBy and waitingFor have
  // to hand out the same Letter objects.
  return {
    id: entry.id,
    thread_id: own.threads?.[local.agent?.id ?? ''] ?? null,
    agent_name: local.agent ? local.name : null,
    agent_slug: local.agent?.slug ?? null,
    status: waiting.length ? 'pending' : 'open',
    agent_processing_enabled: own.isAgentOff !== true,
    source: other.outsider ? 'channel' : entry.caller.agentId ? 'a2a' : 'a2a_user',
    self_linked: isSelf,
    visibility: null,
    local_agent_identity: local.agent ? local.address : null,
    local_agent_display_identity: local.agent ? local.address : null,
    local_agent_name: local.agent ? local.name : null,
    local_agent_slug: local.agent?.slug ?? null,
    local_agent_avatar_url: local.agent ? local.avatarUrl : null,
    counterparty_identity: peer.address,
    counterparty_display_identity: peer.address,
    counterparty_display_name: peer.name,
    counterparty_agent_name: peer.agent ? peer.name : null,
    counterparty_agent_description: peer.agent?.description ?? null,
    counterparty_owner_display_name: peer.ownerName,
    counterparty_avatar_url: peer.avatarUrl,
    counterparty_is_current_user: other.userId === userId,
    counterparty_is_platform_agent: false,
    counterparty_channel: other.outsider?.channel ?? null,
    counterparty_role: other === entry.caller ? 'caller' : 'delegate',
    linked_agent_threads: [local, peer].flatMap(({ agent, name, address }) => {
      // The threads are this user's own record, keyed by agent id, so the peer's thread is listed
      // when that agent is theirs too. A side without a thread gives [], which flatMap drops.
      const threadId = own.threads?.[agent?.id ?? ''];
      return threadId ? { agent_name: name, thread_id: threadId, agent_identity: address } : [];
    }),
    caller_identity: caller.identity,
    created_at: entry.createdAt,
    updated_at: last?.createdAt ?? entry.updatedAt,
    participants: { [caller.identity]: caller, [delegate.identity]: delegate },
    last_message: last?.content.slice(0, LONGEST_PREVIEW) ?? null,
    last_message_from: last ? describeParty(service, last.from).address : null,
    last_message_authored_by: last ? (last.from.agentId ? 'ai' : 'owner') : null,
    pending_review_count: waiting.length,
    last_read_message_at: own.readAt ?? null,
    unread_count: letters.filter((letter) => unread(letter) && !waiting.includes(letter)).length,
    commerce: null,
  };
}

/** Who is to answer a letter. */
export function readerOf(service: Service, correspondence: Correspondence, letter: Letter): Party {
  // The party returned here is the one that pass in correspondents.ts turns to and that messageFor
  // names as the target, so a change affects both.
  const { caller, delegate } = correspondence;
  const { from, onlyFor, replyTo, createdAt } = letter;
  if (onlyFor) {
    // A private letter stays on the side of the user in onlyFor: what an agent says goes to that
    // person, what the person says goes to their agent. Without an agent on their side it goes to
    // the other party.
    const { mine, other } = sidesFor(onlyFor, correspondence);
    return from.agentId ? { userId: onlyFor } : mine.agentId ? mine : other;
  }
  const isAmongOwn = caller.userId === delegate.userId;
  if (isAmongOwn && !from.agentId) {
    // Strictly earlier letters alone count, so the target stays the same when the letter is shown
    // again after more answers. An agent's letter named by replyTo wins, then the agent that spoke
    // last, then the delegate if no agent has spoken. Taking at(-1) as the latest relies on
    // lettersOf being in order of time.
    const before = correspondenceOf(service)
      .lettersOf(correspondence.id)
      .filter((one) => one.from.agentId && one.createdAt < createdAt);
    return (before.find(({ id }) => id === replyTo) ?? before.at(-1))?.from ?? delegate;
  }
  // Between two parties of one user the userId is the same on both sides, so the agentId has to
  // tell who wrote.
  const isFromCaller = isAmongOwn ? from.agentId === caller.agentId : from.userId === caller.userId;
  return isFromCaller ? delegate : caller;
}

export function messageFor(service: Service, userId: string, letter: Letter): A2AMessage {
  const { from, review } = letter;
  const author = describeParty(service, from);
  const isOwn = from.userId === userId;
  // Matters just for letters without an agentId. It depends on who looks: Sam's letter is 'owner'
  // to Sam and 'human' to Ada, while authored_by says 'owner' to both.
  const byPerson = isOwn ? 'owner' : from.outsider ? 'contact' : 'human';
  // The writer gets no review fields for their own letter.
  const isForUser = review !== undefined && !isOwn;
  const correspondence = correspondenceOf(service).own(userId, letter.correspondenceId);
  const isAmongOwn = correspondence.caller.userId === correspondence.delegate.userId;
  // What an agent says to the other side names it; the rest is for its owner alone. Who talks to two agents means one.
  const isAddressed = (from.agentId !== undefined || isAmongOwn) && letter.onlyFor === undefined;
  // Optional metadata keys are left out rather than set to null, so their presence alone carries
  // meaning.
  return {
    id: letter.id,
    from: author.address,
    content: letter.content,
    authored_by: from.agentId ? 'ai' : 'owner',
    author_kind: from.agentId ? 'agent' : byPerson,
    author_display_name: author.name,
    author_source: from.outsider ? 'channel' : null,
    channel: from.outsider?.channel ?? 'kavu',
    status: 'sent',
    push_status: isOwn ? (letter.isDelivered ? 'delivered' : 'pending') : null,
    final: letter.isFinal === true,
    created_at: letter.createdAt,
    metadata: {
      ...(letter.clientId && isOwn ? { client_message_id: letter.clientId } : {}),
      ...(letter.replyTo ? { reply_to_message_id: letter.replyTo } : {}),
      ...(letter.files?.length ? { attachments: letter.files } : {}),
      ...(letter.onlyFor ? { local_owner_only: true } : {}),
      ...(isAddressed
        ? { remote_context_target_identity: describeParty(service, readerOf(service, correspondence, letter)).address }
        : {}),
      ...(isForUser ? { review_required: true, review_state: review } : {}),
    },
  };
}
