/*
 * Checks that words sent as an answer come back to the prompt unless the agent has got them. Each
 * case keeps such words, dismisses the request and lets prepared replies tell what the service
 * knows.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StoredSession } from '../../../shared/types';
import { overrideBridge } from '../../services/desktop-bridge';
import { keepDraft, readDrafts } from '../../services/drafts';
import { type AnswerDraft, answerDraftName, useAppStore } from '.';

afterEach(() => void vi.useRealTimers());

const AWAY = { status: 503, events: [] };
const NOTHING = { status: 200, events: [] };
const answered = (message: string) => ({
  status: 200,
  events: [{ type: 'interrupt_response', data: { response: { answers: [{ message }] } } }],
});

// A 503 isn't counted as a look, so four of them still leave room for the answer; three empty
// replies use up all looks, and a 404 ends the asking at once.
test.each([
  ['were read, as soon as the service can say so', [AWAY, AWAY, AWAY, AWAY, answered('In May')], ''],
  ['came after the answer of another device', [NOTHING, answered('In June')], 'In May'],
  ['nobody has heard of', [NOTHING, NOTHING, NOTHING], 'In May'],
  ['belong to a session that has gone', [{ status: 404, events: [] }], 'In May'],
])('own words that %s', async (_, replies, left) => {
  vi.useFakeTimers();
  const fetch = async () => {
    const { status, events } = replies.shift()!;
    const headers = { 'content-type': 'application/json' };
    return { status, statusText: '', headers, body: JSON.stringify({ events }) };
  };
  overrideBridge({ api: { fetch } });
  await readDrafts('ada');
  const { changeDraft, handleServerEvent } = useAppStore.getState();
  handleServerEvent({ type: 'session.list', payload: { sessions: [{ id: 's', status: 'idle' } as StoredSession] } });
  // The cases share one store, so the text of the one before must go.
  changeDraft('s', () => '');
  keepDraft(answerDraftName('q'), { choices: [], sent: ['In May'] } satisfies AnswerDraft);
  handleServerEvent({ type: 'permission.dismissed', payload: { sessionId: 's', toolUseId: 'q' } });
  await vi.runAllTimersAsync();
  // No reply may be left over: that shows how often the service was asked.
  expect([replies, useAppStore.getState().prompt]).toEqual([[], left]);
});
