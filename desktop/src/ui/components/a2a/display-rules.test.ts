/*
 * Checks how conversations and messages are named for a user called Sam with the username "sam".
 * Small builders fill in neutral records, so a case states just the fields that matter to it.
 * Conversations go through the header and then the display info, while messages go through
 * classification and then the presentation or the participant labels. Further tests cover the
 * reading of addresses and the telling apart of people who share a name. Several cases use names
 * that imitate the user, which must give way to an address.
 */
import { expect, test } from 'vitest';
import type { A2AConversation, A2AMessage, A2AParticipants } from '../../../shared/a2a-records';
import { classifyConversation } from './classify-conversation';
import { conversationDisplayInfo, getConversationHeader } from './conversation-display';
import { getMessagePresentation, messageParticipantLabels } from './message-presentation';
import { agentNameFromIdentity, isCurrentUserIdentity, ownerHandleLabel, stripViaProductSuffix } from './names';
import { addressesOfNamesakes } from './namesakes';
import { getDealContextLabel } from './platform-agents';

const party = (identity: string, role: 'caller' | 'delegate', sender_name?: string) => ({
  identity,
  role,
  sender_name,
});
/**
 * Names are null and participants empty, so a title in the cases below can come only from the
 * fields that the case sets.
 */
const conversation = (fields: Partial<A2AConversation>): A2AConversation => ({
  id: 'c0ffee00-1',
  thread_id: null,
  agent_name: null,
  agent_slug: null,
  status: '',
  created_at: '',
  updated_at: '',
  participants: {},
  ...fields,
});

/** As the list shows it to Sam, who is "@sam". */
function show(fields: Partial<A2AConversation>) {
  // The header has to come first, as the display info takes it as an argument. Both get the same
  // username, without the at sign.
  const shown = conversation(fields);
  const header = getConversationHeader(shown, 'Sam', 'sam');
  const { type, title, detail } = conversationDisplayInfo(shown, header, 'sam');
  return [type, title, detail];
}

const guide = {
  counterparty_identity: '@kavu/guide',
  counterparty_agent_name: 'Kavu Guide',
  counterparty_is_platform_agent: true,
};
const scout = { local_agent_identity: '@sam/scout', local_agent_name: 'Scout' };

test.each<[string, Partial<A2AConversation>, string, string, string | null]>([
  ['an own agent, whatever its source', { self_linked: true, source: 'channel' }, 'own_agent', 'Sam (You)', null],
  [
    'somebody on a channel',
    { source: 'channel', ...scout, participants: { a: party('tg:7', 'caller', 'Front desk') } },
    'channel',
    'Front desk',
    'Scout',
  ],
  [
    'two own agents',
    { source: 'a2a', ...scout, counterparty_identity: '@sam/planner' },
    'internal_a2a',
    'Planner & Scout',
    null,
  ],
  [
    'the user with an own agent',
    { source: 'a2a', ...scout, counterparty_identity: '@sam', counterparty_is_current_user: true },
    'own_agent',
    'Scout',
    null,
  ],
  [
    'a person who writes to an own agent',
    { source: 'a2a_user', ...scout, counterparty_identity: '@ada', counterparty_display_name: 'Ada via Kavu' },
    'external_user_to_my_agent',
    'Ada',
    'Scout',
  ],
  [
    "the user with somebody's agent",
    { source: 'a2a_user', counterparty_identity: '@ada/reader', counterparty_owner_display_name: 'Ada' },
    'external_agent_chat',
    'Ada · Reader',
    null,
  ],
  [
    'agents of two people about a deal',
    {
      source: 'a2a',
      ...scout,
      counterparty_identity: '@ada/reader',
      counterparty_platform_agent_id: 'task-manager',
      counterparty_platform_context_kind: 'deal',
      counterparty_platform_context_id: 'deal-42',
    },
    'external_a2a',
    'Reader',
    'Deal 42 · Scout',
  ],
  [
    'a stranger who calls themself like the user',
    { source: 'a2a_user', ...scout, counterparty_identity: '@mallory', counterparty_display_name: 'Sam (\u200bYou)' },
    'external_user_to_my_agent',
    '@mallory',
    'Scout',
  ],
  ['an agent of the platform itself', { source: 'a2a_user', ...guide }, 'external_agent_chat', 'Kavu Guide', null],
])('%s', (_what, fields, ...expected) => {
  // The rest parameter gathers the last three columns into an array, in the same order in which
  // `show` returns them.
  expect(show(fields)).toEqual(expected);
});

