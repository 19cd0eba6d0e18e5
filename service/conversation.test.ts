/*
 * Runs one local service and drives it as an application would, over HTTP and event streams, while
 * `service.control` waits for states, breaks streams and reads the stored transcript. Prompts such
 * as `#wait` or `#error` choose what the scripted agent does. Most checks compare what a reader
 * received with what the service stored. The service and the signed-in client are shared by the
 * whole file, so tests keep apart by working in threads of their own.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type LocalService, startService, type ThreadEvent } from '.';
import { randomNumbers } from './random-numbers';
import { type StreamedEvent, TestClient } from './test-client';

let service: LocalService;
let client: TestClient;
let threadCount = 0;
/**
 * The service outlives each test, so an id used twice would carry on a thread that already has
 * events.
 */
const newThread = () => `thread-${++threadCount}`;

beforeAll(async () => {
  service = await startService({ pace: 0, quiet: true });
  client = new TestClient(service);
});
afterAll(() => service.close());

const CONTROL_TYPES = ['tool_call_progress', 'panel_update', 'message_chunk', 'local_agent_event'];
/**
 * Leaves out what streams carry besides the conversation, such as `session_start`,
 * `execution_complete` and the control types above. The rest can be compared with the stored
 * history.
 */
const inTranscript = ({ type }: ThreadEvent) => !/^(session|execution)_/.test(type) && !CONTROL_TYPES.includes(type);
/**
 * Drops the stream id, which the events of the history requests do not have, so that `toEqual` can
 * compare both.
 */
const plain = ({ type, data }: StreamedEvent): ThreadEvent => ({ type, data });

/**
 * Reads the history backwards, seven events at a time, until the service gives null for the next
 * place. Pages come newest first, but each is in ascending order, hence `unshift`: 20 events
 * arrive as 14–20, 7–13 and 1–6 and end up as 1–20.
 */
async function pages(threadId: string): Promise<ThreadEvent[]> {
  const events: ThreadEvent[] = [];
  for (let before: number | null | undefined; before !== null; ) {
    const query = before === undefined ? '' : `&before_seq=${before}`;
    const { body } = await client.request('GET', `/api/conversations/${threadId}/events_page?limit=7${query}`);
    events.unshift(...body.events);
    before = body.next_before_seq;
  }
  return events;
}

describe('every reader sees the same conversation', () => {
  const steps =
    '#text #markdown #think #stream:60 #command #edit #parallel #nested #failing #silent #notice #panel #cut'.split(
      ' ',
    );

  test.each(Array.from({ length: 25 }, (_, index) => index + 1))(
    'however often the stream breaks (%i)',
    async (seed) => {
      // The number in the test's title is the seed for the prompt, the breaks and the choice of
      // markers, so a failing case can be run again by its number.
      const random = randomNumbers(seed);
      const threadId = newThread();
      const prompt = Array.from({ length: 6 }, () => steps[random(steps.length)]).join(' ');
      await client.send(threadId, prompt);

      const streamed: ThreadEvent[] = [];
      // These two outlive a connection: the marker says where the next one goes on, and a message
      // begun on one connection may be finished on another.
      let marker: string | undefined;
      let written: StreamedEvent | undefined;
      for (let complete = false; !complete; ) {
        // Some connections hold to the end, others break after some events or in the middle of one.
        const limit = 1 + random(30);
        // `limit` lies between 1 and 30, so a connection breaks after 1 to 30 events or after 100
        // to 3000 bytes. Bytes can end in the middle of an event, which the reader must then get
        // again.
        const cut = random(2) === 0 ? { cutAfterEvents: limit } : { cutAfterBytes: limit * 100 };
        const undo = random(10) < 7 ? service.control.fail({ path: `/api/chat/events/${threadId}`, ...cut }) : () => {};
        const { events } = await client.read(threadId, marker);
        // Takes the switch back after each read, so that it cannot reach into the next connection.
        undo();
        for (const event of events) {
          if (event.type === 'message_chunk') written = event;
          // A chunk carries the text so far, so the finished message must begin with the last
          // chunk seen and keep its `seq`.
          if (event.type === 'assistant_message' && written?.data.id === event.data.id) {
            expect(String(event.data.content).startsWith(String(written?.data.content))).toBe(true);
            expect(event.data.seq).toBe(written?.data.seq);
          }
        }
        streamed.push(...events.filter(inTranscript).map(plain));
        // Either kind of marker leads on from where the reader stood.
        const last = events.at(-1);
        const tracked = events.filter(inTranscript).at(-1);
        // When the last event is not part of the transcript, its stream id is the marker. When
        // nothing arrived at all, the marker stays as it was and the next read starts from the
        // same place.
        if (last && last !== tracked) marker = last.streamId;
        else if (tracked) marker = random(2) === 0 ? String(tracked.data.id) : tracked.streamId;
        complete = events.some(({ type }) => type === 'execution_complete');
      }

      const { body: since } = await client.request('GET', `/api/conversations/${threadId}/events_since`);
      expect(streamed).toEqual(since.events);
      expect(await pages(threadId)).toEqual(since.events);
      expect((await client.read(threadId)).events.filter(inTranscript).map(plain)).toEqual(since.events);
      // `seq` counts from 1 without gaps. The slice at the end relies on this: the event with
      // `seq` 4 has index 3, so `slice(4)` begins right after it.
      expect(since.events.map(({ data }: ThreadEvent) => data.seq)).toEqual(
        since.events.map((_: unknown, at: number) => at + 1),
      );
      const middle = since.events[random(since.events.length)];
      const rest = await client.request(
        'GET',
        `/api/conversations/${threadId}/events_since?last_event_id=${middle.data.id}`,
      );
      expect(rest.body.events).toEqual(since.events.slice(middle.data.seq));
    },
  );
});

