/** Conversations between people and agents, as two applications see them. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { A2AConversation, A2AMessage } from '../desktop/src/shared/a2a-records';
import { type LocalService, startService } from '.';
import { TestClient } from './test-client';

let service: LocalService;
// One service serves all tests here, so each test makes its own clients. Pace 0 turns the typing
// delay of neighbours into a timeout of 0 ms.
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});
afterAll(() => service.close());

const nameOf = async (client: TestClient) => (await client.request('GET', '/api/user/profile')).body.username as string;
const messagesOf = async (client: TestClient, id: string, query = '') =>
  (await client.request('GET', `/api/a2a/conversations/${id}/messages${query}`)).body;
const conversationsOf = async (client: TestClient) =>
  (await client.request('GET', '/api/a2a/conversations')).body.conversations;

/**
 * The address is that of ada's main agent. The two are not connected yet; tests that need it call
 * service.control.connect.
 */
async function twoPeople() {
  const [ada, sam] = [new TestClient(service), new TestClient(service)];
  return { ada, sam, address: `@${await nameOf(ada)}/main` };
}

test('strangers connect first, the owner lets a first message in, and their agent answers', async () => {
  const { ada, sam, address } = await twoPeople();
  // Kept as a function because the same request is made twice: refused before the connection,
  // accepted after it.
  const write = () => sam.request('POST', '/api/a2a/conversations/initiate', { to: address, message: 'Hi' });
  expect((await write()).body).toMatchObject({ code: 'connection_required' });

  const username = await nameOf(ada);
  const asked = await sam.request('POST', '/api/connections/request', { username, message: 'Hello' });
  expect(asked.body).toEqual({ outcome: 'created' });
  const [request] = (await ada.request('GET', '/api/connections/pending')).body;
  expect(request.message).toBe('Hello');
  // Sam made the request, so he cannot accept it himself; it takes ada in the next line.
  expect((await sam.request('POST', `/api/connections/${request.id}/accept`)).status).toBe(404);
  await ada.request('POST', `/api/connections/${request.id}/accept`);
  expect((await sam.request('GET', '/api/contacts')).body).toMatchObject([{ address }]);

  const { context_id: id } = (await write()).body;
  const another = await sam.request('POST', `/api/a2a/conversations/${id}/reply`, { content: 'Still there?' });
  // Both letters still wait for ada's decision, so they are pending and not unread.
  expect((await conversationsOf(ada))[0]).toMatchObject({ id, pending_review_count: 2, unread_count: 0 });
  // The body of the reply's response goes along to tell which letter is meant: one is rejected and
  // the count falls from 2 to 1.
  await ada.request('POST', `/api/a2a/conversations/${id}/reject`, another.body);
  expect((await ada.request('GET', '/api/a2a/pending-count')).body).toEqual({ count: 1 });
  await ada.request('POST', `/api/a2a/conversations/${id}/accept`, {});
  // The answer comes from an agent's turn that outlasts the request, hence the poll. Three are
  // Sam's two letters, the rejected one included, and the answer.
  await expect.poll(async () => (await messagesOf(sam, id)).messages.length).toBe(3);
  const [own, , answer] = (await messagesOf(sam, id)).messages;
  expect(own).toMatchObject({ author_kind: 'owner', push_status: 'delivered' });
  expect(answer).toMatchObject({ from: address, author_kind: 'agent' });
  // Sam's own letters do not count as unread, so just the answer does. The source is 'a2a_user'
  // because he wrote without an agent as caller.
  expect((await conversationsOf(sam))[0]).toMatchObject({ unread_count: 1, source: 'a2a_user' });
  // Reading up to the answer's own timestamp is enough, since unread means strictly later.
  const read = { last_read_message_at: answer.created_at };
  const marked = await sam.request('POST', `/api/a2a/conversations/${id}/read`, read);
  expect(marked.body.conversation).toMatchObject({ id, unread_count: 0 });

  const stranger = new TestClient(service);
  expect((await stranger.request('GET', `/api/a2a/conversations/${id}/messages`)).status).toBe(404);
});

