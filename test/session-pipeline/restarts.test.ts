/*
 * Restarts, signs out or cuts off the client at awkward moments and checks that page and store
 * agree with the service again afterwards. The service lives through all tests, while the client
 * is replaced within a test to play a restart: quit writes nothing, and the next client finds the
 * settings and folder of the one before. Most tests follow one pattern: bring a turn to a known
 * point with #wait or a held request, disturb it, let it go on, and compare the transcripts. The
 * waits between these steps fix the order of events, so moving one can make a test pass without
 * its disturbance.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../../service';
import { isTaken } from '../conversation-page';
import { type Client, startClient } from './client';
import { ofEvents, ofPage, ofService } from './transcript';

let service: LocalService;
let client: Client;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});

afterEach(() => {
  client.quit();
  service.control.clearFailures();
});

afterAll(() => service.close());

/**
 * Uses the service that is already running and only replaces the client. The user's id is returned
 * for acts on the service's side, such as prompts from another device.
 */
async function startSignedIn(): Promise<string> {
  client = await startClient(service.url);
  const account = service.control.createAccount();
  await client.signIn(account);
  await client.showPage();
  return account.userId;
}

/** A session whose turn is over, and of which nothing is heard any more. */
async function startFinished(): Promise<string> {
  const id = await client.start('Hello');
  await client.idle(id);
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  return id;
}

/** The service tells the user's devices nothing from now on. */
function muteService(userId: string): void {
  // The refusal comes before the cut: a client that reconnects at once would otherwise get a
  // working stream again.
  service.control.fail({ path: '/api/user/events', status: 503, times: Number.POSITIVE_INFINITY });
  service.control.cutStreams(userId);
}

const transcript = (id: string) => ofService(service.control.transcript(id));
const messages = (id: string) => ofPage(client.session(id)?.messages);

test('a resync that the service asks for', async () => {
  await startSignedIn();
  // The first #wait gives the test time to see the tool's result on the page, the second keeps the
  // turn open after the resync, so that it can be seen to be still running.
  const id = await client.start('#command #wait #resync #wait');
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'user'));
  service.control.release(id);
  await client.until(() => client.events.some(({ type }) => type === 'session.sync_recovered'));
  await service.control.streamOpened(id);
  expect(client.session(id)?.status).toBe('running');
  service.control.release(id);
  await client.idle(id);
  // The events show whether anything was sent to the page twice, the messages whether the page
  // made the right transcript of it. The resync must leave both equal to the service's record.
  expect(ofEvents(client.events, id)).toEqual(transcript(id));
  expect(messages(id)).toEqual(transcript(id));
});

test('a prompt that is in the composer again leaves it when a resync shows that the agent has it', async () => {
  const userId = await startSignedIn();
  const { control } = service;
  const id = await startFinished();
  client.page().setActiveSessionId(id);
  muteService(userId);
  // The service takes the prompt, but both answers are lost, and the held stream keeps the client
  // from hearing of it otherwise. The prompt therefore returns to the composer although the agent
  // has it.
  control.fail({ path: '/api/chat/message', dropAnswer: true, times: 2 });
  const letGo = control.hold({ path: `/api/chat/events/${id}` });
  await client.continue(id, 'Both answers to this are lost #wait');
  await client.until(() => client.page().prompt);
  // The markers have to be gone before the held stream request goes on, because it is their loss
  // that forces a resync in place of an ordinary continuation.
  control.forgetMarkers(id);
  letGo();
  await client.until(() => client.events.some(({ type }) => type === 'session.sync_recovered'));
  expect(client.page().prompt).toBe('');
  control.release(id);
  await client.idle(id);
  expect(messages(id)).toEqual(transcript(id));
});

