/*
 * Feeds the readers of conversations, messages, deals and agent addresses with input that is
 * partly wrong, and fixes how much of it survives. A fault has one of three results: the whole
 * value is rejected, the bad part is left out, or a default takes its place. The tests share no
 * changing state; each spreads a valid base value and alters a few fields. Since toEqual takes an
 * undefined property for a missing one, the expected objects do not tell these two apart.
 */
import { expect, test } from 'vitest';
import { parseA2AConversation, readA2AMessages } from './a2a-records';
import { agentAddressOwner, normalizeAddress, parseAgentAddress, splitAddress } from './agent-address';
import { parseDealCommerce, parseSellerSupportOption } from './deal-commerce';

const SCOUT = { identity: '@ada/scout', role: 'caller' };
/**
 * The smallest conversation that is accepted. Its participants are keyed b before a, so that
 * sorting them would be noticed.
 */
const CONVERSATION = {
  id: 'c',
  thread_id: null,
  agent_name: 'Scout',
  agent_slug: 'scout',
  status: 'open',
  created_at: '2030-01-01T00:00:00Z',
  updated_at: '2030-01-01T00:00:00Z',
  participants: { b: SCOUT, a: { ...SCOUT, role: 'delegate' } },
};

test('a conversation is read field by field, and only what every view relies on can reject it', () => {
  // Every field added here is optional, and most hold a wrong type or an unknown value. The text
  // 'true' does not count as true, the count '3' is dropped because it is text, and of three
  // linked threads only the one with both name and id stays, without its extra x.
  const sent = {
    ...CONVERSATION,
    caller_identity: null,
    visibility: null,
    self_linked: 'true',
    source: 'pigeon',
    unread_count: '3',
    linked_agent_threads: [{ agent_name: 'A', thread_id: 't', x: 1 }, { agent_name: 'A' }, 7],
    commerce: { deal: { id: 'd' } },
  };
  const conversation = parseA2AConversation(sent);
  expect(conversation).toEqual({
    ...CONVERSATION,
    self_linked: false,
    visibility: null,
    linked_agent_threads: [{ agent_name: 'A', thread_id: 't' }],
  });
  // toEqual ignores the order of keys, so the order as sent is checked on its own.
  expect(Object.keys(conversation!.participants)).toEqual(['b', 'a']);
  // An empty object of participants is accepted, while the empty array below is not.
  expect(parseA2AConversation({ ...CONVERSATION, participants: {} })).not.toBeNull();
  // One fault at a time in a required field. A thread_id may be null, as in the base value, but
  // not missing, and a single participant with an unknown role rejects the whole conversation.
  for (const fault of [
    { thread_id: undefined },
    { id: 1 },
    { updated_at: null },
    { participants: [] },
    { participants: { a: SCOUT, b: { ...SCOUT, role: 'guest' } } },
  ]) {
    // The fault is the message of a failed check. JSON leaves out undefined, so the first one
    // shows as {}.
    expect(parseA2AConversation({ ...CONVERSATION, ...fault }), JSON.stringify(fault)).toBeNull();
  }
});

test('messages stay as sent, but for what could not be shown', () => {
  const message = { id: 'm', content: 'Hi', from: '@ada', created_at: '', extra: 1 };
  // Only an entry without an id is dropped. Missing content becomes an empty text, and unknown
  // fields such as extra are kept, unlike in a conversation.
  expect(readA2AMessages([message, null, { content: 'x' }, { id: 'n' }])).toEqual([message, { id: 'n', content: '' }]);
  expect(readA2AMessages(undefined)).toEqual([]);
});

