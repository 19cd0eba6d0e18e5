/*
 * Plays whole turns between a client and a local service and checks that both end up with the same
 * conversation, even when requests are delayed, refused, held or lose their answer. Faults are set
 * on the service before the request they are meant for, and words such as '#wait' in a prompt
 * steer the turn, which then goes on when it is released. Many tests finish by comparing the
 * service's transcript with both the client's events and its session. Service and client are
 * shared by all tests, so leftover failures are cleared after each one, and changed pauses are put
 * back when their test ends.
 */
import { syncBuiltinESMExports } from 'node:module';
import timers from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { LocalService } from '../../service';
import { isTaken } from '../conversation-page';
import { type Client, startSignedIn } from './client';
import { ofEvents, ofPage, ofService } from './transcript';

let service: LocalService;
let client: Client;
let userId: string;
let accessToken: string;

beforeAll(async () => {
  ({ service, client, userId, accessToken } = await startSignedIn());
});

// Some failures are set to last forever and others may not have been met yet; without this they
// would hit the next test's requests.
afterEach(() => service.control.clearFailures());

afterAll(async () => {
  client.quit();
  await service.close();
});

/** Waits for the turn's end on both sides, then compares what each of them holds. */
async function expectSameTranscript(id: string): Promise<void> {
  // Idle alone is not enough, since a session may be at rest before its first message has come;
  // the message count keeps the wait going until there is something to compare.
  await client.until(() => client.session(id)?.status === 'idle' && client.session(id)?.messages.length);
  await service.control.settled(id);
  // Read after the thread has settled, so that the transcript is final and can serve as the
  // measure for both comparisons.
  const transcript = ofService(service.control.transcript(id));
  // The last event may still be on its way. Waiting for it first lets the strict comparisons below
  // fail with a readable difference instead of by chance.
  await client.until(() => ofEvents(client.events, id).at(-1) === transcript.at(-1));
  // The events show repeated or misplaced messages that the session, which is compared next, could
  // have smoothed over.
  expect(ofEvents(client.events, id)).toEqual(transcript);
  expect(ofPage(client.session(id)?.messages)).toEqual(transcript);
}

/** Makes the waits between two looks at the service shorter, or endless, as long as the test runs. */
function changePauses(change: (ms?: number) => number | undefined): void {
  // The real function is taken before the spy replaces it; looked up later, it would be the spy,
  // and each pause would call itself without end.
  const { setTimeout: pause } = timers;
  const changed = ((ms, ...rest) => pause(change(ms), ...rest)) as typeof pause;
  const pauses = vi.spyOn(timers, 'setTimeout').mockImplementation(changed);
  // The spy changes the module's default export only. Code that imports setTimeout by name sees
  // the change, and later its undoing, only after this call.
  syncBuiltinESMExports();
  onTestFinished(() => {
    pauses.mockRestore();
    syncBuiltinESMExports();
  });
}
/**
 * One hour in milliseconds, far longer than a test lasts: whatever waits this long does not wake
 * by itself.
 */
const ENDLESS = 3_600_000;

/**
 * Counts what the service took, so a prompt sent twice shows as 2 and a lost one as 0, whatever
 * the client displays.
 */
const prompts = (id: string) => service.control.transcript(id).filter(({ type }) => type === 'user_message');

test('a turn with tools', async () => {
  const id = await client.start('Hello there #tools');
  await client.open(id);
  await expectSameTranscript(id);
  // Two short transcripts could be equal as well; this makes sure that the tools really filled the
  // turn.
  expect(client.session(id)?.messages.length).toBeGreaterThan(10);
});

test('a question, answered', async () => {
  const id = await client.start('#question');
  const request = await client.until(() => client.session(id)?.permissionRequests[0]);
  expect(request.toolName).toBe('AskUserQuestion');
  // An open question leaves the session at rest, and the answer is given from that state.
  await client.idle(id);
  const answers = [{ header: 'Report', label: 'Quick' }];
  await client.send({
    type: 'permission.response',
    payload: { sessionId: id, toolUseId: request.toolUseId, result: { behavior: 'allow', updatedInput: { answers } } },
  });
  await expectSameTranscript(id);
  expect(client.session(id)?.permissionRequests).toEqual([]);
});

