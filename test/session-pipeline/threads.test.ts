/*
 * Runs a client against a local service and looks at threads that something besides this client
 * changes: prompts, clearings, deletions and permission modes from elsewhere. One service, client
 * and user serve the whole run, so the tests keep apart by working on threads of their own. A test
 * seeds or starts a thread, acts on it through the client or straight on the service, waits until
 * the client has caught up, and then compares the client's session with the service's transcript.
 * Both sides are reduced to lines by the same code, which makes them comparable.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../../service';
import { type Client, startSignedIn } from './client';
import { ofEvents, ofPage, ofService } from './transcript';

let service: LocalService;
let client: Client;
let userId: string;

beforeAll(async () => {
  ({ service, client, userId } = await startSignedIn());
});

afterAll(async () => {
  client.quit();
  await service.close();
});

/**
 * Reads the service's transcript anew at every call, so call it only once the turn is over; an
 * earlier reading would lack the later messages.
 */
const transcript = (id: string) => ofService(service.control.transcript(id));
/**
 * Counts the assistant messages of the whole session, not of the latest turn: after two turns with
 * one answer each, pass 2. The count must match exactly, and the status must be idle as well,
 * since an answer can arrive while the turn still runs.
 */
const answered = (id: string, turns: number) =>
  client.until(() => {
    const said = client.session(id)?.messages.filter(({ type }) => type === 'assistant') ?? [];
    return said.length === turns && client.session(id)?.status === 'idle';
  });

test('a followed thread stays followed, over turns from here and elsewhere', async () => {
  const id = service.control.seedThread(userId, { agentSlug: 'main' });
  await client.send({ type: 'session.subscribe-thread', payload: { threadId: id, agentSlug: 'main' } });
  // The stream has to be open before the thread is opened and prompted, or the test would not
  // cover a thread that is already followed.
  await service.control.streamOpened(id);
  await client.open(id);
  service.control.prompt(userId, id, 'From my phone');
  await answered(id, 1);
  await client.continue(id, 'From here');
  await answered(id, 2);
  expect(ofPage(client.session(id)?.messages)).toEqual(transcript(id));
  // Subscribing, opening and two turns must share a single stream; a second one left open would
  // make this 2.
  expect(service.control.openStreams(id)).toBe(1);
});

test('prompts from another device during a turn: one with files alone is shown, and the newest is what was asked last', async () => {
  const id = await client.start('#wait');
  await service.control.streamOpened(id);
  const resources = [{ uri: 'files/plan.png', title: 'plan.png' }];
  // The pending event and the message pushed below carry the same queue item, 'q'. The content is
  // null in both, and the client is expected to hold it as an empty string.
  service.control.pushThreadEvent(id, 'user_message_pending', { queue_item_id: 'q', content: null, resources });
  await client.until(() => client.session(id)?.queuedPrompts.some(({ content }) => content === ''));
  service.control.pushThreadEvent(id, 'user_message', { id: 'files', queue_item_id: 'q', content: null, resources });
  service.control.prompt(userId, id, 'From my phone');
  service.control.release(id);
  // Two answers are due: one to '#wait' and one to the phone's prompt. The message with files was
  // only pushed as an event, so it is not counted on to bring one.
  await answered(id, 2);
  expect(client.session(id)?.messages).toContainEqual(expect.objectContaining({ prompt: '', resources }));
  await client.send({ type: 'session.list' });
  expect(client.session(id)?.lastPrompt).toBe('From my phone');
});

test('a turn is followed to its end when the user turns to another followed thread', async () => {
  const id = await client.start('#wait');
  const follow = (threadId: string) =>
    client.send({ type: 'session.subscribe-thread', payload: { threadId, agentSlug: 'main' } });
  // The first thread's turn is still held by '#wait' when the second is followed, so dropping the
  // first here would lose the rest of its turn.
  await follow(id);
  await follow(service.control.seedThread(userId, { agentSlug: 'main' }));
  expect(client.isFollowed(id)).toBe(true);
  service.control.release(id);
  await client.idle(id);
  // Polled, because the client may let go of the stream a little after the session has become
  // idle.
  await expect.poll(() => client.isFollowed(id)).toBe(false);
});

