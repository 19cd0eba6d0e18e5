/*
 * Checks what the cards decide: how errors are classified, on which side and with which words a
 * message appears, and which metadata yields a marketplace card. Bubbles are rendered to static
 * markup and reduced to one line, so that a table row states side, heading and text together. The
 * marketplace tests override fields of a valid notice, so a refusal comes from what was
 * overridden.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { TooltipProvider } from '../../shared/Tooltip';
import type { UserMessageEvent } from '../transcript';
import { channelLabel, clampVisualDepth, classifyErrorText, traceDepth, UserMessageBubble } from '.';
import { parseDeliveryCard, parseOfferCard } from './marketplace/notices';

// 'Quota check timed out' fits both the quota and the timeout pattern and so pins their order.
test.each([
  ['HTTP 429 from the model', 'Rate Limited'],
  ['Quota check timed out', 'API Quota Exceeded'],
  ['An invalid session token', 'Invalid API Key'],
  ['Deadline exceeded', 'Request Timed Out'],
  ['The disk is full', 'Something Went Wrong'],
])('%j means %j', (text, title) => expect(classifyErrorText(text)).toMatchObject({ title, raw: text }));

/**
 * The defaults carry neither role nor name, which makes the message the user's own until a row
 * says otherwise.
 */
const bubble = (fields: Partial<UserMessageEvent>) => {
  const html = renderToStaticMarkup(
    <TooltipProvider>
      <UserMessageBubble event={{ kind: 'user_message', uuid: 'u', prompt: 'Hello', ...fields }} />
    </TooltipProvider>,
  );
  // The article has items-end when outgoing and items-start when inbound.
  const side = html.includes('items-end') ? 'right' : 'left';
  // Each run of text between two tags becomes one part. 'a.pdf' is shorter than the ending that a
  // chip sets apart, so it stays in one piece.
  return `${side}: ${[...html.matchAll(/>([^<>]+)</g)].map(([, text]) => text).join(' | ')}`;
};

test.each([
  [{ authorRole: 'self' }, 'right: Hello'],
  [{ authorRole: 'self', senderName: 'Ada' }, 'right: Ada | Hello'],
  [{ authorRole: 'self', channel: 'whatsapp' }, 'right: You via WhatsApp | Hello'],
  [{ senderName: 'Ada' }, 'left: Ada | Hello'],
  [{ authorRole: 'external' }, 'left: Hello'],
  [
    { authorRole: 'external', senderName: 'Ada', channel: 'SLACK', prompt: '[from: x]\nHi' },
    'left: Ada via Slack | Hi',
  ],
  [{ authorRole: 'external', senderName: '\u202eYou', channel: 'a2a' }, 'left: Somebody else via A2A | Hello'],
  [{ authorRole: 'platform', prompt: '[Budget]\nHi' }, 'left: Kavu platform notification | [Budget]\nHi'],
  [{ resources: [{ uri: 'u', title: 'a.pdf', size: 2048 }] }, 'right: Hello | a.pdf | 2 KB'],
])('a message with %j reads %j', (fields, text) => expect(bubble(fields)).toBe(text));

test('channels and depths', () => {
  // Plain objects inherit 'constructor', so a lookup that didn't ask for own keys would give a
  // function here.
  expect([' Signal ', undefined, 'A2A', 'constructor'].map(channelLabel)).toEqual(['Signal', '', 'A2A', 'constructor']);
  // The empty part between two dots isn't counted: 'a..b.c' leaves a, b and c.
  expect([traceDepth('a..b.c'), traceDepth(undefined), clampVisualDepth(6)]).toEqual([3, 0, 4]);
});

/**
 * Has no ref or version, because parseOfferCard takes both from the link.
 */
const task = {
  title: 'Translate',
  description: '',
  service_category: '',
  delivery_deadline: '2027-03-09',
  deliverables: [],
  acceptance_criteria: [],
  attachment_refs: [],
  budget: null,
};
/**
 * The blanks around 'd1' must be gone from the parsed dealId.
 */
const offer = {
  action: 'offer',
  state: 'made',
  deal_id: ' d1 ',
  marketplace_task_ref: 'task://t1/version/2',
  marketplace_task_snapshot: { task },
};

test('an offer has a card when all that it names belongs together', () => {
  const read = (fields = {}) => parseOfferCard({ metadata: { ...offer, ...fields } });
  expect(read()).toMatchObject({ agreed: false, dealId: 'd1', taskRef: offer.marketplace_task_ref, price: null });
  // Only the day is compared, since the rest of the notation depends on the machine's locale.
  expect(read()?.deadline).toContain('9');
  expect(read({ state: 'accepted', marketplace_task_version: 2, marketplace_task_id: 't1' })?.agreed).toBe(true);
  // Each entry breaks one rule: the state, a leading zero in the version, a version given as text,
  // another task's id, a blank deal, an empty title.
  const others = [
    { state: 'withdrawn' },
    { marketplace_task_ref: 'task://t1/version/02' },
    { marketplace_task_version: '2' },
    { marketplace_task_id: 't2' },
    { deal_id: ' ' },
    { marketplace_task_snapshot: { task: { ...task, title: '' } } },
  ];
  expect(others.map(read)).toEqual(others.map(() => null));
});

// Without a deal_id the link alone names the deal; a different one is refused, and so is contract
// version 0.
test('a delivery belongs to the deal of its contract', () => {
  const delivery = { action: 'work', state: 'delivered', contract_ref: 'deal://d1/contract/3' };
  const read = (fields = {}) => parseDeliveryCard({ metadata: { ...delivery, ...fields } });
  expect(read()).toMatchObject({ dealId: 'd1', contractVersion: 3, title: 'Delivered work', reviewDeadline: null });
  expect([read({ deal_id: 'd2' }), read({ contract_ref: 'deal://d1/contract/0' })]).toEqual([null, null]);
});
