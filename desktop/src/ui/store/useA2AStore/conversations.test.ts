/** Whose answer counts, and what is asked for again. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { A2AMessage } from '../../../shared/a2a-records';
import { overrideBridge } from '../../services/desktop-bridge';
import { readDrafts } from '../../services/drafts';
import { draftTo, messageDraft, replyTarget, setMessageDraft, setReplyTarget } from '../message-drafts';
import { useAppStore } from '../useAppStore';
import { useA2AStore } from '.';
import { putCachedMessages } from './message-cache';
import { buildMessagesUrl, confirmOptimisticMessage, latestMessageTimestamp, mergeA2AMessages } from './message-list';

/**
 * One call of the store to the bridge, held open until the test decides how it ends. That lets a
 * test put answers in another order than the requests, which is what most races here need. The
 * answer settles the call and waits until the store has worked through it, so an expectation can
 * follow directly.
 */
interface Request {
  path: string;
  body: Record<string, unknown>;
  answer: (body: object | string, status?: number) => Promise<void>;
}

/**
 * Puts the bridge back that stood before the test.
 */
let restore: () => void;
/** What the store has asked for and the test has not answered yet. */
let requests: Request[] = [];
const store = () => useA2AStore.getState();

/** The oldest open request for a path. */
async function take(part: string): Promise<Request> {
  // Moving the clock by nothing still lets waiting promises go on. The store reads its offline
  // copy before it asks for the list, so without this step the request would not be here yet.
  await vi.advanceTimersByTimeAsync(0);
  const request = requests.find(({ path }) => path.includes(part));
  if (!request) throw new Error(`Nothing asks for ${part}, but for ${requests.map(({ path }) => path)}`);
  // A request that has been taken counts as no longer open: the next call for the same part gets a
  // later one, and asks leaves it out.
  requests = requests.filter((other) => other !== request);
  return request;
}
/**
 * Looks at this moment without waiting. Where the store asks after a delay, the clock has to be
 * moved first, or a zero proves nothing.
 */
const asks = (part: string) => requests.filter(({ path }) => path.includes(part)).length;

// The clock is replaced before the store does anything, so that its reload and retry timers run on
// test time. The tab is set because a conversation counts as seen while the a2a tab is active.
beforeEach(() => {
  vi.useFakeTimers();
  requests = [];
  useAppStore.setState({ activeTab: 'a2a' });
  restore = overrideBridge({
    a2a: { getListCache: async () => null, setListCache: async () => undefined },
    drafts: { read: async () => [], keep: async () => undefined },
    api: {
      // Stays pending until the test answers, so a request that nobody answers is simply still on
      // its way.
      fetch: ({ path, body }) =>
        new Promise((resolve) => {
          const answer = async (reply: object | string, status = 200) => {
            // A text stands for a web page, such as a network's sign-in page, and an object for
            // the JSON of the service. The status is 200 in both cases unless the test gives
            // another.
            const page = { headers: { 'content-type': 'text/html' }, body: reply as string };
            const whole = typeof reply === 'string' ? page : { headers: {}, body: JSON.stringify(reply) };
            resolve({ status, statusText: '', ...whole });
            await vi.advanceTimersByTimeAsync(0);
          };
          requests.push({ path, body: JSON.parse(body ?? '{}'), answer });
        }),
    },
  });
});
// The store is one object for the whole file. It is reset while the fake clock and the bridge are
// still in place, so that its timers are cleared on the clock that made them and none fires in the
// next test.
afterEach(() => {
  store().resetStore();
  restore();
  vi.useRealTimers();
});

/**
 * Also part of the paths below a conversation, such as that of its messages. With several open,
 * take gives the oldest.
 */
const LIST = '/conversations';
const conversation = (id: string, fields: object = {}) => ({ id, updated_at: '', ...fields });
/**
 * The number gives both the id and the second of writing: message(2) is m2, written two seconds
 * after the epoch. A higher number is therefore a later message.
 */