describe('prompts', () => {
  test('wait while the agent works, can be taken back and are answered in order', async () => {
    const threadId = newThread();
    // `#wait` keeps the first turn running until the release, so that the later prompts stay in
    // the queue. The third argument is the prompt's id in the queue.
    await client.send(threadId, '#wait', 'first');
    const reading = client.read(threadId);
    await service.control.streamOpened(threadId);
    await client.send(threadId, 'second', 'second');
    // The same id again adds nothing: the queue holds second, third and fourth, hence the size of
    // 3.
    await client.send(threadId, 'second', 'second');
    await client.send(threadId, 'third', 'third');
    await client.send(threadId, 'fourth', 'fourth');
    const queue = await client.request('GET', `/api/chat/queue/${threadId}`);
    expect(queue.body).toMatchObject({ has_pending_messages: true, queue_size: 3 });
    const cancelled = await client.request('POST', '/api/chat/cancel-queued', {
      thread_id: threadId,
      queue_item_ids: ['third', 'first'],
    });
    // `first` is already being worked on and no longer in the queue, so only `third` is reported
    // as taken back.
    expect(cancelled.body).toEqual({ canceled_queue_item_ids: ['third'] });
    service.control.release(threadId);
    const { events } = await reading;
    const prompts = events.filter(({ type }) => type === 'user_message').map(({ data }) => data.queue_item_id);
    expect(prompts).toEqual(['first', 'second', 'fourth']);
    // The agent goes through the whole queue before it reports completion, so three answered
    // prompts still give one such event.
    expect(events.filter(({ type }) => type === 'execution_complete')).toHaveLength(1);
  });

  test('a stop ends the turn with nothing left open, and the next prompt is taken up', async () => {
    const threadId = newThread();
    await client.send(threadId, '#command #wait');
    await client.send(threadId, 'and then?');
    await client.request('POST', '/api/chat/stop', { thread_id: threadId });
    await service.control.settled(threadId);
    const types = service.control.transcript(threadId).map(({ type }) => type);
    // The stopped wait leaves no event of its own, and the tool call before it has its result. The
    // second prompt then runs without being sent again.
    expect(types).toEqual(['user_message', 'tool_calls', 'tool_call_result', 'user_message', 'assistant_message']);
  });

  test('a failed turn can be tried again', async () => {
    const threadId = newThread();
    await client.send(threadId, '#error');
    await service.control.settled(threadId);
    await client.request('POST', '/api/chat/try-again', { thread_id: threadId });
    await service.control.settled(threadId);
    const events = service.control.transcript(threadId);
    // `#error` fails on the first attempt and speaks on the second. There is one `user_message`
    // because trying again reuses the prompt; the error stays in the history.
    expect(events.map(({ type }) => type)).toEqual(['user_message', 'error', 'assistant_message']);
  });
});