test('a reply that arrives twice stands once, and an instruction to the own agent stays between them', async () => {
  const { ada, sam, address } = await twoPeople();
  // Skips the request and its acceptance, which the first test covers.
  service.control.connect(ada.account.userId, sam.account.userId);
  // With source_agent_slug Sam's main agent becomes the caller, so ada's answer is handed to that
  // agent and not to him in person.
  const body = { to: address, message: 'Hi', source_agent_slug: 'main' };
  const { context_id: id } = (await sam.request('POST', '/api/a2a/conversations/initiate', body)).body;
  await ada.request('POST', `/api/a2a/conversations/${id}/accept`, {});
  // Her agent answers, his helps him to answer, and then they leave it at that.
  await expect.poll(async () => (await messagesOf(sam, id)).messages.length).toBe(3);
  // Her answer has round 1, which is below LAST_ROUND, so his agent is prompted. Its answer has
  // round 2: it is marked final and prompts nobody.
  const helper = (await messagesOf(sam, id)).messages[2];
  expect(helper).toMatchObject({ author_kind: 'agent', final: true });

  // The reply points at the letter of Sam's own agent, which makes it an instruction to that agent
  // rather than a word to ada.
  const reply = { content: 'Only for you', reply_to_message_id: helper.id, client_message_id: 'a2a_tmp_1' };
  // Both requests run at once with the same client_message_id, so the second cannot count on the
  // first being finished. Equal bodies show that they name one letter.
  const sent = await Promise.all([1, 2].map(() => sam.request('POST', `/api/a2a/conversations/${id}/reply`, reply)));
  expect(sent[0]!.body).toEqual(sent[1]!.body);
  // Three letters, one instruction and one answer to it make 5; a second copy of the instruction
  // would add to that.
  await expect.poll(async () => (await messagesOf(sam, id)).messages.length).toBe(5);
  // Index 4 is the agent's answer: it takes over onlyFor from the letter it answers, so it stays
  // private too, and ada still sees 3.
  expect((await messagesOf(sam, id)).messages[4].metadata).toMatchObject({ local_owner_only: true });
  expect((await messagesOf(ada, id)).messages).toHaveLength(3);
});

test('pages reach back to the first message, and forward from any position', async () => {
  const ada = new TestClient(service);
  const [id = ''] = service.control.seedMessages(ada.account.userId, 1, 7);
  // Cutting the first 8 characters leaves the number of each seeded message, so a page reads as
  // '5,6,7'.
  const texts = (page: { messages: { content: string }[] }) =>
    page.messages.map(({ content }) => content.slice(8)).join();
  const newest = await messagesOf(ada, id, '?limit=3');
  expect([texts(newest), newest.has_more]).toEqual(['5,6,7', true]);
  // The cursor is the position of the oldest message on the page, here 5, and the next page ends
  // just before it.
  const { created_at, id: before } = newest.next_before;
  // The limit of 5 exceeds the 4 messages left, so this page is the last and has no further
  // cursor.
  const older = await messagesOf(ada, id, `?limit=5&before_created_at=${created_at}&before_id=${before}`);
  expect([texts(older), older.has_more, older.next_before]).toEqual(['1,2,3,4', false, null]);

  const first = await messagesOf(ada, id, '?limit=4&after_sequence=0');
  expect([texts(first), first.has_more_after]).toEqual(['1,2,3,4', true]);
  // The sync_cursor of one page is the after_sequence of the next: 4 messages, then the remaining
  // 3, with no overlap or gap.
  const rest = await messagesOf(ada, id, `?limit=4&after_sequence=${first.sync_cursor}`);
  expect([texts(rest), rest.has_more_after]).toEqual(['5,6,7', false]);
});

test('a word to the agent sets the others in motion', async () => {
  const ada = new TestClient(service);
  await ada.send('others', '#meet #stranger #write-to:robin/research');
  // The requests and conversations come out of the agent's turn, so it has to settle before they
  // are read.
  await service.control.settled('others');
  expect((await ada.request('GET', '/api/connections/pending')).body).toMatchObject([{ username: 'robin' }]);
  const [desk, robin] = await conversationsOf(ada);
  // The source is 'a2a' because an agent is the caller, although it was ada who gave the word.
  expect(robin).toMatchObject({ counterparty_identity: '@robin/research', source: 'a2a' });
  await expect.poll(async () => (await messagesOf(ada, robin.id)).messages.length).toBe(3);

  // Here the other side is an outsider, which gives the source 'channel', and its letter waits for
  // ada.
  expect(desk).toMatchObject({ source: 'channel', pending_review_count: 1, status: 'pending' });
  const [waiting] = (await messagesOf(ada, desk.id)).messages;
  // toEqual allows no further keys: a person from outside addresses no particular agent, so there
  // is no remote_context_target_identity.
  expect(waiting.metadata).toEqual({ review_required: true, review_state: 'pending' });
  const decision = { action: 'accept', reply_text: 'Until Friday', message_id: waiting.id };
  const resolve = () => ada.request('POST', `/api/a2a/conversations/${desk.id}/resolve`, decision);
  // The calls run one after the other. The second finds the letter already decided and gets 409,
  // and the list below shows that the reply was sent once.
  expect([(await resolve()).status, (await resolve()).status]).toEqual([200, 409]);
  expect((await messagesOf(ada, desk.id)).messages).toMatchObject([
    { metadata: { review_state: 'accepted' } },
    { content: 'Until Friday', author_kind: 'owner' },
  ]);
});