const message = (number: number, fields: object = {}): A2AMessage => ({
  id: `m${number}`,
  from: '@ada',
  content: `Message ${number}`,
  created_at: new Date(number * 1000).toISOString(),
  ...fields,
});
const shown = () => store().messages.map(({ id }) => id);

/** Opens a conversation whose newest page holds these messages. */
async function open(id: string, numbers: number[], page: object = {}) {
  // Selecting asks for the messages by itself. A request to mark them as read can stay open
  // afterwards.
  store().selectConversation(id);
  await (await take(`${id}/messages`)).answer({ messages: numbers.map((number) => message(number)), ...page });
}

test('a change that is told while the list is on its way is not missed', async () => {
  void store().loadConversations();
  const first = await take(LIST);
  store().handleServerEvent({ type: 'a2a.sync_required', payload: {} });
  await vi.advanceTimersByTimeAsync(1000);
  // The reload fell due after 250 ms and joined the load that was still open, so no second request
  // went out.
  expect(asks(LIST)).toBe(0);
  await first.answer({ conversations: [conversation('c', { unread_count: 0 })] });
  // The first load began before the change was counted, so its answer may be older than the
  // change. The store notices the different count when it finishes and sets a reload.
  await vi.advanceTimersByTimeAsync(1000);
  await (await take(LIST)).answer({ conversations: [conversation('c', { unread_count: 1 })] });
  expect(store().conversations[0]?.unread_count).toBe(1);
  // The second load began after the change, so nothing is left to ask for.
  await vi.advanceTimersByTimeAsync(1000);
  expect(asks(LIST)).toBe(0);
});