test('a long history comes page by page', async () => {
  const id = service.control.seedThread(userId, { messages: 120 });
  await client.send({ type: 'session.subscribe-thread', payload: { threadId: id, agentSlug: 'main' } });
  await client.open(id);
  // Only the length of the page is matched, not its content: 50 of the 120 seeded messages, which
  // leaves 70 to fetch.
  expect(client.session(id)).toMatchObject({ hasMoreHistory: true, messages: { length: 50 } });
  const beforeSeq = client.session(id)?.nextBeforeSeq ?? undefined;
  await client.send({ type: 'session.history', payload: { sessionId: id, beforeSeq } });
  // One request with the cursor of the first page has to bring the remaining 70, as nothing is
  // left to load after it.
  expect(client.session(id)?.hasMoreHistory).toBe(false);
  expect(ofPage(client.session(id)?.messages)).toEqual(transcript(id));
});

test('of a long thread that was never read here, only what is shown is fetched', async () => {
  const id = service.control.seedThread(userId, { messages: 2000 });
  // Writes the session straight into the local store, so that the client knows the thread without
  // having read any of its messages.
  (await client.getSessionStore()).createSessionFromServer({ id, agentSlug: 'main' });
  await client.send({ type: 'session.list' });
  // The client's events pile up over all tests; this mark limits the check below to those that
  // opening the thread causes.
  const seen = client.events.length;
  await client.open(id);
  expect(client.session(id)).toMatchObject({ hasMoreHistory: true, messages: { length: 50 } });
  // The 50 messages shown must not arrive as stream events, and neither may the other 1950: a
  // replay of the whole thread would show up here.
  expect(client.events.slice(seen).filter(({ type }) => type === 'stream.message')).toEqual([]);
});

test('panel tabs are shown and kept, and the agent can ask for them', async () => {
  const id = await client.start('#wait #panel #panel-query');
  await service.control.streamOpened(id);
  service.control.release(id);
  // The agent's reply about its tabs is looked for in the events, which shows that the query was
  // answered and not merely that the panel was drawn.
  await client.until(() => ofEvents(client.events, id).some((line) => line.includes('tabs open')));
  const update = client.events.find((event) => event.type === 'panel.update');
  expect(update?.payload).toMatchObject({ sessionId: id, selectTabId: 'notes' });
  const tabs = (await client.getSessionStore()).getPanelTabs(id);
  // What the store keeps must be the very tabs that the event announced, filed under the default
  // key.
  expect(tabs).toEqual({ __default__: update?.payload.tabs });
});

test('a thread that was cleared elsewhere begins anew, and mixes with nothing that was shown', async () => {
  const id = await client.start('Hello');
  await client.idle(id);
  await client.open(id);
  await client.continue(id, 'And again #question');
  await client.until(() => client.session(id)?.permissionRequests.length);
  // The clearing must happen while no stream is open, so that the client cannot hear of it and has
  // to find out with its next prompt.
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  const headers = { Authorization: `Bearer ${service.control.issueTokens(userId).accessToken}` };
  await fetch(`${service.url}/api/conversations/${id}/clear`, { method: 'POST', headers });
  await client.continue(id, 'A new beginning');
  // The count covers the whole session, so a single answer proves that the one to 'Hello' is gone;
  // had the old messages stayed, there would be more.
  await answered(id, 1);
  await client.until(() => client.session(id)?.permissionRequests.length === 0);
  expect(ofPage(client.session(id)?.messages)).toEqual(transcript(id));
});

/**
 * Asks the service itself over HTTP, past the client, whose own idea of the mode may differ.
 */
async function modeOnService(id: string): Promise<string> {
  const headers = { Authorization: `Bearer ${service.control.issueTokens(userId).accessToken}` };
  return (await (await fetch(`${service.url}/api/chat/permission-mode/${id}`, { headers })).json()).permission_mode;
}