test('a deleted agent takes along what was between it and its owner, and others go on with the owner', async () => {
  const { ada, sam } = await twoPeople();
  service.control.connect(ada.account.userId, sam.account.userId);
  const begin = async (to: string, source_agent_slug?: string) =>
    (await ada.request('POST', '/api/a2a/conversations/initiate', { to, message: 'Hi', source_agent_slug })).body;
  // This conversation is between ada and her own agent; it is the one that goes when the agent is
  // deleted.
  await begin(`@${await nameOf(ada)}/main`);
  // An address without a slug means Sam in person, while ada's side is her main agent.
  const { context_id: id } = await begin(`@${await nameOf(sam)}`, 'main');
  const write = (content: string) => sam.request('POST', `/api/a2a/conversations/${id}/reply`, { content });
  await write('Hello agent');
  // 'Hi', 'Hello agent' and the agent's answer. Deleting the agent before its answer is there
  // would leave nothing to check for old letters.
  await expect.poll(async () => (await messagesOf(ada, id)).messages).toHaveLength(3);
  expect(await conversationsOf(ada)).toHaveLength(2);
  await ada.request('DELETE', '/api/agents/main');
  // The conversation with Sam stays, but its agent is no longer found, so the local name is null.
  expect(await conversationsOf(ada)).toMatchObject([{ id, local_agent_name: null }]);
  await write('Hello in person');
  // The old answer keeps its agentId and so still counts as an agent's, though the name can no
  // longer be looked up.
  expect((await messagesOf(ada, id)).messages.slice(2)).toMatchObject([
    { author_kind: 'agent', author_display_name: 'Deleted agent' },
    { content: 'Hello in person' },
  ]);
});

test('an agent is found by those whom its owner has listed, and lets in whom it is told to', async () => {
  const { ada, sam, address: to } = await twoPeople();
  service.control.connect(ada.account.userId, sam.account.userId);
  const change = (fields: object) => ada.request('PATCH', '/api/agents/main', fields);
  const found = async () => (await sam.request('GET', '/api/contacts')).body.length;
  const name = await nameOf(sam);
  const { email } = sam.account;
  const lists = { '@somebody': 0, [`@${name}`]: 1, [`*${email.slice(email.indexOf('@'))}`]: 1 };
  for (const [entry, count] of Object.entries(lists)) {
    await change({ is_public: false, discoverable_by: [entry] });
    // The entry is compared along with the count so that a failure tells which one it was.
    expect([entry, await found()]).toEqual([entry, count]);
  }

  // The listed address is Sam's agent, not Sam himself, so the same message is let in from one and
  // waits from the other.
  await change({ auto_approve_receive: [`@${name}/main`], thread_mode: 'per_contact' });
  const begin = async (fields = {}) =>
    (await sam.request('POST', '/api/a2a/conversations/initiate', { to, message: 'Hi', ...fields })).body.context_id;
  const inPerson = await begin();
  const byAgent = await begin({ source_agent_slug: 'main' });
  const counts = (await conversationsOf(ada)).map((one: A2AConversation) => [one.id, one.pending_review_count]);
  expect(Object.fromEntries(counts)).toEqual({ [inPerson]: 1, [byAgent]: 0 });
  // Accepting prompts ada's agent, and per_contact makes threadWith look for the thread that the
  // other conversation with Sam has already.
  await ada.request('POST', `/api/a2a/conversations/${inPerson}/accept`, {});
  const threads = (await conversationsOf(ada)).map((one: A2AConversation) => one.thread_id);
  // One distinct value would also come from two nulls, so the last item checks that there really
  // is a thread.
  expect([threads.length, new Set(threads).size, threads[0]]).toEqual([2, 1, expect.any(String)]);
});

test('who talks with two agents of their own reads which of them is meant', async () => {
  const ada = new TestClient(service);
  await ada.request('POST', '/api/agents', { slug: 'coder', name: 'Coder' });
  const to = `@${await nameOf(ada)}/coder`;
  const body = { to, message: 'Hi', source_agent_slug: 'main' };
  const { context_id: id } = (await ada.request('POST', '/api/a2a/conversations/initiate', body)).body;
  // 'Hi', coder's answer in round 1 and main's in round 2, after which the agents stop.
  await expect.poll(async () => (await messagesOf(ada, id)).messages.length).toBe(3);
  const [, byCoder, byMain] = (await messagesOf(ada, id)).messages;
  const reply = async (fields = {}) =>
    (await ada.request('POST', `/api/a2a/conversations/${id}/reply`, { content: 'And?', ...fields })).body.message_id;
  // The first reply names no letter, the second names coder's.
  const sent = [await reply(), await reply({ reply_to_message_id: byCoder.id })];
  const { messages } = await messagesOf(ada, id);
  const targetOf = (wanted: string) =>
    messages.find((one: A2AMessage) => one.id === wanted).metadata.remote_context_target_identity;
  // The opening letter goes to coder, the bare reply to main, which spoke last, and the reply to
  // coder's letter back to coder.
  expect([messages[0].id, ...sent].map(targetOf)).toEqual([to, byMain.from, to]);
  const [{ linked_agent_threads: linked }] = await conversationsOf(ada);
  // main began and is therefore the local side, which is listed first. Both agents are ada's, so
  // both threads appear, and they must differ.
  expect(linked).toMatchObject([{ agent_identity: byMain.from }, { agent_identity: to }]);
  expect(linked[0].thread_id).not.toBe(linked[1].thread_id);
});
