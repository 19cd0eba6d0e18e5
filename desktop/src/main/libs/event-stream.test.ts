import { describe, expect, test, vi } from 'vitest';
import { commandFraming, createStreamLoop, executionFraming, readEventStream } from './event-stream';

/** The stream's bytes in pieces that end at the given places. */
const streamOf = (bytes: Uint8Array, ...cuts: number[]): Response =>
  new Response(
    new ReadableStream({
      start: (controller) => {
        let from = 0;
        for (const to of [...cuts, bytes.length]) {
          controller.enqueue(bytes.slice(from, to));
          from = to;
        }
        controller.close();
      },
    }),
  );

async function read(bytes: Uint8Array, framing: typeof executionFraming, ...cuts: number[]) {
  const seen: unknown[] = [];
  await readEventStream(
    streamOf(bytes, ...cuts),
    { ...framing, onId: (id) => void seen.push(`id ${id}`), onEventFailure: () => void seen.push('bad') },
    (name, data) => void seen.push([name, data]),
  );
  return seen;
}

const wire = [
  ': a comment',
  'event: first\r',
  'id: 1',
  'data: {"text":',
  'data: "grüße 👋"}\r',
  '',
  'event: waits for its data',
  '',
  'data: {"n":2}',
  '',
  'event: broken',
  'id: 2',
  'data: {',
  '',
  'event:last',
  'data:{"n":3}',
  '',
  'event: open',
  'data: {"n":4}',
  'data: 5',
].join('\n');

test.each([
  {
    framing: executionFraming,
    // The last line belongs to the open event and spoils its JSON; a name does not outlive a blank line.
    expected: ['id 1', ['first', { text: 'grüße 👋' }], 'id 2', 'bad', ['last', { n: 3 }], 'bad'],
  },
  {
    framing: commandFraming,
    expected: [
      'id 1',
      ['first', { text: 'grüße 👋' }],
      ['waits for its data', { n: 2 }],
      'id 2',
      'bad',
      ['last', { n: 3 }],
      ['open', { n: 4 }],
    ],
  },
])('reads the same events wherever the bytes are cut', async ({ framing, expected }) => {
  const bytes = new TextEncoder().encode(wire);
  expect(await read(bytes, framing)).toEqual(expected);
  for (let cut = 0; cut <= bytes.length; cut += 1) expect(await read(bytes, framing, cut)).toEqual(expected);
  expect(await read(bytes, framing, ...Array.from(bytes.keys()))).toEqual(expected);
});

test('one event is handled at a time, and a failing one ends the reading unless it is taken', async () => {
  const bytes = new TextEncoder().encode('data: 1\n\ndata: 2\n\ndata: 3\n\n');
  const seen: string[] = [];
  const handle = async (_: string, data: unknown) => {
    seen.push(`begin ${data}`);
    await Promise.resolve();
    if (data === 2) throw new Error('two');
    seen.push(`end ${data}`);
  };
  await expect(readEventStream(streamOf(bytes), commandFraming, handle)).rejects.toThrow('two');
  expect(seen).toEqual(['begin 1', 'end 1', 'begin 2']);

  seen.length = 0;
  const onEventFailure = vi.fn();
  await readEventStream(streamOf(bytes), { ...commandFraming, onEventFailure }, handle);
  expect(seen).toEqual(['begin 1', 'end 1', 'begin 2', 'begin 3', 'end 3']);
  expect(onEventFailure).toHaveBeenCalledExactlyOnceWith(new Error('two'), '2');
});

describe('the loop that keeps a stream open', () => {
  test('connects again after an end and after a failure, and stops when the user has to sign in', async () => {
    const steps = [
      () => new Response('one'),
      () => Promise.reject(new Error('no route')),
      () => new Response('two'),
      () => Promise.reject(new Error('Authentication required. Please sign in.')),
    ];
    const read: string[] = [];
    await new Promise<void>((resolve) => {
      const loop = createStreamLoop({
        tag: '[test]',
        open: async () => steps.shift()!(),
        read: async (response) => void read.push(await response.text()),
        onAuthExpired: resolve,
        retryDelayMs: 1,
      });
      loop.start();
      loop.start();
    });
    expect(read).toEqual(['one', 'two']);
    expect(steps).toEqual([]);
  });

  test('a start right after a stop begins a new loop, and the old one leaves it alone', async () => {
    const opened: AbortSignal[] = [];
    const loop = createStreamLoop({
      tag: '[test]',
      open: (signal) => {
        opened.push(signal);
        return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
      },
      read: async () => {},
      onAuthExpired: () => {},
    });
    loop.start();
    loop.stop();
    loop.start();
    await new Promise(setImmediate);
    expect(opened.map((signal) => signal.aborted)).toEqual([true, false]);
    expect(loop.isRunning()).toBe(true);
    loop.stop();
  });
});