describe('a question', () => {
  // Returns once the agent's question is stored. An answer must carry the id of this interrupt.
  async function ask(prompt: string) {
    const threadId = newThread();
    await client.send(threadId, prompt);
    const { data } = await service.control.waitForEvent(threadId, ({ type }) => type === 'interrupt');
    return { threadId, interrupt: data };
  }

  test('suspends the turn, and its answer resumes it once', async () => {
    const { threadId, interrupt } = await ask('#permission');
    const { body: summary } = await client.request('GET', `/api/conversations/${threadId}/summary`);
    expect(summary).toMatchObject({ is_executing: false, pending_interrupt: { id: interrupt.id, tool_name: 'Bash' } });
    const allow = { answers: [{ header: 'Action', label: 'Allow' }] };
    expect(await client.answer(threadId, interrupt.id, allow)).toEqual({ status: 200, body: { thread_id: threadId } });
    // The interrupt's own id serves as the marker, so after `session_start` the stream goes on
    // with what followed the question.
    const { events } = await client.read(threadId, String(interrupt.id));
    expect(events.map(({ type }) => type).slice(0, 3)).toEqual([
      'session_start',
      'interrupt_response',
      'interrupt_resolved',
    ]);
    // The same answer sent twice is accepted but stores nothing more, so a client may repeat it.
    // An answer to an unknown question gets 409.
    const length = service.control.transcript(threadId).length;
    expect((await client.answer(threadId, interrupt.id, allow)).status).toBe(200);
    expect(service.control.transcript(threadId)).toHaveLength(length);
    expect((await client.answer(threadId, 'another', allow)).status).toBe(409);
  });

  test.each([
    ['a refusal', { answers: [{ header: 'Action', label: 'Deny', message: 'User denied' }] }],
    ['a cancel', { cancel: true }],
  ])('takes %s for a no', async (_, feedback) => {
    const { threadId, interrupt } = await ask('#permission');
    await client.answer(threadId, interrupt.id, feedback);
    await service.control.settled(threadId);
    const result = service.control.transcript(threadId).find(({ type }) => type === 'tool_call_result');
    // The agent learns of the no through a tool result marked as an error; the call is not left
    // without one.
    expect(result?.data.is_error).toBe(true);
  });

  test('gives way to the next prompt and to a stop', async () => {
    const { threadId } = await ask('#question');
    await client.send(threadId, '#question');
    // `waitForEvent` also accepts events stored earlier, and the first question has `seq` 3. Its
    // closing events take 4 to 6, so the bound of 5 lets only the second question through, at 9.
    await service.control.waitForEvent(threadId, ({ type, data }) => type === 'interrupt' && Number(data.seq) > 5);
    await client.request('POST', '/api/chat/stop', { thread_id: threadId });
    const events = service.control.transcript(threadId);
    const answered = ['interrupt_response', 'interrupt_resolved'];
    const turn = ['user_message', 'tool_calls', 'interrupt', ...answered, 'tool_call_result'];
    // Both ways of giving up a question, by a new prompt and by a stop, leave the same six events,
    // so no question or tool call stays open.
    expect(events.map(({ type }) => type)).toEqual([...turn, ...turn]);
    const { body } = await client.request('GET', `/api/conversations/${threadId}/summary`);
    expect(body).toMatchObject({ is_executing: false });
    expect(body.pending_interrupt).toBeUndefined();
  });
});

test('a lost marker asks for a resync, after which the new ids lead on', async () => {
  const threadId = newThread();
  await client.send(threadId, 'hello');
  const { events } = await client.read(threadId);
  service.control.forgetMarkers(threadId);
  // Tries both kinds of marker, a stream id and an event's own id, since forgetting must void the
  // two alike.
  for (const marker of [events.at(-1)?.streamId, String(events[1]?.data.id)]) {
    expect((await client.read(threadId, marker)).events.map(({ type }) => type)).toEqual(['sync_required']);
  }
  const { body } = await client.request('GET', `/api/conversations/${threadId}/events_since?last_event_id=gone`);
  expect(body).toMatchObject({ marker_found: false, events: [] });
  // Although the old marker was not found, the reply names the newest event. A stream from there
  // has nothing to repeat and only reports completion.
  const after = await client.read(threadId, body.last_event_id);
  expect(after.events.map(({ type }) => type)).toEqual(['execution_complete']);
});

test('nobody reaches the conversations of another account', async () => {
  const threadId = newThread();
  await client.send(threadId, 'hello');
  const stranger = new TestClient(service);
  for (const path of ['summary', 'events_since', 'events_page']) {
    // The status is 404 and not 403, so it does not tell a stranger that the thread exists.
    expect((await stranger.request('GET', `/api/conversations/${threadId}/${path}`)).status).toBe(404);
  }
  expect((await stranger.request('GET', `/api/chat/events/${threadId}`)).status).toBe(404);
  expect((await stranger.send(threadId, 'let me in')).status).toBe(404);
  expect((await stranger.request('DELETE', `/api/conversations/${threadId}`)).status).toBe(404);
});

test('long histories are paged from any place, and long lists come whole', async () => {
  const { userId } = client.account;
  const threadId = service.control.seedThread(userId, { messages: 10_000 });
  service.control.seedThreads(userId, 1000);
  const { body: list } = await client.request('GET', '/api/conversations?limit=1000');
  // The account has more than 1000 threads by now, with the long one and those of earlier tests,
  // so the limit is filled completely.
  expect(list.conversations).toHaveLength(1000);
  const { body: page } = await client.request(
    'GET',
    `/api/conversations/${threadId}/events_page?limit=50&before_seq=5001`,
  );
  // `before_seq` is exclusive: 50 events before 5001 are 4951 to 5000, oldest first.
  expect(page.events[0].data.seq).toBe(4951);
});