// The first event makes the reload due at 250 ms, and the one at 100 ms, due at 350, does not move
// it. Later reloads join the request that is still open. If each event put the reload off, the
// last one at 900 ms would move it to 1150, and nothing would have been asked by 1000.
test('who writes without a pause keeps no other news away', async () => {
  for (let count = 0; count < 10; count++) {
    store().handleServerEvent({ type: 'a2a.sync_required', payload: {} });
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(asks(LIST)).toBe(1);
});

test('a list from before a write does not take it back, and none reaches the next user', async () => {
  useA2AStore.setState({ conversations: [conversation('c') as never], conversationsLoaded: true });
  void store().loadConversations();
  const before = await take(LIST);
  void store().archiveConversation('c');
  await (await take('c/archive')).answer({});
  // This answer was on its way when the archiving went through and still holds c. It is thrown
  // away and the list is asked for again, so c does not come back for a moment.
  await before.answer({ conversations: [conversation('c')] });
  expect(store().conversations).toEqual([]);
  await (await take(LIST)).answer({ conversations: [conversation('d')] });
  expect(store().conversations).toMatchObject([{ id: 'd' }]);

  void store().loadConversations();
  const late = await take(LIST);
  // After the reset the load belongs to a user who is gone, and its answer must not touch the
  // emptied list.
  store().resetStore();
  await late.answer({ conversations: [conversation('c')] });
  expect(store().conversations).toEqual([]);
});

test('the switch of the agent is shown at once, outlasts a list, and goes back when it is refused', async () => {
  useA2AStore.setState({ conversations: [conversation('c') as never], conversationsLoaded: true });
  const isOn = () => store().conversations[0]?.agent_processing_enabled;
  const change = store().setAgentProcessingEnabled('c', false);
  void store().loadConversations();
  // Both open requests match this path. The older one, which is taken, is that of the switch.
  await (await take('/conversations')).answer({ detail: { message: 'Not now', code: 'busy' } }, 409);
  expect(await change).toBe(false);
  // The conversation began without this field, so true is the opposite of the refused value and
  // not something read from the list.
  expect([isOn(), store().error, store().errorCode]).toEqual([true, 'Not now', 'busy']);
});

test('only the open conversation is shown, also when the one before answers late', async () => {
  store().selectConversation('a');
  const late = await take('a/messages');
  await open('b', [1, 2]);
  // The answer for a comes when b is open. It may neither replace the messages of b nor disturb
  // its loading state.
  await late.answer({ messages: [message(9)] });
  expect([shown(), store().messagesLoading]).toEqual([['m1', 'm2'], false]);
});

test('what was written meanwhile is read from the last position, and nothing between is left out', async () => {
  await open('c', [1, 2], { sync_cursor: 2 });
  const announce = (number: number) => {
    const payload = { sessionId: '', conversationId: 'c', messageId: `m${number}` };
    store().handleServerEvent({ type: 'a2a.conversation_updated', payload });
  };
  announce(3);
  const news = await take('after_sequence=2');
  // Told while the request for m3 is open. It must not get lost, although no second request runs
  // beside the first.
  announce(4);
  // The position may come as text: '3' leads to after_sequence=3 in the next request.
  await news.answer({ messages: [message(3)], has_more_after: true, sync_cursor: '3' });
  // The service claims that there is more but gives the same position, 3, again. Asking on would
  // never end, so the store stops here.
  await (await take('after_sequence=3')).answer({ messages: [message(4)], has_more_after: true, sync_cursor: 3 });
  expect(shown()).toEqual(['m1', 'm2', 'm3', 'm4']);
  expect(asks('c/messages')).toBe(0);

  // Opened again after more was written than a page holds.
  await open('other', []);
  // Between m4 and m70 lies a gap that this page does not fill. The messages known from before are
  // left out, since m4 followed by m70 would look complete, and older ones are read from m70
  // backwards.
  await open('c', [70, 71], { has_more: true, next_before: { created_at: 't', id: 'm70' } });
  expect([shown(), store().nextMessagesBefore?.id]).toEqual([['m70', 'm71'], 'm70']);
});

test('whoever has read to the beginning is offered nothing older after a new message', async () => {
  await open('c', [2], { has_more: true, next_before: { created_at: 't', id: 'm2' } });
  const older = store().loadOlderMessages();
  await (await take('before_id=m2')).answer({ messages: [message(1)], has_more: false });
  await older;
  void store().loadMessages('c');
  // The newest page knows nothing of what was read before it and says that there is more before
  // m2. As m1 is already here and the beginning was reached, that must not bring the offer back.
  const page = { messages: [message(2), message(3)], has_more: true, next_before: { created_at: 't', id: 'm2' } };
  await (await take('c/messages')).answer(page);
  expect([shown(), store().hasMoreMessages]).toEqual([['m1', 'm2', 'm3'], false]);
});

test('a conversation counts as read while the user sees it', async () => {
  useAppStore.setState({ activeTab: 'conversations' });
  await open('c', [1]);
  expect(asks('c/read')).toBe(0);
  // The change of tab alone sets off the marking; nothing is selected or loaded again.
  useAppStore.setState({ activeTab: 'a2a' });
  const mark = await take('c/read');
  expect(mark.body).toEqual({ last_read_message_at: message(1).created_at });
  // A failed mark must not be remembered as done: opening the conversation again has to send it
  // once more.
  await mark.answer({}, 500);
  await open('c', [1]);
  useA2AStore.setState({ conversations: [conversation('c', { last_message: 'Before' }) as never] });
  const last_message = 'x'.repeat(1e6);
  // The conversation in this answer gets the same limit as those of a list, so a million
  // characters become 2000.
  await (await take('c/read')).answer({ conversation: conversation('c', { last_message }) });
  expect(store().conversations[0]?.last_message).toHaveLength(2000);
});

test('a refused reply leaves no trace, and its reason is shown', async () => {
  await open('c', [1]);
  const reply = store().replyToConversation('c', 'Hi');
  expect(store().messages.at(-1)).toMatchObject({ content: 'Hi', status: 'sending' });
  // The refusal arrives while another conversation is open, so the reply has to be taken out of
  // messages that are not on the screen.
  store().selectConversation('d');
  await (await take('c/reply')).answer({ detail: 'Too long' }, 422);
  expect(await reply).toBe(false);
  expect(store().error).toBe('Too long');
  store().selectConversation('c');
  // No new page has been answered yet. What is seen here was kept from before, and the reply must
  // be gone from there too.
  expect(shown()).toEqual(['m1']);
});

test('a reply that was taken without an answer leaves the composer when it appears', async () => {
  await readDrafts('ada');
  const place = draftTo.conversation('c');
  setMessageDraft(place, 'Hi ');
  await open('c', [1], { sync_cursor: 1 });
  const reply = store().replyToConversation('c', 'Hi');
  const sent = await take('c/reply');
  // A 504 leaves open whether the reply was taken, so the store looks for it in the messages
  // before it reports a failure.
  await sent.answer({}, 504);
  await (await take('c/messages')).answer({ messages: [message(1)] });
  // Not found yet, which does not prove that it will not come: the draft stays.
  expect([await reply, shown(), messageDraft(place)]).toEqual([false, ['m1'], 'Hi ']);
  expect(store().error).toBe('Failed to send reply');

  const payload = { sessionId: '', conversationId: 'c', messageId: 'm2' };
  store().handleServerEvent({ type: 'a2a.conversation_updated', payload });
  const { client_message_id } = sent.body;
  // The id that was sent along comes back in the metadata and shows that m2 is the lost reply. The
  // draft is cleared although it has a space more than the text sent, and the error goes as well.
  await (await take('c/messages')).answer({ messages: [message(2, { metadata: { client_message_id } })] });
  expect([shown(), messageDraft(place), store().error]).toEqual([['m1', 'm2'], '', null]);
});

test('what was written behind a word to the own agent stays a word to it once that has arrived', async () => {
  await readDrafts('ada');
  await open('c', [1]);
  const reply = store().replyToConversation('c', 'At most 900', false, { replyToMessageId: 'm1' });
  const sent = await take('c/reply');
  await sent.answer({}, 504);
  // The look for the reply fails too, so its fate stays unknown until a later load.
  await (await take('c/messages')).answer({}, 504);
  expect(await reply).toBe(false);

  const place = draftTo.conversation('c');
  setReplyTarget(place, message(1));
  setMessageDraft(place, 'At most 900\nand not on Monday');
  void store().loadMessages('c');
  const { client_message_id } = sent.body;
  await (await take('c/messages')).answer({ messages: [message(2, { metadata: { client_message_id } })] });
  // The part that has arrived is cut off the front of the draft. The rest still answers m1, so the
  // target stays.
  expect([messageDraft(place), replyTarget(place)?.id]).toEqual(['and not on Monday', 'm1']);
});

test('a reply that only the page of a network has answered was not sent', async () => {
  await open('c', [1]);
  const reply = store().replyToConversation('c', 'Hi');
  // The status is 200, but a web page is no answer of the service. The reply is therefore looked
  // for as after a 504.
  await (await take('c/reply')).answer('<html>Sign in to this network</html>');
  await (await take('c/messages')).answer({ messages: [message(1)] });
  expect([await reply, shown()]).toEqual([false, ['m1']]);
});

test.each(['Hi\nAre you there?', 'Hi Are you there?'])(
  'a reply that has arrived although it came back is left out of what was written behind it: %j',
  async (content) => {
    await readDrafts('ada');
    await open('c', [1]);
    const reply = store().replyToConversation('c', 'Hi', false, { attachments: ['f'] });
    const sent = await take('c/reply');
    await sent.answer({}, 504);
    await (await take('c/messages')).answer({}, 504);
    expect(await reply).toBe(false);

    // Another word than the one that has arrived: nothing to look for.
    const changed = { content: 'High time', attachments: [] };
    expect(await store().withoutArrived('c', changed)).toEqual(changed);
    const written = { content, attachments: ['f', 'g'] };
    const unknown = store().withoutArrived('c', written);
    await (await take('c/messages')).answer({}, 504);
    // Null says that it could not be found out, which differs from unchanged content: sending then
    // could make the reply stand twice.
    expect(await unknown).toBe(null);
    const left = store().withoutArrived('c', written);
    const { client_message_id } = sent.body;
    await (await take('c/messages')).answer({ messages: [message(2, { metadata: { client_message_id } })] });
    // What has arrived is taken off both parts: 'Hi' with the break or space behind it, and f from
    // the attachments.
    expect(await left).toEqual({ content: 'Are you there?', attachments: ['g'] });
  },
);

test('a first message whose answer is lost is looked for, and sent again only where it has not arrived', async () => {
  await readDrafts('ada');
  const old = conversation('old', { updated_at: message(1).created_at, counterparty_identity: '@bo' });
  useA2AStore.setState({ conversations: [old as never], conversationsLoaded: true });
  const begin = () => store().initiateConversation('@Bo/main', 'Hi');
  const lost = begin();
  await (await take('/initiate')).answer({}, 504);
  await (await take(LIST)).answer({}, 504);
  expect(await lost).toBe(null);

  const again = begin();
  // Newer than what the store knew, and the address differs from the one typed in upper and lower
  // case only.
  const changed = { updated_at: message(3).created_at, counterparty_identity: '@bo/main' };
  await (await take(LIST)).answer({ conversations: [old, conversation('c', changed)] });
  const own = { content: 'Hi', author_kind: 'owner' };
  await (await take('c/messages')).answer({ messages: [message(2, own)] });
  await (await take(LIST)).answer({ conversations: [conversation('c', changed)] });
  // The message was found in c, so c is opened and nothing is sent a second time.
  expect([await again, store().selectedConversationId, asks('/initiate')]).toEqual(['c', 'c', 0]);
});

test('a first message that is sent once more while it is on its way stands once', async () => {
  // Both calls start before either has an answer. They share one request and both get its
  // conversation.
  const begun = [1, 2].map(() => store().initiateConversation('@bo/main', 'Hi'));
  await (await take('/initiate')).answer({ context_id: 'new' });
  await vi.advanceTimersByTimeAsync(2000);
  expect([await Promise.all(begun), asks('/initiate')]).toEqual([['new', 'new'], 0]);
});

test('whoever opens another conversation while a first message is on its way stays in it', async () => {
  const begun = store().initiateConversation('@bo/main', 'Hi');
  const request = await take('/initiate');
  await open('c', [1]);
  await request.answer({ context_id: 'new' });
  await vi.advanceTimersByTimeAsync(2000);
  // The caller still learns the new id, but the selection stays with what the user opened
  // meanwhile.
  expect([await begun, store().selectedConversationId]).toEqual(['new', 'c']);
});

test('lists of messages hold each one once, in one order', () => {
  const own = message(5, { id: 'a2a_tmp_1' });
  const copy = message(2, { metadata: { client_message_id: 'a2a_tmp_1' } });
  const broken = message(7, { created_at: 'soon' });
  const ids = (messages: A2AMessage[]) => messages.map(({ id }) => id);
  // The copy from the service carries the id of the own message and takes its place; m1 is in both
  // lists and stands once. A time that cannot be read sorts to the front.
  expect(ids(mergeA2AMessages([own, message(1)], [copy, broken, message(1)]))).toEqual(['m7', 'm1', 'm2']);
  // The copy is already in the list, so the own message is dropped. Where it is not, as in the
  // next line, the own one takes on the new id and counts as sent.
  expect(ids(confirmOptimisticMessage([own, copy], own.id, 'm2'))).toEqual(['m2']);
  expect(confirmOptimisticMessage([own], own.id, 'm9')).toMatchObject([{ id: 'm9', status: 'sent' }]);
  expect(latestMessageTimestamp([message(1), copy, broken])).toBe(copy.created_at);
  // Position 0 is a real one and must not be treated as missing.
  expect(buildMessagesUrl('a/b', null, 0)).toBe('/api/a2a/conversations/a%2Fb/messages?limit=50&after_sequence=0');

  const many = Array.from({ length: 80 }, (_, index) => message(index));
  let cache: ReadonlyMap<string, A2AMessage[]> = new Map();
  for (let index = 0; index < 11; index++) cache = putCachedMessages(cache, String(index), many);
  // Of eleven conversations the one put in first is dropped. Of 80 messages the newest 50 are
  // kept, so the first is m30.
  expect([cache.size, cache.has('0'), cache.get('1')?.[0]?.id]).toEqual([10, false, 'm30']);
});