test('a question that waits is asked again when the page is loaded anew', async () => {
  const id = await client.start('Hello');
  await expectSameTranscript(id);
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  await client.continue(id, '#command #wait #question');
  // The turn has reached its hold once the result of the command is out. The store must have
  // recorded that same event before the release, so that the question is the next thing to arrive.
  const { data } = await service.control.waitForEvent(id, ({ type }) => type === 'tool_call_result');
  const store = await client.getSessionStore();
  await expect.poll(() => store.getSession(id)?.lastEventId).toBe(data.id);
  service.control.release(id);
  await client.until(() => client.session(id)?.permissionRequests.length);
  await expect.poll(() => client.isFollowed(id)).toBe(false);
  // With the stream closed and earlier events cut off by this mark, a request found below can only
  // stem from showing the page again.
  const seen = client.events.length;
  await client.showPage();
  const asked = client.events.slice(seen).filter(({ type }) => type === 'permission.request');
  expect(asked).toContainEqual(expect.objectContaining({ payload: expect.objectContaining({ sessionId: id }) }));
});

test('a question that is answered on another device, and one whose answer the service heard without a word', async () => {
  const ask = async () => {
    // The hold comes after the question, so once it is answered the turn stays at work long enough
    // for 'running' to be seen.
    const id = await client.start('#question #wait');
    const { toolUseId } = await client.until(() => client.session(id)?.permissionRequests[0]);
    await client.idle(id);
    return { id, toolUseId };
  };
  const expectGoesOn = async (id: string) => {
    await client.until(
      () => client.session(id)?.status === 'running' && !client.session(id)?.permissionRequests.length,
    );
    service.control.release(id);
    await expectSameTranscript(id);
  };
  const elsewhere = await ask();
  // Answers the question straight at the service, so the client has to learn of it without having
  // sent anything itself.
  await fetch(`${service.url}/api/chat/respond`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ thread_id: elsewhere.id, interrupt_id: elsewhere.toolUseId, feedback: { cancel: true } }),
  });
  await expectGoesOn(elsewhere.id);

  const unheard = await ask();
  // The service acts on the response, but the client gets no reply to it. The session must go on
  // all the same, with the question gone.
  service.control.fail({ path: '/api/chat/respond', dropAnswer: true });
  const payload = { sessionId: unheard.id, toolUseId: unheard.toolUseId, result: { behavior: 'allow' as const } };
  await client.send({ type: 'permission.response', payload });
  await expectGoesOn(unheard.id);
});

test('an execution that was over before the stream of the next one opened', async () => {
  const { control } = service;
  // The late stream gives the first execution time to finish unseen, and the failing summaries
  // keep the client from learning about it in another way.
  control.fail({ path: '/api/chat/events/', delayMs: 500 });
  control.fail({ path: /\/summary$/, status: 500, times: Number.POSITIVE_INFINITY });
  const id = await client.start('One #read');
  await control.waitForEvent(id, ({ type }) => type === 'assistant_message');
  await control.settled(id);
  control.prompt(userId, id, 'Two #command');
  // Makes sure that the client has asked for the summary at least once in vain before the second
  // execution is awaited.
  await expect.poll(() => control.requests('GET', `/api/conversations/${id}/summary`).length).toBeGreaterThan(0);
  await control.settled(id);
  // Lifted only when both executions are over, so whatever the client fetches from now on has to
  // make up for everything it missed.
  control.clearFailures();
  const transcript = ofService(control.transcript(id));
  await expect.poll(() => ofPage(client.session(id)?.messages), { timeout: 10_000 }).toEqual(transcript);
});

