/*
 * Checks which prompts count as waiting, which messages stay in the transcript beside them, and
 * when a retry is offered. The fixtures differ only in the flags and ids that the case at hand
 * depends on.
 */
import { expect, test } from 'vitest';
import type { SessionMessage, SessionStatus } from '../../../shared/types';
import { localPromptPlaceholder, type QueuedPrompt } from '../../store/useAppStore';
import { isRetryOffered } from './retry-offer';
import { waitingPrompts, withoutWaitingPrompts } from './waiting-prompts';

const queued = (id: string, fields: Partial<QueuedPrompt> = {}): QueuedPrompt => ({
  id,
  content: id,
  source: 'user_message',
  confirmed: false,
  ...fields,
});
const failure: SessionMessage = { type: 'system', subtype: 'error', uuid: 'e', error: 'No answer' };
const ended: SessionMessage = { type: 'result', subtype: 'success', uuid: 'r' } as SessionMessage;

test('a prompt stands above the composer or in the transcript, never in both', () => {
  const starting = queued('starting');
  const behind = queued('behind', { sentBehindTurn: true });
  const elsewhere = queued('elsewhere', { confirmed: true });
  const takenUp = queued('taken up', { confirmed: true });
  const echo = { ...localPromptPlaceholder(takenUp), uuid: 'from the service' };
  const messages = [echo, ...[starting, behind, elsewhere].map(localPromptPlaceholder)];
  // `starting` has neither flag, so it isn't waiting. `takenUp` is confirmed, but a message with a
  // uuid from the service carries its queue id, which ends its wait.
  const waiting = waitingPrompts({ queuedPrompts: [starting, behind, elsewhere, takenUp], messages });
  expect(waiting).toEqual([behind, elsewhere]);
  expect(withoutWaitingPrompts(messages, waiting)).toEqual([echo, localPromptPlaceholder(starting)]);
  // `toBe` asks for the same array, not an equal one: with nothing waiting, no new list may be
  // made.
  expect(withoutWaitingPrompts(messages, [])).toBe(messages);
});

test('trying again is offered where prompts wait behind a failure', () => {
  const next = queued('next', { confirmed: true });
  const placeholder = localPromptPlaceholder(next);
  const isOffered = (messages: SessionMessage[], status: SessionStatus = 'error', queuedPrompts = [next]) =>
    isRetryOffered({ queuedPrompts, messages, status });
  expect(isOffered([placeholder, failure, ended])).toBe(true);
  expect(isOffered([placeholder, failure, ended], 'running')).toBe(false);
  // This prompt's queue id matches no waiting one, so it stays in the transcript after the
  // failure, and no retry is expected.
  expect(isOffered([failure, { ...placeholder, queue_item_id: 'x' }])).toBe(false);
  expect(isOffered([failure], 'error', [])).toBe(false);
});
