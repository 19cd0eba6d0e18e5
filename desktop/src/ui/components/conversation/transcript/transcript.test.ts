/*
 * Checks `normalizeMessage`, which turns a raw session message into the event that the transcript
 * shows, or into null when there is nothing to show. The table holds messages that must be read in
 * silence, among them some that give null on purpose; the last test holds unknown ones, which give
 * null as well but leave a warning.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { SessionMessage } from '../../../../shared/types';
import { normalizeMessage } from '.';

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
// Forgets the calls but keeps the silent implementation, so each test counts its own warnings
// alone.
afterEach(() => warn.mockClear());
const normalize = (message: object) => normalizeMessage(message as SessionMessage);
const inner = (...content: object[]) => ({ id: 'm1', content });

test.each([
  [{ type: 'result', subtype: 'success' }, null],
  [{ type: 'system', subtype: 'init' }, null],
  [
    { type: 'system', subtype: 'error', uuid: 'e', error: '' },
    { kind: 'error', uuid: 'e', error: 'Unknown error' },
  ],
  [
    { type: 'system', subtype: 'interrupt', uuid: 'i' },
    { kind: 'interrupt', uuid: 'i', id: '', toolUseId: undefined, toolName: '', questions: [], toolInput: {} },
  ],
  [
    {
      type: 'assistant',
      message: inner({ type: 'image', x: 1 }, { type: 'tool_use', id: 't', name: 'n', display: 'x' }),
    },
    {
      kind: 'assistant',
      uuid: 'm1',
      contents: [
        { type: 'text', text: '{"type":"image","x":1}' },
        { type: 'tool_use', id: 't', name: 'n', input: undefined },
      ],
    },
  ],
  [{ type: 'user', uuid: 'u', message: inner({ type: 'text', text: 'a' }, { type: 'tool_result' }) }, null],
  [
    {
      type: 'user',
      uuid: 'u',
      message: inner({ type: 'tool_result', tool_use_id: 't', content: [{ text: ' a' }, { text: '  ' }, 7] }),
    },
    { kind: 'tool_result', uuid: 'u', toolUseId: 't', isError: false, content: ' a\n{\n  "text": "  "\n}\n7' },
  ],
])('%j is read without a warning', (message, event) => {
  const read = normalize(message);
  // A null row is compared as `[null]` with `[null]`. `toEqual` takes an undefined key for a
  // missing one, so `input: undefined` would also match an event without `input`.
  expect(event ? read : [read]).toEqual(event ?? [null]);
  expect(warn).not.toHaveBeenCalled();
});

test('what is unknown is dropped with a word', () => {
  expect([normalize({ type: 'new' }), normalize({ type: 'system', subtype: 'new' })]).toEqual([null, null]);
  expect(warn.mock.calls).toEqual([
    ['[normalizeMessage] Unknown message type:', 'new'],
    ['[normalizeMessage] Unknown system subtype:', 'new'],
  ]);
});