test('a second prompt while the first is worked on', async () => {
  const id = await client.start('One #command #wait');
  // A 'user' message here is the result of the command, so the first turn has come as far as its
  // hold.
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'user'));
  await client.continue(id, 'Two #read');
  // The second prompt must have been taken before the release; otherwise the first turn could end
  // and the second would never have had to queue.
  await isTaken(service.control, 'Two #read');
  service.control.release(id);
  await expectSameTranscript(id);
  expect(client.session(id)?.queuedPrompts).toEqual([]);
});

test('a prompt that comes to wait while the stream is being opened is known to wait', async () => {
  const { control } = service;
  const letGo = control.hold({ path: /\/api\/chat\/events\// });
  const id = await client.start('#wait');
  // The request for the stream has arrived but is held, so whatever is queued now happens before
  // the client can hear of it by stream.
  await expect.poll(() => control.requests('GET', `/api/chat/events/${id}`)).toHaveLength(1);
  await client.continue(id, 'On its heels');
  await isTaken(control, 'On its heels');
  letGo();
  // Being listed is not enough, since the client can list its own prompt by itself; 'confirmed'
  // has to be set too.
  await client.until(() => client.session(id)?.queuedPrompts.some(({ confirmed }) => confirmed));
  control.release(id);
  await expectSameTranscript(id);
});

test('a stopped turn keeps what the agent had said', async () => {
  const id = await client.start('#stream:50 #wait');
  // Stopping before anything was said would leave nothing to keep, so the first part of the answer
  // is awaited.
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'assistant'));
  await client.send({ type: 'session.stop', payload: { sessionId: id } });
  await expectSameTranscript(id);
});

test('a turn that another device began', async () => {
  const id = service.control.seedThread(userId, { title: 'Elsewhere' });
  service.control.prompt(userId, id, 'Hello from my phone #read');
  // The client was told nothing about this thread; its messages must turn up without a
  // subscription or an opening from here.
  await client.until(() => client.session(id)?.messages.length);
  await service.control.settled(id);
  await client.idle(id);
  const transcript = ofService(service.control.transcript(id));
  await client.until(() => ofPage(client.session(id)?.messages).length === transcript.length);
  expect(ofPage(client.session(id)?.messages)).toEqual(transcript);
});

test('a prompt whose acceptance is slow, lost or refused at first', async () => {
  service.control.fail({ path: '/api/chat/message', dropAnswer: true });
  const lost = await client.start('The answer to this is lost');
  await expectSameTranscript(lost);
  // The prompt was accepted although the client never heard so. A further attempt must not make it
  // count twice.
  expect(prompts(lost)).toHaveLength(1);

  const letGo = service.control.hold({ path: '/api/chat/message' });
  const slow = await client.start('This takes its time');
  await client.open(slow);
  // The prompt is still held on its way, yet the session already has to show as at work.
  expect(client.session(slow)?.status).toBe('running');
  letGo();
  await expectSameTranscript(slow);

  // Two refusals are enough to end in an error; the third request, 'Once more', passes because the
  // failure is used up by then.
  service.control.fail({ path: '/api/chat/message', status: 503, times: 2 });
  const refused = await client.start('Refused twice');
  await client.until(() => client.session(refused)?.status === 'error');
  await client.open(refused);
  expect(client.session(refused)?.messages).toEqual([]);
  client.page().setActiveSessionId(refused);
  // The refused text leaves the conversation and returns to the input once its session is the
  // active one, so the user need not type it again.
  expect(client.page().prompt).toBe('Refused twice');
  await client.continue(refused, 'Once more');
  await client.idle(refused);
  expect(ofEvents(client.events, refused)).toEqual(ofService(service.control.transcript(refused)));
});

test('a turn that is over before the prompt has its answer, and whose stream was refused', async () => {
  service.control.fail({ path: '/api/chat/message', dropAnswer: true });
  const letGo = service.control.hold({ path: '/api/chat/message' });
  service.control.fail({ path: '/api/chat/events/', status: 502, delayMs: 200 });
  const id = await client.start('Hello');
  // Two lines are the prompt and its answer: the turn is complete in the events while the sending
  // below is still under way.
  await client.until(() => ofEvents(client.events, id).length === 2);
  expect(client.isSending(id)).toBe(true);
  expect(ofEvents(client.events, id)).toEqual(ofService(service.control.transcript(id)));
  letGo();
});

