/** What the transcript's pure functions make of a list, and that they leave alone what doesn't change. */
import { describe, expect, test } from 'vitest';
import type { SessionMessage, ToolResultBlock } from '../../../shared/types';
import {
  addInterruptPlaceholders,
  applyToolProgress,
  applyToolResult,
  collapseDuplicateInterrupts,
  confirmPendingPrompt,
  createSessionRecord,
  dequeueEchoedPrompt,
  deriveSessionTitle,
  dropEmptyAssistantMessages,
  interruptPendingTools,
  mergeHydratedHistory,
  type QueuedPrompt,
  removeInterruptPlaceholder,
  removeLocalPromptPlaceholders,
  reopenInterruptedTool,
  resortAfterInsert,
  sortByEventSeq,
  upsertLocalPromptPlaceholder,
  upsertSessionMessage,
} from '.';

/** A message without a sequence is a placeholder. */
const at = (eventSeq?: number, uuid = `m${eventSeq ?? '-'}`): SessionMessage => ({
  type: 'system',
  subtype: 'error',
  error: '',
  uuid,
  eventSeq,
});
/**
 * Joins the uuids, so one string shows both order and content: `at(3)` reads as `m3`, a
 * placeholder as `m-`.
 */
const ids = (messages: SessionMessage[]) => messages.map(({ uuid }) => uuid).join(' ');
const interrupt = (id: string, questions?: unknown[]): SessionMessage => ({
  type: 'system',
  subtype: 'interrupt',
  uuid: id,
  id,
  tool_name: 'Bash',
  questions,
});
/**
 * The content defaults to the id, so the same entry can be looked up by either.
 */
const queued = (id: string, content = id): QueuedPrompt => ({ id, content, source: 'user_message', confirmed: false });

// In the second row 2 moves in front of 3 while the placeholder stays behind 3. In the third the
// placeholder keeps the head of the list although the two after it change places.
test.each([
  [[at(3), at(1), at()], 'm1 m3 m-'],
  [[at(1), at(3), at(), at(2)], 'm1 m2 m3 m-'],
  [[at(), at(2), at(1)], 'm- m1 m2'],
])('messages come in the order of their sequence (%#)', (messages, expected) => {
  expect(ids(sortByEventSeq(messages))).toBe(expected);
});

test.each([
  [[at(1), at(4), at(5)], 'm1 m4 m5'],
  [[at(3), at(), at(2)], 'm2 m3 m-'],
  [[at(), at(2)], 'm- m2'],
])('an appended message is sorted in only where it must be (%#)', (messages, expected) => {
  // The last element plays the message just added; `false` says that it replaced none.
  const result = resortAfterInsert(messages, messages.at(-1)!, false);
  expect(ids(result)).toBe(expected);
  // Where the order was right already, as in the first and third rows, the same array must come
  // back, not an equal copy.
  if (ids(messages) === expected) expect(result).toBe(messages);
});

// The page covers 1 to 11. `gone` has sequence 4 but isn't in the page, so it is dropped; 12 is
// newer and stays. The local placeholder of `q` gives way to the echo that carries its queue id.
test('a first page keeps what is newer than it, and shows no prompt twice', () => {
  const page = [...Array(10)].map((_, index) => at(index + 1));
  const echo: SessionMessage = { type: 'user_prompt', uuid: 'e', prompt: 'Go', queue_item_id: 'q', eventSeq: 11 };
  const shown = [at(4, 'gone'), at(12), ...upsertLocalPromptPlaceholder([], queued('q'))];
  expect(ids(mergeHydratedHistory([...page, echo], shown))).toBe(`${ids(page)} e m12`);
});

test('a repeated message keeps its place; a queued prompt moves behind what was said while it waited', () => {
  const list = [at(1), ...upsertLocalPromptPlaceholder([], queued('q', 'Go')), at(2)];
  const echo: SessionMessage = { type: 'user_prompt', uuid: 'e', prompt: 'Go', queue_item_id: 'q' };
  const echoed = upsertSessionMessage(list, echo);
  // The placeholder stood between `m1` and `m2`. Its echo, matched by `queue_item_id`, takes it
  // out and goes to the end.
  expect(ids(echoed.messages)).toBe('m1 m2 e');
  // `list[1]` is that placeholder: once the echo is there, it must not come back.
  expect(upsertSessionMessage(echoed.messages, list[1]!).messages).toBe(echoed.messages);
  // A new object with the uuid `m1` takes the place of the old one, so the length stays 3.
  expect(upsertSessionMessage(echoed.messages, at(1)).messages).toHaveLength(3);
});

