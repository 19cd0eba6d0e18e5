import { expect, test } from 'vitest';
import { mergeStreamingAssistantMessage } from '../../shared/mergeStreamingMessage';
import type { AssistantMessage } from '../../shared/types';
import { convertEventToMessage } from './event-transformer';

const assistant = (content: unknown[], rest = {}, stop_reason?: string) => ({
  type: 'assistant',
  uuid: 'e',
  ...rest,
  message: { id: 'e', type: 'message', role: 'assistant', content, ...(stop_reason && { stop_reason }) },
});
const toolResult = (block: object) => ({
  type: 'user',
  uuid: 'e',
  message: { id: 'e', type: 'message', role: 'user', content: [{ type: 'tool_result', tool_use_id: 't', ...block }] },
});

test.each<[type: string, data: Record<string, unknown>, message: unknown]>([
  [
    'user_message',
    { seq: 4, content: 'hi', resources: [{ uri: 'u' }], queue_item_id: 'q', sender_name: '', task_metadata: { a: 1 } },
    {
      type: 'user_prompt',
      uuid: 'e',
      eventSeq: 4,
      prompt: 'hi',
      resources: [{ uri: 'u' }],
      queue_item_id: 'q',
      task_metadata: { a: 1 },
    },
  ],
  [
    'user_message',
    { seq: '7', resources: 'no list', task_metadata: [1] },
    { type: 'user_prompt', uuid: 'e', prompt: '' },
  ],
  [
    'assistant_message',
    { seq: 5, reasoning_content: 'r', content: 't', finish_reason: 'stop' },
    assistant(
      [
        { type: 'thinking', thinking: 'r' },
        { type: 'text', text: 't' },
      ],
      { eventSeq: 5 },
      'stop',
    ),
  ],
  ['message_chunk', { seq: '7', content: 't' }, assistant([{ type: 'text', text: 't' }], { eventSeq: '7' })],
  [
    'tool_calls',
    {
      tool_calls: [
        { id: 'a', name: 'Read', args: '{"path":"x"}', display: { title: 'x' } },
        { id: 'b', name: 'Stop', args: '', display: 'text' },
        { id: 'c', name: 'Odd', args: '{' },
      ],
    },
    assistant(
      [
        { type: 'tool_use', id: 'a', name: 'Read', input: { path: 'x' }, display: { title: 'x' } },
        { type: 'tool_use', id: 'b', name: 'Stop', input: {} },
        { type: 'tool_use', id: 'c', name: 'Odd', input: { raw: '{' } },
      ],
      {},
      'tool_use',
    ),
  ],
  // A thread stays readable when one of its events lacks its list.
  ['tool_calls', {}, assistant([], {}, 'tool_use')],
  ['tool_call_result', { tool_call_id: 't', content: 'ok', path: 'p' }, toolResult({ content: 'ok', is_error: false })],
  [
    'tool_call_result',
    { tool_call_id: 't', content: '', is_error: true, result_type: 'file_edit', path: 'p', unified_diff: 'd' },
    toolResult({ content: '', is_error: true, result_type: 'file_edit', path: 'p', unified_diff: 'd' }),
  ],
  ['error', { kind: ' Transcript ', error: 'no' }, { type: 'system', subtype: 'error', uuid: 'e', error: 'no' }],
  ['error', { kind: 'notification', display: 'transcript', error: 'no' }, null],
  [
    'interrupt',
    { tool_name: 'Ask', tool_call_id: 3, questions: [1], tool_input: { a: 1 } },
    {
      type: 'system',
      subtype: 'interrupt',
      uuid: 'e',
      id: 'e',
      tool_name: 'Ask',
      questions: [1],
      tool_input: { a: 1 },
    },
  ],
  [
    'interrupt_response',
    { response: { a: 1 } },
    { type: 'system', subtype: 'interrupt_response', uuid: 'e', response: { a: 1 } },
  ],
  ['session_start', {}, null],
  ['something_new', {}, null],
])('%s %o', (type, data, message) => {
  expect(convertEventToMessage({ type, data: { id: 'e', ...data } })).toEqual(message);
});

test('an event without an id keeps its identity when it is read again', () => {
  const event = { type: 'assistant_message', data: { seq: 9, content: 't' } };
  const first = convertEventToMessage(event) as AssistantMessage;
  expect(first.uuid).toBe(first.message.id);
  expect(convertEventToMessage(event)).toEqual(first);
});

const version = (eventSeq: number | undefined, text: string | null, stop_reason?: string) =>
  assistant(
    text === null ? [{ type: 'thinking', thinking: 'r' }] : [{ type: 'text', text }],
    eventSeq === undefined ? {} : { eventSeq },
    stop_reason,
  ) as AssistantMessage;

test.each<[name: string, existing: AssistantMessage, incoming: AssistantMessage, merged: AssistantMessage]>([
  ['a longer text replaces', version(1, 'a'), version(2, 'ab'), version(2, 'ab')],
  ['an older version is dropped', version(5, 'a'), version(4, 'abc'), version(5, 'a')],
  ['a shorter text only moves the sequence', version(1, 'abc'), version(2, 'a'), version(2, 'abc')],
  ['the final version replaces all', version(1, 'abc'), version(2, 'a', 'stop'), version(2, 'a', 'stop')],
  ['a stop reason stays', version(1, 'a', 'stop'), version(2, 'ab'), version(2, 'ab', 'stop')],
  ['thinking alone replaces', version(1, 'abc'), version(2, null), version(2, null)],
  ['a known sequence stays', version(3, 'a'), version(undefined, 'ab'), version(3, 'ab')],
])('merging versions: %s', (_, existing, incoming, merged) => {
  expect(mergeStreamingAssistantMessage(existing, incoming)).toEqual(merged);
});