test('a restart in the middle of a turn, and one while a question is open', async () => {
  await startSignedIn();
  const id = await client.start('#command #wait #question');
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'user'));
  client.quit();

  client = await startClient(service.url);
  // The page is shown before the session is resumed, so the running status on the next line comes
  // from what the earlier run stored. The second restart below takes the opposite order.
  await client.showPage();
  expect(client.session(id)?.status).toBe('running');
  await client.resume();
  await client.open(id);
  await service.control.streamOpened(id);
  service.control.release(id);
  await client.until(() => client.session(id)?.permissionRequests.length);
  client.quit();

  client = await startClient(service.url);
  await client.resume();
  await client.showPage();
  const { toolUseId } = await client.until(() => client.session(id)?.permissionRequests[0]);
  await client.open(id);
  // An open question counts as idle, though the turn is not over.
  expect(client.session(id)?.status).toBe('idle');
  const result = { behavior: 'allow' as const, updatedInput: { cancel: true } };
  await client.send({ type: 'permission.response', payload: { sessionId: id, toolUseId, result } });
  await service.control.settled(id);
  // The status was idle before the answer was given, so it proves nothing alone; the length of the
  // transcript tells that the rest has arrived.
  await client.until(() => client.session(id)?.status === 'idle' && messages(id).length === transcript(id).length);
  expect(messages(id)).toEqual(transcript(id));
});

test.each([
  ['works', '#wait'],
  ['has failed', '#wait #error'],
])('a prompt that waits behind a turn which %s, after a restart', async (_, turn) => {
  await startSignedIn();
  // Both cases send the same words to the same service, so the requests of the first are cleared
  // before the second looks for its own.
  service.control.clearRequests();
  const id = await client.start(turn);
  await client.continue(id, 'And then this');
  await isTaken(service.control, 'And then this');
  // In the failing case the turn has to end before the restart. In the other it stays at #wait,
  // and the prompt is still queued behind it when the application quits.
  if (turn.includes('#error')) {
    service.control.release(id);
    await client.until(() => client.session(id)?.status === 'idle');
  }
  client.quit();

  client = await startClient(service.url);
  await client.resume();
  await client.showPage();
  await client.open(id);
  await client.until(() => client.session(id)?.queuedPrompts.some(({ content }) => content === 'And then this'));
});

test('what happened elsewhere while the application was closed', async () => {
  const userId = await startSignedIn();
  const [goesOn, goes] = [await client.start('Stays'), await client.start('Goes')];
  await Promise.all([client.idle(goesOn), client.idle(goes)]);
  // Set only after the first two sessions are idle: the path is the same for every prompt, and an
  // earlier refusal would hit one of theirs.
  service.control.fail({ path: '/api/chat/message', status: 400 });
  const refused = await client.start('Never taken');
  await client.until(() => client.session(refused)?.status === 'error');
  client.quit();

  // Three things change while no client runs: one conversation gets another turn, one is deleted
  // and one is added. The next start has to find out all three by comparison, as no event tells of
  // them.
  service.control.prompt(userId, goesOn, 'From my phone');
  await service.control.settled(goesOn);
  const headers = { Authorization: `Bearer ${service.control.issueTokens(userId).accessToken}` };
  await fetch(`${service.url}/api/conversations/${goes}`, { method: 'DELETE', headers });
  const added = service.control.seedThread(userId, { title: 'New', messages: 4 });
  client = await startClient(service.url);
  await client.showPage();
  await client.resume();
  await client.until(() => client.session(added) && !client.session(goes));
  // The service never took this session, so it is missing from the list just like the deleted one.
  // It must stay, since the user's words exist only here.
  expect(client.session(refused)?.title).toBe('Never taken');
  // Read from the store, because this run never opened the session on the page. The last two lines
  // are those of the turn from the phone.
  const stored = (await client.getSessionStore()).getSessionHistory(goesOn)?.messages;
  expect(ofPage(stored).slice(-2)).toEqual(transcript(goesOn).slice(-2));
});

