import { expect, test, vi } from 'vitest';
import type { ExecutionStreamCallbacks } from '.';

vi.mock('../backend-client', () => ({}));
const { createSSEHandlers, processSSEStream, recordResolvedPermission } = await import('.');

type Event = [name: string, data: Record<string, unknown>, id?: string];

const wire = (events: Event[]) =>
  events
    .map(([name, data, id]) => `event: ${name}\n${id ? `id: ${id}\n` : ''}data: ${JSON.stringify(data)}\n\n`)
    .join('');

/** Reads events with a callback for everything; gives what was called, in order. */
async function read(events: Event[], session: Partial<ExecutionStreamCallbacks> = {}, abort?: AbortController) {
  const calls: unknown[][] = [];
  const callbacks = new Proxy(
    { pendingPermissions: new Map(), resolvedPermissionIds: new Set<string>(), ...session },
    {
      get: (target, name: string) =>
        name in target ? target[name as never] : (...args: unknown[]) => void calls.push([name, ...args]),
    },
  ) as unknown as ExecutionStreamCallbacks;
  const result = await processSSEStream(new Response(wire(events)), createSSEHandlers(callbacks), abort, {
    onTrackedEventId: (id, streamId) => void calls.push(['tracked', id, streamId]),
  });
  return { calls, result, callbacks };
}

test('each event reaches its callback with its own members', async () => {
  const { calls, result } = await read([
    ['session_start', { thread_id: 'th' }],
    ['session_start', { thread_id: 'again' }],
    ['execution_phase', { phase: 'waking_workspaces', workspace_count: 2 }],
    ['execution_phase', {}],
    ['user_message', { id: 'u', content: 'hi', queue_item_id: 'q', author_role: 'self', seq: 4 }, '7'],
    ['message_chunk', { id: 'a', content: '', reasoning_content: 'r' }],
    ['message_chunk', { id: 'a', content: 'x' }, '8'],
    ['tool_call_progress', { tool_call_id: 't', content: 'half', id: 'p' }],
    ['panel_update', { tabs: [], select_tab_id: 's' }],
    ['panel_query', { thread_id: 'th', request_id: 'r' }],
    ['user_message_pending', { content: 'next', queue_item_id: 'q2' }],
    ['spawn_workspace', { workspace_id: 'w' }],
    ['constructor', {}],
    ['execution_complete', { thread_id: 'th' }, '9'],
  ]);
  expect(calls).toEqual([
    ['onThreadId', 'th'],
    ['onExecutionPhase', 'waking_workspaces', 2],
    ['onExecutionPhase', undefined, 0],
    ['onUserMessage', 'hi', 'u', 'q', undefined, undefined, 'self', undefined, undefined, 4],
    ['tracked', 'u', '7'],
    ['onMessage', expect.objectContaining({ type: 'assistant', uuid: 'a' })],
    ['onToolCallProgress', 't', 'half', 'p'],
    ['onPanelUpdate', [], undefined, 's'],
    ['onPanelQuery', 'th', 'r', undefined],
    ['onUserMessagePending', 'next', 'q2', undefined],
    ['onSpawnWorkspace', { workspace_id: 'w' }],
    ['onExecutionComplete', 'th'],
  ]);
  expect(result).toEqual({ status: 'completed', lastEventId: 'u', lastSseEventId: '9' });
});

test('a question is raised once with its whole record, and dismissed by whatever settles it', async () => {
  const question = { id: 'i', tool_name: 'Ask', tool_call_id: 't', agent_name: 'Ada', tool_input: { a: 1 } };
  const silent = { id: 's', silent: true };
  const { calls, callbacks } = await read([
    ['interrupt', question],
    ['interrupt', silent],
    ['interrupt', { tool_call_id: ' ' }],
    ['tool_call_result', { id: 'r', tool_call_id: 't', content: '' }],
    ['interrupt', question],
    ['interrupt_response', { id: 's', response: 1 }],
    ['interrupt_resolved', { interrupt_id: 'never seen' }],
    ['interrupt', { id: 'never seen' }],
  ]);
  const names = (entry: unknown[]) => entry[0] !== 'onMessage' && entry[0] !== 'tracked';
  expect(calls.filter(names)).toEqual([
    ['onPermissionRequest', 'i', 'Ask', question, 'interrupt', 't'],
    ['onPermissionRequest', expect.any(String), 'AskUserQuestion', expect.anything(), 'interrupt', undefined],
    ['onPermissionDismissed', 'i'],
    ['onPermissionDismissed', 's'],
  ]);
  expect([...callbacks.pendingPermissions.values()]).toEqual([
    { toolUseId: expect.stringMatching(/^[\da-f-]{36}$/), toolCallId: undefined, eventId: expect.any(String) },
  ]);
  expect([...callbacks.resolvedPermissionIds!]).toEqual(['i', 's', 'never seen']);
});

test('only the last five hundred settled questions are remembered', () => {
  const ids = new Set<string>();
  for (let id = 0; id <= 500; id += 1) recordResolvedPermission(ids, String(id));
  recordResolvedPermission(ids, '1');
  recordResolvedPermission(ids, '501');
  expect(ids.size).toBe(500);
  expect([ids.has('0'), ids.has('1'), ids.has('2'), ids.has('501')]).toEqual([false, false, true, true]);
});

test('an error belongs to the transcript or decides how the stream ended', async () => {
  const transcript = await read([['error', { id: 'e', kind: 'Transcript', error: 'shown' }]]);
  expect(transcript.calls[0]).toEqual(['onMessage', expect.objectContaining({ subtype: 'error', error: 'shown' })]);
  expect(transcript.result.status).toBe('completed');

  const notified = await read([
    ['error', { error: ' broke ', code: 'X' }],
    ['error', { id: 'e2', error: '' }],
  ]);
  expect(notified.calls[0]).toEqual(['onNotificationError', { message: 'broke', code: 'X' }]);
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
    {},
    abort,
  );
  expect(calls).toEqual([['onExecutionComplete', 'th']]);
  expect(result).toEqual({ status: 'sync_required', threadId: 'th', currentLastId: 'z' });
  expect(abort.signal.aborted).toBe(true);
});

test('an event that cannot be handled is skipped, a broken connection ends the reading, an abort fails it', async () => {
  const onMessage = vi.fn().mockImplementationOnce(() => {
    throw new Error('disk full');
  });
  const events: Event[] = [
    ['assistant_message', { id: 'a', content: 'x' }],
    ['assistant_message', { id: 'b', content: 'x' }],
  ];
  const skipped = await read(events, { onMessage });
  expect(skipped.result).toEqual({ status: 'completed', lastEventId: 'b' });

  const broken = () => new Response(new ReadableStream({ pull: (stream) => stream.error(new Error('reset')) }));
  expect(await processSSEStream(broken(), {})).toEqual({ status: 'error', error: new Error('reset') });
  expect(await processSSEStream(new Response(null), {})).toMatchObject({ status: 'error' });
  const abort = new AbortController();
  abort.abort();
  await expect(processSSEStream(broken(), {}, abort)).rejects.toThrow('reset');
});