test('addresses are read as names, and only the user has the user’s', () => {
  // The name comes from the part after the slash: underscores and hyphens, even doubled, become
  // one space and each word gets a capital. An address without such a part names no agent and
  // gives null.
  expect(['@owner/code_review--bot', '@owner', '@owner/', null].map(agentNameFromIdentity)).toEqual([
    'Code Review Bot',
    null,
    null,
    null,
  ]);
  const own = ['@sam', '@sam/x', '@you/x', '@Sam', '@samuel', ''];
  expect(own.map((address) => isCurrentUserIdentity(address, '@sam'))).toEqual([true, true, true, false, false, false]);
  expect([ownerHandleLabel('@sam/x', 'Sam', 'sam'), ownerHandleLabel('@sam', '', 'sam')]).toEqual([
    'Sam (You)',
    '@sam (You)',
  ]);
  // The suffix goes whatever its case and spacing, but a name that consists of the product alone
  // is kept, as nothing would be left of it.
  expect(['Bot  VIA kavu', 'Kavu'].map(stripViaProductSuffix)).toEqual(['Bot', 'Kavu']);
  // The leading 'deal_' goes and the rest is cut to eight characters, 'abcdef01'. A bare 'deal'
  // has no separator and stays as the id; an empty id leaves just the word.
  const deals = ['deal_abcdef0123456789', 'deal', ''].map((counterparty_platform_context_id) =>
    getDealContextLabel(
      conversation({
        counterparty_platform_agent_id: 'task-manager',
        counterparty_platform_context_kind: 'deal',
        counterparty_platform_context_id,
      }),
    ),
  );
  expect(deals).toEqual(['Deal abcdef01', 'Deal deal', 'Deal']);
});

const message = (fields: Partial<A2AMessage>): A2AMessage => ({
  id: 'm',
  from: '',
  content: '',
  created_at: '',
  ...fields,
});

/**
 * The same participants go into the context and into the classification, so that both judge the
 * sender by one list.
 */
function context(fields: Partial<A2AConversation>, sent: Partial<A2AMessage>) {
  const participants: A2AParticipants = fields.participants ?? {};
  return {
    message: message(sent),
    participants,
    agentName: 'Agent',
    currentUsername: 'sam',
    conversation: classifyConversation(conversation(fields), participants, 'sam'),
  };
}

/**
 * The reader is the caller and Ada its sender_name, which is where the owner in "Ada's Reader"
 * comes from. The user's own Scout is the delegate.
 */
const withReader = {
  source: 'a2a' as const,
  ...scout,
  counterparty_identity: '@ada/reader',
  participants: { a: party('@ada/reader', 'caller', 'Ada'), b: party('@sam/scout', 'delegate') },
};
/**
 * The address reads as 'Scout' but the conversation calls the agent 'Planner'. A signature 'Owner
 * Scout' mentions only the former and is replaced; 'Planner (Scout)' mentions the known name too
 * and is kept.
 */
const planner = { source: 'a2a' as const, local_agent_identity: '@sam/scout', local_agent_name: 'Planner' };

test.each<[string, Partial<A2AConversation>, Partial<A2AMessage>, string, string]>([
  ['a notice of the platform', withReader, { from: 'kavu:platform' }, 'external', 'platform'],
  ["somebody's agent", withReader, { from: '@ada/reader', author_kind: 'agent' }, 'agent', "Ada's Reader"],
  [
    'an agent under another name',
    planner,
    { from: '@sam/scout', author_display_name: 'Owner Scout' },
    'agent',
    'Planner',
  ],
  ['its own name', planner, { from: '@sam/scout', author_display_name: 'Planner (Scout)' }, 'agent', 'Planner (Scout)'],
  ['the user', withReader, { from: '@sam', authored_by: 'owner' }, 'owner', 'You'],
  [
    'a stranger called You',
    withReader,
    { from: '@mallory', author_kind: 'human', author_display_name: 'You' },
    'external',
    '@mallory',
  ],
  ["the platform's own agent", guide, { from: '@kavu/guide', author_kind: 'agent' }, 'agent', 'Kavu Guide'],
])('the sender is %s', (_what, fields, sent, kind, name) => {
  // The target name is compared instead of the sender label because the label is null on the
  // user's own messages.
  const { bubbleKind, actionTargetName } = getMessagePresentation(context(fields, sent));
  expect([bubbleKind, actionTargetName]).toEqual([kind, name]);
});