test('a prompt whose connection has died without a sign goes again, and holds up no other', async () => {
  const limit = AbortSignal.timeout.bind(AbortSignal);
  // Only long limits are cut: 10 000 ms becomes 300, while 1000 ms stays. The original is bound
  // beforehand, so the replacement does not call itself.
  const limits = vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => limit(ms >= 5000 ? 300 : ms));
  onTestFinished(() => limits.mockRestore());
  service.control.fail({ path: '/api/chat/message', delayMs: 3_600_000 });
  const id = await client.start('Into the void');
  await client.continue(id, 'And one behind it');
  // The first request hangs for an hour, so both prompts arrive only if it is given up and sent
  // again; exactly 2 also rules out duplicates.
  await expect.poll(() => prompts(id).length, { timeout: 10_000 }).toBe(2);
  // Held until after the third prompt has been returned, so that prompt gets no further and must
  // come back to the user.
  const letGo = service.control.hold({ path: '/api/agents/main' });
  await client.continue(id, 'Not heard by anyone');
  expect(client.events.findLast(({ type }) => type === 'prompt.returned')?.payload).toMatchObject({
    prompt: 'Not heard by anyone',
  });
  letGo();
  await service.control.settled(id);
  const transcript = ofService(service.control.transcript(id));
  await expect.poll(() => ofPage(client.session(id)?.messages), { timeout: 10_000 }).toEqual(transcript);
});

test('a new session of which the service refuses two prompts in a row is not left running', async () => {
  // The delay leaves time to send the second prompt while the first is unanswered, and both are
  // then refused.
  service.control.fail({ path: '/api/chat/message', status: 400, delayMs: 100, times: 2 });
  const id = await client.start('Hello');
  await client.continue(id, 'Are you there?');
  await client.until(() => client.events.filter(({ type }) => type === 'prompt.returned').length >= 2);
  await client.until(() => client.session(id)?.status === 'error');
});

test('a prompt that finds the disk full comes back, and leaves nothing at work', async () => {
  const id = await client.start('While there is room');
  await expectSameTranscript(id);
  const store = await client.getSessionStore();
  const full = () => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  };
  // Fails a single time, for the new session only; later sessions are created as usual.
  vi.spyOn(store, 'createSession').mockImplementationOnce(full);
  const update = store.updateSession.bind(store);
  const prompt = 'No room for this';
  // Fails just the update that records this prompt. Others still reach the real store, so the
  // session can be put back to rest.
  const updates = vi
    .spyOn(store, 'updateSession')
    .mockImplementation((...change) => (change[1].lastPrompt === prompt ? full() : update(...change)));
  await client.send({ type: 'session.start', payload: { agentSlug: 'main', prompt, queueItemId: 'new' } });
  await client.send({ type: 'session.continue', payload: { sessionId: id, prompt, queueItemId: 'next' } });
  const message = 'The disk is full. Make some room and try again.';
  const told = client.events.filter(({ type }) => type === 'runner.error' || type === 'prompt.returned');
  // The last three reports belong to this test, as the list of events reaches back over earlier
  // ones. The new session has no id to report, while the existing one gets its prompt back before
  // the error.
  expect(told.slice(-3)).toEqual([
    { type: 'runner.error', payload: { message, queueItemId: 'new' } },
    { type: 'prompt.returned', payload: { sessionId: id, prompt, queueItemId: 'next' } },
    { type: 'runner.error', payload: { sessionId: id, message } },
  ]);
  updates.mockRestore();
  await client.continue(id, 'There is room again');
  await expectSameTranscript(id);
});

