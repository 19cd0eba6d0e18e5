/*
 * Checks the plain functions beneath the message list without drawing anything: row keys, the
 * choice of the runway prompt, estimated heights and the cutting into groups. Messages are bare
 * objects cast to the type, holding just the fields that a case depends on.
 */
import { expect, test } from 'vitest';
import type { SessionMessage } from '../../../../shared/types';
import { bottomRunwayKey, estimateMessageHeight, messageKey, uniqueMessageKeys } from '.';
import { GROUP_ROWS, groupRows } from './group-rows';

const message = (fields: object) => fields as SessionMessage;
const prompt = (fields = {}) => message({ type: 'user_prompt', prompt: 'Hi', ...fields });

test('a row keeps its key while its message is queued, streams and is stored', () => {
  const placeholder = prompt({ uuid: 'local-user-prompt:1', queue_item_id: 'q1', author_role: 'self' });
  // The uuids and positions differ, yet both give "user_prompt_queue:q1", since the queue id goes
  // before all else.
  expect(messageKey(placeholder, 3)).toBe(messageKey(prompt({ uuid: 'e9', queue_item_id: 'q1' }), 0));
  expect(messageKey(message({ type: 'assistant', uuid: 'e1', message: { id: 'm1' } }), 0)).toBe('m1');
  const error = message({ type: 'system', subtype: 'error', error: 'x' });
  // Without ids the keys come from the content, so equal prompts collide: the first stays bare,
  // the next get #1 and #2. An unknown type has only its position, here 4.
  expect(uniqueMessageKeys([prompt(), error, prompt(), prompt(), message({ type: 'new' })])).toEqual([
    'user_prompt:Hi::',
    'system:error::x::',
    'user_prompt:Hi::#1',
    'user_prompt:Hi::#2',
    'message:index:4',
  ]);
});

test('the runway is for prompts of the user and the platform', () => {
  const keyOf = (last: object) => bottomRunwayKey([prompt({ uuid: 'a' }), message(last)]);
  expect(keyOf(prompt({ uuid: 'b', author_role: 'external' }))).toBeUndefined();
  expect(keyOf(prompt({ uuid: 'b', author_role: 'platform' }))).toBe('b');
  expect(keyOf({ type: 'result' })).toBeUndefined();
  expect(bottomRunwayKey([])).toBeUndefined();
});

test('heights are near the usual ones', () => {
  const blocks = (...types: string[]) => ({ type: 'assistant', message: { content: types.map((type) => ({ type })) } });
  const messages = [blocks(), blocks('tool_use', 'text'), blocks('tool_use'), blocks('text'), prompt(), { type: 'x' }];
  expect(messages.map((entry) => estimateMessageHeight(message(entry)))).toEqual([0, 180, 84, 124, 88, 120]);
});

test('rows stay in their group when older and newer ones come', () => {
  const keys = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => `k${from + index}`);
  const starts = new Set<string>();
  // Each call shares the same starts, as successive drawings of one list do. It returns the group
  // key of each row, after checking that the groups cover all rows in order.
  const groupOf = (all: string[], turns: string[] = []) => {
    const groups = groupRows(all, new Set(turns), starts);
    expect(groups.flatMap(({ from, to }) => all.slice(from, to))).toEqual(all);
    return new Map(groups.flatMap(({ key, from, to }) => all.slice(from, to).map((row) => [row, key])));
  };
  // 130 rows make groups that begin at k200, k250 and k300.
  const before = groupOf(keys(200, 330));
  expect(new Set(before.values()).size).toBe(Math.ceil(130 / GROUP_ROWS));
  // Counting from k70 alone would cut at k220; the remembered k200 closes the group from k170
  // after 30 rows instead. The turn at k330 isn't cut by size, so it holds all 170 rows to the
  // end.
  const after = groupOf(keys(70, 500), ['k330']);
  for (const [row, group] of before) expect(after.get(row)).toBe(group);
  expect(after.get('k499')).toBe('k330');
});
