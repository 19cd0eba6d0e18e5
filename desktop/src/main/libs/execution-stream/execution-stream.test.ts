/*
 * Runs the stream reader on responses built in memory and checks both what it hands on and the
 * status it ends with. `wire` turns event tuples into stream text, and `read` feeds that text
 * through the reader while recording callbacks in one shared list, so their relative order can be
 * compared. The cases cover normal completion, error events, a lost marker, failing callbacks,
 * broken connections and aborts. One test stands apart and checks the limit on remembered
 * permission ids directly.
 */
import { expect, test, vi } from 'vitest';

// The empty module takes the place of the backend client, so loading the code under test does not
// run the real one.
vi.mock('../backend-client', () => ({}));
const { processSSEStream, recordResolvedPermission } = await import('.');

type Event = [name: string, data: Record<string, unknown>, id?: string];

/**
 * The id line is written only when an id is given, and the blank line at the end of each event is
 * what makes the reader dispatch it.
 */
const wire = (events: Event[]) =>
  events
    .map(([name, data, id]) => `event: ${name}\n${id ? `id: ${id}\n` : ''}data: ${JSON.stringify(data)}\n\n`)
    .join('');

/** Reads events; gives what was handed on, in order. */
async function read(events: Event[], abort?: AbortController, onEvent: (name: string) => void = () => undefined) {
  const calls: unknown[][] = [];
  const take = (name: string, data: Record<string, unknown>) => {
    // Runs before the event is recorded, so an event whose callback throws leaves no trace in
    // `calls`.
    onEvent(name);
    calls.push([name, data]);
  };
  const result = await processSSEStream(new Response(wire(events)), take, abort, {
    onTrackedEventId: (id, streamId) => void calls.push(['tracked', id, streamId]),
  });
  return { calls, result };
}

test('each event is handed on, and those of the transcript mark how far it was read', async () => {
  const { calls, result } = await read([
    ['user_message', { id: 'u', content: 'hi' }, '7'],
    ['message_chunk', { id: 'a', content: 'x' }, '8'],
    ['execution_complete', { thread_id: 'th' }, '9'],
  ]);
  // The chunk has an id but is not tracked, while the prompt is tracked right after it was handed
  // on.
  expect(calls).toEqual([
    ['user_message', { id: 'u', content: 'hi' }],
    ['tracked', 'u', '7'],
    ['message_chunk', { id: 'a', content: 'x' }],
    ['execution_complete', { thread_id: 'th' }],
  ]);
  // The two markers move separately: the event id stays at the prompt, the stream id goes on to
  // the last event.
  expect(result).toEqual({ status: 'completed', lastEventId: 'u', lastSseEventId: '9' });
});

test('only the last five hundred settled questions are remembered', () => {
  const ids = new Set<string>();
  // Ids 0 to 500 are 501 entries, one over the limit, so "0" is pushed out. Recording "1" again
  // does not renew its place, and "501" then pushes it out.
  for (let id = 0; id <= 500; id += 1) recordResolvedPermission(ids, String(id));
  recordResolvedPermission(ids, '1');
  recordResolvedPermission(ids, '501');
  expect(ids.size).toBe(500);
  expect([ids.has('0'), ids.has('1'), ids.has('2'), ids.has('501')]).toEqual([false, false, true, true]);
});

test('an error that is no part of the transcript decides how the stream ended', async () => {
  const transcript = await read([['error', { id: 'e', kind: 'Transcript', error: 'shown' }]]);
  expect(transcript.result.status).toBe('completed');
  // The later error wins: its empty text gives the general message, and its id becomes the
  // `eventId`.
  const notified = await read([
    ['error', { error: ' broke ', code: 'X' }],
    ['error', { id: 'e2', error: '' }],
  ]);
  expect(notified.result).toMatchObject({
    status: 'backend_error',
    error: new Error('Unknown error during graph execution'),
    eventId: 'e2',
  });
});

test('a lost marker ends the stream after the events that came with it', async () => {
  const abort = new AbortController();
  const { calls, result } = await read(
    [
      ['sync_required', { thread_id: 'th', current_last_id: 'z' }],
      ['execution_complete', { thread_id: 'th' }],
    ],
    abort,
  );
  // The marker event itself is not handed on, but the event behind it in the same text still is.
  expect(calls).toEqual([['execution_complete', { thread_id: 'th' }]]);
  expect(result).toEqual({ status: 'sync_required', threadId: 'th', currentLastId: 'z' });
  expect(abort.signal.aborted).toBe(true);
});

test('an event that cannot be handled is skipped, a broken connection ends the reading, an abort fails it', async () => {
  // Only the first call throws; later calls return normally, so event "b" succeeds and becomes the
  // last event id.
  const onEvent = vi.fn().mockImplementationOnce(() => {
    throw new Error('disk full');
  });
  const events: Event[] = [
    ['assistant_message', { id: 'a', content: 'x' }],
    ['assistant_message', { id: 'b', content: 'x' }],
  ];
  const skipped = await read(events, undefined, onEvent);
  expect(skipped.result).toEqual({ status: 'completed', lastEventId: 'b' });

  // A function, because a response body can be read only once.
  const broken = () => new Response(new ReadableStream({ pull: (stream) => stream.error(new Error('reset')) }));
  expect(await processSSEStream(broken(), onEvent)).toEqual({ status: 'error', error: new Error('reset') });
  expect(await processSSEStream(new Response(null), onEvent)).toMatchObject({ status: 'error' });
  const abort = new AbortController();
  abort.abort();
  await expect(processSSEStream(broken(), onEvent, abort)).rejects.toThrow('reset');
});