test('on a new computer the session used last opens, whichever arrives first', async () => {
  const { control } = service;
  const account = control.createAccount();
  const [earlier, latest] = control.seedThreads(account.userId, 2) as [string, string];
  // Holding back the latest conversation makes the earlier one arrive first, the order in which a
  // client that opens whatever comes first would choose wrongly.
  const letGo = control.hold({ path: `/api/conversations/${latest}/` });
  client = await startClient(service.url);
  await client.signIn(account);
  const store = await client.getSessionStore();
  // The page is shown only when the earlier session is stored and the latest is still held, so
  // there is a wrong session to choose.
  await expect.poll(() => store.hasSession(earlier)).toBe(true);
  await client.showPage();
  letGo();
  await client.until(() => client.page().activeSessionId);
  expect(client.page().activeSessionId).toBe(latest);
});

test('a conversation that is missing from the list is told of until it can be read', async () => {
  const { control } = service;
  const account = control.createAccount();
  const [missing] = control.seedThreads(account.userId, 2, 2);
  const path = `/api/conversations/${missing}/events_page`;
  control.fail({ path, status: 500, times: Number.POSITIVE_INFINITY });
  client = await startClient(service.url);
  await client.signIn(account);
  await client.showPage();
  // The failure concerns one conversation, not the list itself, and still has to be reported:
  // otherwise the user would take the list for complete.
  await client.until(() => client.page().sessionListError);
  expect(client.session(missing!)).toBeUndefined();
  control.clearFailures();
  await client.send({ type: 'session.list' });
  // Both must hold: the conversation has arrived, and the error that told of its absence is gone.
  await client.until(() => client.session(missing!) && !client.page().sessionListError);
});

test('a conversation that is deleted while the list is being read is not told of as missing', async () => {
  const { control } = service;
  const account = control.createAccount();
  const [deleted] = control.seedThreads(account.userId, 2, 2);
  const path = `/api/conversations/${deleted}/events_page`;
  const letGo = control.hold({ path });
  client = await startClient(service.url);
  await client.signIn(account);
  // Waits until the request for the events has reached the service. The conversation is then
  // already known from the list, and the deletion falls between the listing and the reading.
  await expect.poll(() => control.requests('GET', path)).toHaveLength(1);
  const headers = { Authorization: `Bearer ${account.accessToken}` };
  await fetch(`${service.url}/api/conversations/${deleted}`, { method: 'DELETE', headers });
  letGo();
  const list = await client.until(() => client.events.find(({ type }) => type === 'session.list'));
  // Matches only if the error is a string, so an error that is absent or null passes.
  expect(list).not.toMatchObject({ payload: { error: expect.any(String) } });
});

test('a conversation that was deleted elsewhere is gone when the user comes back to the window', async () => {
  const userId = await startSignedIn();
  const id = await startFinished();
  // Another session becomes the active one, so the deleted conversation is not the one the user is
  // looking at.
  client.page().setActiveSessionId(await startFinished());
  const { accessToken } = service.control.issueTokens(userId);
  const headers = { Authorization: `Bearer ${accessToken}` };
  await fetch(`${service.url}/api/conversations/${id}`, { method: 'DELETE', headers });
  // Until the sync at the start is done, a return adds nothing to it.
  await client.until(() => client.events.some(({ type, payload }) => type === 'session.list' && !payload.isFirst));
  client.comeBackToWindow();
  await client.until(() => !client.session(id));
});

test('a session that is shown as running after its end was missed', async () => {
  await startSignedIn();
  const id = await startFinished();
  const { storedWork } = await import('../../desktop/src/main/libs/session-store');
  // Puts the store into the state that a missed end leaves behind: running here, finished at the
  // service. The look for stale sessions runs with a limit of 0 ms, so the fresh entry is not
  // passed over as too recent.
  (await client.getSessionStore()).setWork(id, storedWork('running'));
  // Only events from here on count; the turn in startFinished has already brought an idle status
  // of its own.
  const seen = client.events.length;
  await client.lookForStaleSessions();
  const status = client.events.slice(seen).find((event) => event.type === 'session.status');
  expect(status?.payload).toMatchObject({ sessionId: id, status: 'idle', reason: 'execution_complete' });
});