const modeElsewhere = (id: string, mode: string) =>
  fetch(`${service.url}/api/chat/permission-mode`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${service.control.issueTokens(userId).accessToken}` },
    body: JSON.stringify({ thread_id: id, permission_mode: mode }),
  });

test('a permission mode is changed once at a time, here and elsewhere', async () => {
  const id = await client.start('#wait');
  await service.control.streamOpened(id);
  const change = (permissionMode: 'dontAsk' | 'default') =>
    client.send({ type: 'permission.mode', payload: { sessionId: id, permissionMode } });
  // Both changes are sent before either is answered. The first one wins, and the second is turned
  // down with an error instead of overwriting it.
  await Promise.all([change('dontAsk'), change('default')]);
  expect(client.session(id)?.permissionMode).toBe('dontAsk');
  expect(client.page().globalError).toBe('Permission mode update already in progress.');
  service.control.pushThreadEvent(id, 'permission_mode_changed', { thread_id: id, permission_mode: 'acceptEdits' });
  await client.until(() => client.session(id)?.permissionMode === 'acceptEdits');
  await client.send({ type: 'session.stop', payload: { sessionId: id } });
  await service.control.settled(id);

  // While nobody here follows the thread. The next prompt leaves the mode as it is there.
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  await modeElsewhere(id, 'bypassPermissions');
  await client.continue(id, 'Go on');
  await service.control.settled(id);
  // The client last knew 'acceptEdits'. Had the prompt carried that along, the choice made
  // elsewhere would be lost.
  expect(await modeOnService(id)).toBe('bypassPermissions');
  await client.open(id);
  await client.until(() => client.session(id)?.permissionMode === 'bypassPermissions');

  // A prompt sent right after the choice runs under it.
  service.control.fail({ path: '/api/chat/permission-mode', delayMs: 300 });
  const chosen = change('default');
  await client.continue(id, '#permission');
  await client.until(() => client.session(id)?.permissionRequests.length);
  await chosen;

  // Another device lets the agent do as it likes; here it still says that it asks.
  await client.continue(id, 'Something else');
  await service.control.settled(id);
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  await modeElsewhere(id, 'bypassPermissions');
  await client.continue(id, '#permission');
  // Unlike the earlier step, where the mode set elsewhere survived the prompt, a request is
  // expected here: the client shows 'default', and the user relies on being asked.
  await client.until(() => client.session(id)?.permissionRequests.length);

  await client.continue(id, 'Something else');
  await service.control.settled(id);
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  await modeElsewhere(id, 'acceptEdits');
  // The thread is neither followed, opened nor prompted at this point, so the new mode can only
  // come from this check.
  await client.send({ type: 'permission.mode.check', payload: { sessionId: id } });
  await client.until(() => client.session(id)?.permissionMode === 'acceptEdits');
});

test('a permission mode may be changed before the service has taken the first prompt, or when it has refused it', async () => {
  const change = (sessionId: string) =>
    client.send({ type: 'permission.mode', payload: { sessionId, permissionMode: 'acceptEdits' } });
  service.control.fail({ path: '/api/chat/message', delayMs: 300 });
  const slow = await client.start('Hello');
  await change(slow);
  expect(await modeOnService(slow)).toBe('acceptEdits');

  // The failure is used up by one request, which is why 'Hello again' gets through below without
  // anything being cleared.
  service.control.fail({ path: '/api/chat/message', status: 400 });
  const refused = await client.start('Hello');
  await change(refused);
  expect(client.session(refused)).toMatchObject({ status: 'error', permissionMode: 'acceptEdits' });
  await client.continue(refused, 'Hello again');
  await answered(refused, 1);
  // The thread had not been accepted when the mode was chosen, so the choice must be kept locally
  // and reach the service by the time the next prompt is answered.
  expect(await modeOnService(refused)).toBe('acceptEdits');
});

test('an error that is no part of the conversation outlives the end of the turn', async () => {
  const id = await client.start('#notice');
  // Waits for both at once: the error must still be there when the session is idle, so ending the
  // turn may not wipe it.
  await client.until(() => client.session(id)?.status === 'idle' && client.session(id)?.error);
  expect(client.session(id)?.error).toBe('The project is offline; I work with what I know.');
});

test('a thread that was deleted elsewhere goes when it is opened', async () => {
  const id = await client.start('Hello');
  await client.idle(id);
  await service.control.settled(id);
  // Every look at the summary fails from here on. The path holds this thread's id, so the lasting
  // failure touches no other thread.
  service.control.fail({ path: `/api/conversations/${id}/summary`, status: 404, times: Number.POSITIVE_INFINITY });
  await client.open(id);
  await client.until(() => !client.session(id));
});