test('a bad part of a deal is left out and the rest stays', () => {
  const deal = { id: 'd', state: 'funded' };
  expect(parseDealCommerce(null)).toBeNull();
  // Null stays null, but anything unusable gives undefined, so callers can tell the two apart. A
  // deal without its state is unusable as a whole.
  for (const none of [undefined, [], {}, { deal: { id: 'd' } }]) expect(parseDealCommerce(none)).toBeUndefined();
  expect(parseDealCommerce({ deal })).toEqual({ deal });

  // Valid but for its option, whose amount is text. The card survives with an empty list of
  // options, and its absent optional parts are read as null.
  const card = {
    id: 'a',
    kind: 'buyer_payment_confirmation',
    title: '',
    message: '',
    options: [{ id: 'o', credit_amount: '5' }],
    default_selection: 'none',
    primary_action_label: 'Pay',
  };
  // Nearly every section carries its own fault, to show that none spoils its neighbours. The task
  // and the financial terms vanish entirely, while a payment of null is kept.
  const read = parseDealCommerce({
    deal: { ...deal, milestones: { funded: 'now', paid: null }, buyer: null, seller: { user_id: 'u', age: 3 } },
    contract: {
      ref: 'r',
      version: 1,
      submitted_by_role: 'guest',
      submissions: [{ ref: 'r', version: 1 }, { version: 2 }],
    },
    task: { current: {}, versions: [] },
    payment: null,
    financial_terms: { base_pricing: {}, seller_support: {} },
    action_card: card,
    financial_activity: {
      role: 'buyer',
      deal_currency: 'EUR',
      adjustments: [
        { id: 'x', type: 'buyer_protection_credit', credit_currency: '' },
        { id: 'y', type: 'gift' },
      ],
    },
    seller_settlement: { payout_recovery_required: 'true' },
  });
  // The adjustment x had only an id, a type and an empty currency. Its amounts become 0, its
  // credit currency USD, and its deal currency is the EUR of the activity around it. The unknown
  // type 'gift' is left out.
  expect(read).toEqual({
    deal: { ...deal, milestones: { funded: 'now' }, buyer: null, seller: { user_id: 'u' } },
    contract: {
      ref: 'r',
      version: 1,
      submitted_by_role: null,
      matched_by_role: null,
      submissions: [{ ref: 'r', version: 1, submitted_by_role: null }],
    },
    payment: null,
    action_card: { ...card, options: [], contract_link: null, learn_more: null, benefit: null, secondary_action: null },
    financial_activity: {
      role: 'buyer',
      deal_currency: 'EUR',
      adjustments: [
        {
          id: 'x',
          type: 'buyer_protection_credit',
          credit_amount: 0,
          credit_currency: 'USD',
          deal_amount: 0,
          deal_currency: 'EUR',
          reason_code: '',
          contract_ref: '',
        },
      ],
    },
    seller_settlement: { payout_recovery_required: false },
  });
  // When no milestone is usable, the empty object is not kept either.
  expect(parseDealCommerce({ deal: { ...deal, milestones: { paid: 3 } } })).toEqual({ deal });
});

test('support that costs something names its rate', () => {
  const option = {
    option_id: 'o',
    title: '',
    support_credit_amount: 5,
    support_credit_currency: 'USD',
    payout_reduction_amount: 0,
    payout_reduction_currency: 'EUR',
    summary: '',
  };
  const rate = { fx_rate: '1.1', fx_rate_updated_at: 'now' };
  // A credit of 5 without an exchange rate is refused. The rate makes it valid, but not once the
  // credit is in EUR.
  expect(parseSellerSupportOption(option)).toBeNull();
  expect(parseSellerSupportOption({ ...option, ...rate })).toEqual({ ...option, ...rate });
  expect(parseSellerSupportOption({ ...option, ...rate, support_credit_currency: 'EUR' })).toBeNull();
  // With a credit of 0 no rate is needed, and the missing fields are read as null.
  const none = { ...option, support_credit_amount: 0 };
  expect(parseSellerSupportOption(none)).toEqual({ ...none, fx_rate: null, fx_rate_updated_at: null });
});

test('addresses name a person and an agent', () => {
  expect(parseAgentAddress(' @ada/scout ')).toEqual({ username: 'ada', slug: 'scout' });
  // Refused are a missing @, a missing or empty agent, a space inside the name and a third part.
  for (const other of ['ada/scout', '@ada', '@ada/', '@a b/c', '@a/b/c'])
    expect(parseAgentAddress(other)).toBeUndefined();
  // Unlike parseAgentAddress, this accepts a person alone and gives an empty slug.
  expect(splitAddress('@ada')).toEqual({ username: 'ada', slug: '' });
  expect(normalizeAddress(' @Ada/Scout')).toBe('ada/scout');
  // The owner is found with or without the @ and the agent, but an empty name gives undefined.
  expect(['@ada/scout', 'ada', '@/scout', '', null].map(agentAddressOwner)).toEqual([
    'ada',
    'ada',
    undefined,
    undefined,
    undefined,
  ]);
});