test('a question stays when word from before it arrives late', async () => {
  const userId = await startSignedIn();
  const { control } = service;
  const id = await startFinished();
  const path = `/api/conversations/${id}/summary`;
  // The summary is made before the question exists but delivered after it. Taken at its word, it
  // would say that nothing is asked.
  const letGo = control.holdAnswer({ path, times: 1 });
  control.clearRequests();
  const opened = client.open(id);
  await expect.poll(() => control.requests('GET', path)).toHaveLength(1);
  // With the session's own stream refused, the question has to reach the page by another way while
  // the old summary is still held.
  control.fail({ path: `/api/chat/events/${id}`, status: 503, times: Number.POSITIVE_INFINITY });
  control.prompt(userId, id, 'From my phone #question');
  await client.until(() => client.session(id)?.permissionRequests.length);
  letGo();
  await opened;
  expect(client.session(id)?.permissionRequests).toHaveLength(1);
});

test('what the service would not hand out at first is fetched later, though nothing tells of it', async () => {
  const userId = await startSignedIn();
  const { control } = service;
  const id = await startFinished();
  muteService(userId);
  // Refuses the transcripts only, in pages or since a point; other requests still work. It is
  // called twice, and each call gives the function that ends its own refusal.
  const refuseEvents = () =>
    control.fail({ path: /events_(page|since)/, status: 500, times: Number.POSITIVE_INFINITY });

  let handOut = refuseEvents();
  control.fail({ path: '/api/chat/message', dropAnswer: true, times: 2 });
  const taken = await client.start('Both answers to this are lost');
  await client.until(() => client.session(taken)?.status === 'error');
  // The first look meets the refusal and must not settle the matter: the same look after the
  // refusal has ended has to bring the session to idle with its full transcript.
  await client.lookForStaleSessions();
  handOut();
  await client.lookForStaleSessions();
  expect(client.session(taken)?.status).toBe('idle');
  expect(messages(taken)).toEqual(transcript(taken));

  // The prompt is held on its way while the session is stopped, so the service begins the turn
  // only after the client has given it up.
  const letGo = control.hold({ path: '/api/chat/message' });
  const late = await client.start('Heard after it was stopped');
  await client.send({ type: 'session.stop', payload: { sessionId: late } });
  letGo();
  await expect.poll(() => control.threads(userId).some(({ threadId }) => threadId === late)).toBe(true);
  await control.settled(late);
  await client.lookForStaleSessions();
  expect(messages(late)).toEqual(transcript(late));

  control.prompt(userId, id, 'From my phone #question');
  await control.waitForEvent(id, ({ type }) => type === 'interrupt');
  // The question is already at the service when the comparison runs, but its events cannot be
  // read. The later look must still fetch them, though the muted service sends no further word.
  handOut = refuseEvents();
  const { reconcileSessionsWithServer } = await import('../../desktop/src/main/libs/startup-sync');
  await reconcileSessionsWithServer('test');
  handOut();
  await client.lookForStaleSessions();
  await client.until(() => client.session(id)?.permissionRequests.length);
  await expect.poll(() => messages(id)).toEqual(transcript(id));
});

test('two accounts, one after the other', async () => {
  await startSignedIn();
  // This turn stays open over the change of accounts and ends while the second user is signed in,
  // which gives its events a chance to reach the wrong page.
  const first = await client.start('#wait');
  const firstStore = await client.getSessionStore();
  await client.signOut();
  await client.signIn(service.control.createAccount({ email: 'second@example.com' }));
  await client.send({ type: 'session.list' });
  expect(client.events.findLast(({ type }) => type === 'session.list')).toMatchObject({ payload: { sessions: [] } });
  const seen = client.events.length;
  const second = await client.start('Hello');
  service.control.release(first);
  await service.control.settled(first);
  await client.idle(second);
  expect(messages(second)).toEqual(transcript(second));
  // Searches the whole text of the later events, so the first session's id is found in whatever
  // field it might appear.
  expect(JSON.stringify(client.events.slice(seen))).not.toContain(first);
  // The first store is kept from before the sign-out and still lists just its own session: the
  // second account neither cleared it nor wrote to it.
  expect(firstStore.listSessions().map(({ id }) => id)).toEqual([first]);
  expect((await client.getSessionStore()).listSessions().map(({ id }) => id)).toEqual([second]);
});