// The merged entry stands where the first one stood, and the later one's empty list doesn't wipe
// out the question.
test('two entries of one question become one, with the questions that it has', () => {
  const result = collapseDuplicateInterrupts([interrupt('a', [1]), at(1), interrupt('a', [])]);
  expect(result).toMatchObject([{ id: 'a', questions: [1] }, { uuid: 'm1' }]);
});

describe('waiting prompts', () => {
  const queue = [queued('a'), queued('b')];
  // The expected flags follow queue order. Without an id the text `a` finds the first entry; an id
  // that isn't queued adds a third, confirmed from the start.
  test.each([
    ['by id', 'b', 'b', [false, true]],
    ['by text', undefined, 'a', [true, false]],
    ['as a new one', 'c', 'c', [false, false, true]],
  ])('are confirmed %s', (_name, id, content, expected) => {
    expect(confirmPendingPrompt(queue, id, content).map(({ confirmed }) => confirmed)).toEqual(expected);
  });
  test('leave the queue by id, else the oldest first', () => {
    expect(dequeueEchoedPrompt(queue, 'b')).toEqual([queue[0]]);
    // An unknown id takes out `a`, the oldest, and leaves `b`.
    expect(dequeueEchoedPrompt(queue, 'unknown')).toEqual([queue[1]]);
  });
});

test('a tool gathers output, then its result, each event once', () => {
  const result = (fields: Partial<ToolResultBlock> = {}): ToolResultBlock => ({
    type: 'tool_result',
    tool_use_id: 't',
    content: 'done',
    is_error: false,
    ...fields,
  });
  let state = { toolData: {}, toolEventIds: {} };
  state = applyToolProgress(state, 't', 'one', 'e1');
  // `e2` comes twice, but `two` is added once, on a line of its own.
  state = applyToolProgress(applyToolProgress(state, 't', 'two', 'e2'), 't', 'two', 'e2');
  expect(state.toolData).toEqual({ t: { status: 'pending', items: [{ type: 'progress', content: 'one\ntwo' }] } });
  state = applyToolResult(state, result({ system_messages: ['Note'] }), 'e3');
  // The result from `e3` has already replaced the progress. This one changes the status to `error`
  // but adds no second result item.
  state = applyToolResult(state, result({ is_error: true }), 'e4');
  expect(state.toolData).toMatchObject({ t: { status: 'error', items: [{ text: 'Note' }, { type: 'result' }] } });
  // `e4` has been taken, so even a result that reports success changes nothing and the same state
  // comes back.
  expect(applyToolResult(state, result(), 'e4')).toBe(state);
  // A replay tells the output of a finished tool once more, under other ids.
  expect(applyToolProgress(state, 't', 'one', 'e5').toolData).toBe(state.toolData);
});

test('a tool may be called what every object has', () => {
  // A plain object already answers to `constructor` through its prototype, so a simple lookup
  // would mistake that function for an entry.
  const state = applyToolProgress({ toolData: {}, toolEventIds: {} }, 'constructor', 'one', 'e1');
  expect(state.toolData.constructor).toEqual({ status: 'pending', items: [{ type: 'progress', content: 'one' }] });
});

test('what changes nothing gives back the very same list or map', () => {
  const messages = [at(1), interrupt('a'), at()];
  const queue = [queued('q')];
  const tools = { t: { status: 'success' as const, items: [] } };
  const record = createSessionRecord('s');
  // Each pair is a result and what it must be identical to. The `confirmPendingPrompt` row
  // compares a length instead: confirming `q` again must not add a second entry.
  for (const [result, input] of [
    [sortByEventSeq(messages), messages],
    [collapseDuplicateInterrupts(messages), messages],
    [dropEmptyAssistantMessages(messages), messages],
    [removeInterruptPlaceholder(messages, 'b'), messages],
    [removeLocalPromptPlaceholders(messages, new Set(['q'])), messages],
    [addInterruptPlaceholders(messages, [{ toolUseId: 'a', toolName: '', input: {}, kind: '' }]), messages],
    [confirmPendingPrompt([{ ...queue[0]!, confirmed: true }], undefined, 'q').length, 1],
    [interruptPendingTools(tools), tools],
    [reopenInterruptedTool(tools, 't'), tools],
    [dequeueEchoedPrompt(record.queuedPrompts), record.queuedPrompts],
  ]) {
    // `toBe` checks identity; an equal copy would fail here.
    expect(result).toBe(input);
  }
});

// The second text has 101 characters. Its first 100 end in a space, which is trimmed before the
// dots are added, so 99 letters remain. An empty prompt gives no title at all.
test.each([
  ['[Slack]\nFix the build\nplease', 'Fix the build'],
  [`${'x'.repeat(99)} y`, `${'x'.repeat(99)}...`],
  ['', undefined],
])('a session is named after its prompt (%#)', (text, title) => {
  expect(deriveSessionTitle(text)).toBe(title);
});