test('stopped and deleted before the service has taken the prompt', async () => {
  // Gives undefined for a thread the service does not list and false for one at rest, which tells
  // deleted from stopped below.
  const isExecuting = (id: string) =>
    service.control.threads(userId).find(({ threadId }) => threadId === id)?.isExecuting;
  const letGo = service.control.hold({ path: '/api/chat/message' });
  const [stopped, deleted] = [await client.start('#wait'), await client.start('#wait')];
  await client.continue(stopped, 'Not sent yet');
  // Not awaited before the hold is lifted: stopping and deleting may have to wait for the held
  // prompts, and the test would then hang.
  const ended = Promise.all([
    client.send({ type: 'session.stop', payload: { sessionId: stopped } }),
    client.send({ type: 'session.delete', payload: { sessionId: deleted } }),
  ]);
  letGo();
  await ended;
  expect([isExecuting(stopped), isExecuting(deleted)]).toEqual([false, undefined]);
  await client.idle(stopped);
  expect(client.session(deleted)).toBeUndefined();
  client.page().setActiveSessionId(stopped);
  // The follow-up was still waiting behind the held prompt when the stop came, so it goes back to
  // the input instead of being sent.
  expect(client.page().prompt).toBe('Not sent yet');
});

test('an error leaves queued prompts waiting, and the session at rest', async () => {
  let isLongPause = false;
  // A pause of 2000 ms shrinks to 20, one of 4000 becomes an hour, and others stay. The flag
  // remains set once the long pause has been asked for.
  changePauses((ms) => {
    isLongPause ||= ms === 4000;
    return ms === 2000 ? 20 : ms === 4000 ? ENDLESS : ms;
  });
  const id = await client.start('#command #wait #error-always');
  const queueAnnounced = (seen: number) =>
    client.until(() =>
      client.events
        .slice(seen)
        .some((event) => event.type === 'stream.user_message_pending' && event.payload.sessionId === id),
    );
  await client.until(() => client.session(id)?.messages.some(({ type }) => type === 'user'));
  await client.continue(id, 'Later');
  await isTaken(service.control, 'Later');
  // Taken before the release, so the announcement made when 'Later' was queued does not count as
  // the repeated one.
  const seen = client.events.length;
  service.control.release(id);
  await client.idle(id);
  // The stream that looks for the next execution announces the queue again.
  await queueAnnounced(seen);
  expect(client.session(id)?.status).toBe('idle');

  // It looks ever more seldom; the next prompt is followed at once all the same.
  await expect.poll(() => isLongPause).toBe(true);
  await client.continue(id, '#wait');
  // The client is now in a pause of an hour, so a stream can open in time only if the prompt does
  // not wait for that pause to end.
  await service.control.streamOpened(id);
});

test('a stop that the service refuses leaves the session running', async () => {
  const id = await client.start('#wait');
  await service.control.streamOpened(id);
  service.control.fail({ path: '/api/chat/stop', status: 500, body: { detail: 'Not now' } });
  await client.send({ type: 'session.stop', payload: { sessionId: id } });
  expect(client.session(id)).toMatchObject({ status: 'running', error: 'Not now' });
  // The refusal was used up by the first attempt, so this one gets through and shows that a failed
  // stop can be repeated.
  await client.send({ type: 'session.stop', payload: { sessionId: id } });
  await client.idle(id);
});