test('a sign-in that expires while prompts are on their way: each is sent or in the composer again', async () => {
  const userId = await startSignedIn();
  const id = await client.start('Hello');
  await client.idle(id);
  // The service gets the first prompt, but its answer is held. The other two prompts wait behind
  // it, so one is taken and two are unsent when the sign-in ends.
  const letGo = service.control.holdAnswer({ path: '/api/chat/message' });
  for (const content of ['Taken', 'Not sent yet', 'Nor this']) {
    const queueItemId = crypto.randomUUID();
    client.page().setQueuedPrompt(id, { id: queueItemId, content, source: 'user_message', confirmed: false });
    await client.send({ type: 'session.continue', payload: { sessionId: id, prompt: content, queueItemId } });
  }
  // The tokens may be revoked only once the service has the first prompt; earlier, that prompt
  // would be refused as well.
  await service.control.waitForEvent(id, ({ data }) => data.content === 'Taken');
  expect(client.isSending(id)).toBe(true);
  service.control.revokeTokens(userId);
  await client.refreshToken();
  client.page().stopListening();
  letGo();
  await expect.poll(() => client.isSending(id)).toBe(false);

  await client.signIn(service.control.issueTokens(userId));
  await client.showPage();
  await client.open(id);
  await client.until(() => client.session(id)?.status === 'idle' && messages(id).length === transcript(id).length);
  expect(messages(id)).toEqual(transcript(id));
  client.page().setActiveSessionId(id);
  // The unsent prompts return in the order they were written, joined by an empty line. The first
  // is missing here because the transcript has it.
  expect(client.page().prompt).toBe('Not sent yet\n\nNor this');
});

test('the service away at the start, and again during a turn', async () => {
  await startSignedIn();
  const id = await client.start('Hello');
  await client.idle(id);
  client.quit();

  await service.control.goDown();
  client = await startClient(service.url);
  // The service is down, so the title checked next can come only from the store.
  await client.showPage();
  expect(client.session(id)?.title).toBe('Hello');
  await client.resume();
  await service.control.comeBack();
  await client.until(() => client.page().sessionsLoaded && client.session(id)?.status === 'idle');

  await client.open(id);
  await client.continue(id, '#command #wait');
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'user'));
  await service.control.goDown();
  await service.control.comeBack();
  // The turn still halts at #wait. It is released only when the client has a stream again, so that
  // the rest arrives over the new connection.
  await service.control.streamOpened(id);
  service.control.release(id);
  await service.control.settled(id);
  await client.until(() => client.session(id)?.status === 'idle' && messages(id).length === transcript(id).length);
  expect(messages(id)).toEqual(transcript(id));
});

test('a token refresh in the middle of a turn', async () => {
  await startSignedIn();
  const id = await client.start('#command #wait #read');
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'user'));
  // The refresh falls into the pause at #wait. Comparing the events afterwards shows that nothing
  // was lost or repeated around it.
  await client.refreshToken();
  await service.control.streamOpened(id);
  expect(client.session(id)?.status).toBe('running');
  service.control.release(id);
  await client.idle(id);
  expect(ofEvents(client.events, id)).toEqual(transcript(id));
});

test('a token refresh while the first prompt is on its way', async () => {
  await startSignedIn();
  // The delay of half a second leaves time for the refresh before the service has the prompt, and
  // so before it need know the session at all. The client must not report the session as
  // unavailable for that.
  service.control.fail({ path: '/api/chat/message', delayMs: 500 });
  const id = await client.start('Hello');
  await client.refreshToken();
  await client.idle(id);
  await client.until(() => ofEvents(client.events, id).at(-1) === transcript(id).at(-1));
  expect(client.events.filter(({ type }) => type === 'session.unavailable')).toEqual([]);
});