test('a message says whom it is for', () => {
  const both = {
    source: 'a2a' as const,
    ...scout,
    counterparty_identity: '@sam/planner',
    participants: { a: party('@sam/planner', 'caller'), b: party('@sam/scout', 'delegate') },
  };
  // Labels that are null are left out, so each expectation below also proves that the labels it
  // does not mention are unset.
  const labels = (fields: Partial<A2AConversation>, sent: Partial<A2AMessage>, quoted?: Partial<A2AMessage>) => {
    const found = messageParticipantLabels({ ...context(fields, sent), quotedMessage: quoted && message(quoted) });
    return Object.fromEntries(Object.entries(found).filter(([, label]) => label !== null));
  };
  const byPlanner = { from: '@sam/planner', author_kind: 'agent' as const };
  const byUser = { from: '@sam', author_kind: 'owner' as const };
  // Planner is the counterparty here and Scout the local agent. Marked for the owner only,
  // Planner's message is "to you"; without the mark it is taken as meant for Scout, and the bare
  // name remains.
  expect(labels(both, { ...byPlanner, metadata: { local_owner_only: true } })).toEqual({
    privateAgentReplyLabel: 'Planner to you',
  });
  expect(labels(both, byPlanner)).toEqual({ privateAgentReplyLabel: 'Planner' });
  // Without a quote the user's message goes to the local agent; a quoted agent takes its place.
  expect(labels(both, byUser)).toEqual({ recipientLabel: 'Scout' });
  expect(labels(both, byUser, byPlanner)).toEqual({ recipientLabel: 'Planner' });
  const byScout = { from: '@sam/scout', author_kind: 'agent' as const };
  // Opposite somebody else's agent, the own agent's message names no remote target and so stays
  // with the user. Quoting it makes the user's answer an instruction.
  expect(labels(withReader, byScout)).toEqual({ privateAgentReplyLabel: 'Scout to you only' });
  expect(labels(withReader, byUser, byScout)).toEqual({ instructionTargetLabel: 'Scout' });
  const desk = { source: 'channel' as const, participants: { a: party('tg:7', 'caller', 'Front desk') } };
  const byDesk = { from: 'tg:7', channel: 'telegram' };
  // The sender 'tg:7' is listed as the caller, so its name gets the channel added. When the user
  // quotes it, the same name becomes the recipient.
  expect(labels(desk, byDesk)).toEqual({ senderLabel: 'Front desk via Telegram' });
  expect(labels(desk, byUser, byDesk)).toEqual({ recipientLabel: 'Front desk' });
  const atDesk = { ...scout, ...desk };
  // What is quoted decides the label in a channel: the own agent gives an instruction target, not
  // a recipient.
  expect(labels(atDesk, byUser, byScout)).toEqual({ instructionTargetLabel: 'Scout' });
  expect(labels(atDesk, { ...byScout, metadata: { local_owner_only: true } })).toEqual({
    privateAgentReplyLabel: 'Scout to you only',
  });
});

test('the address stands beside a name that two people have', () => {
  const withSam = (id: string, counterparty_identity: string, name = 'Sam Reed') =>
    conversation({ id, counterparty_identity, counterparty_display_name: name });
  // The first two share a name, but their addresses differ only in case and count as one person,
  // so no address is needed yet.
  const known = [withSam('a', '@sam'), withSam('b', '@Sam'), withSam('c', '@ada', 'Ada')];
  expect([...addressesOfNamesakes(known)]).toEqual([]);
  // The new one has the same name in other letters and a really different address. Now the two
  // earlier entries get theirs as well, each in its own spelling, while Ada has no namesake and
  // stays out.
  const named = addressesOfNamesakes([...known, withSam('d', '@reed', 'sam reed')]);
  expect(Object.fromEntries(named)).toEqual({ a: '@sam', b: '@Sam', d: '@reed' });
});