test('a turn that begins before the answer to a stop has come is shown at work, and followed without a pause', async () => {
  const { setTimeout: later } = globalThis;
  const ends = vi.spyOn(globalThis, 'setTimeout');
  // Shortens only the timer of 5000 ms, to 100, and passes on the rest unchanged. It calls the
  // function saved above, as the global one is the spy by now.
  const sooner = (run: () => void, ms?: number, ...args: []) => later(run, ms === 5000 ? 100 : ms, ...args);
  ends.mockImplementation(sooner as typeof later);
  // Any wait of 2000 ms now lasts an hour, so following the new turn after such a pause would be
  // far too late for this test.
  changePauses((ms) => (ms === 2000 ? ENDLESS : ms));
  const id = await client.start('#wait');
  await service.control.streamOpened(id);
  // The service carries out the stop and only its answer is kept back, which is why the thread can
  // settle on the next line.
  const letGo = service.control.holdAnswer({ path: '/api/chat/stop' });
  const stopped = client.send({ type: 'session.stop', payload: { sessionId: id } });
  await service.control.settled(id);
  await client.continue(id, 'Rather this #wait');
  // Two prompts and no answer on either side: the second turn is under way here before the client
  // knows how its stop went.
  await client.until(() => prompts(id).length === 2 && ofPage(client.session(id)?.messages).length === 2);
  const streams = () => service.control.requests('GET', `/api/chat/events/${id}`).length;
  const before = streams();
  letGo();
  await stopped;
  // The late answer belongs to the first turn and must not put the second one to rest.
  expect(client.session(id)?.status).toBe('running');
  // The end that is expected of the first turn's stream closes this one.
  await expect.poll(streams).toBeGreaterThan(before);
  ends.mockRestore();
  service.control.release(id);
  await expectSameTranscript(id);
});

test('deleting: other threads go, a main thread is emptied, a refusal changes nothing', async () => {
  const id = await client.start('Hello');
  await expectSameTranscript(id);
  service.control.fail({ method: 'DELETE', path: '/api/conversations/', status: 500, body: { detail: 'Not now' } });
  await client.send({ type: 'session.delete', payload: { sessionId: id } });
  expect(client.events.findLast(({ type }) => type === 'runner.error')?.payload).toEqual({
    message: 'Failed to delete project: Not now',
  });
  // The refused deletion must leave the session in place; the failure is then used up, and the
  // same request succeeds below.
  expect(client.session(id)).toBeDefined();
  await client.send({ type: 'session.delete', payload: { sessionId: id } });
  expect(client.session(id)).toBeUndefined();

  await client.send({ type: 'session.ensure-default', payload: { agentSlug: 'main' } });
  const main = client.events.findLast((event) => event.type === 'session.default-ready')?.payload.sessionId ?? '';
  await client.continue(main, 'Hello');
  await expectSameTranscript(main);
  await client.send({ type: 'session.delete', payload: { sessionId: main } });
  // Unlike the other thread, the main one keeps its session and id. It is only emptied, and takes
  // the next prompt as before.
  expect(client.session(main)).toMatchObject({ status: 'idle', messages: [], title: 'Mika', lastPrompt: undefined });
  expect(service.control.transcript(main)).toEqual([]);
  await client.continue(main, 'Hello again');
  await expectSameTranscript(main);
});

test('a prompt outlives a deletion that it meets', async () => {
  await client.send({ type: 'session.ensure-default', payload: { agentSlug: 'main' } });
  const main = client.events.findLast((event) => event.type === 'session.default-ready')?.payload.sessionId ?? '';
  service.control.fail({ path: /\/clear$/, delayMs: 200 });
  // Not awaited, so that the prompt goes out while the clearing is still delayed by 200 ms.
  const cleared = client.send({ type: 'session.delete', payload: { sessionId: main } });
  await client.continue(main, 'Now something else');
  await cleared;
  await expectSameTranscript(main);
  // Exactly one prompt: the new one was not swept away with the old messages, and it was not sent
  // twice.
  expect(prompts(main)).toHaveLength(1);

  service.control.fail({ path: '/api/chat/message', delayMs: 3_600_000 });
  const kept = await client.start('Not heard yet');
  service.control.fail({ method: 'DELETE', path: '/api/conversations/', status: 500 });
  await client.send({ type: 'session.delete', payload: { sessionId: kept } });
  client.page().setActiveSessionId(kept);
  // Neither the prompt nor the deletion succeeded. The session stays and comes to rest, and the
  // unheard text is back in the input.
  expect([client.session(kept)?.status, client.page().prompt]).toEqual(['idle', 'Not heard yet']);
});
