/*
 * Runs `sendPrompt` against the app store, with the sign-in bridge replaced and outgoing events
 * collected in `sent`. The auth header is a promise that a test settles through `isSignedIn` or
 * `isSignedOut`, so the store can be changed while a send is waiting. User data is reset before
 * each test and the bridge restored after it. The sending flag in the tested module is not reset
 * here, so every send that has begun must settle within its own test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ClientEvent } from '../../shared/types';
import { overrideBridge } from '../services/desktop-bridge';
import { createSessionRecord, useAppStore } from '../store/useAppStore';
import { resetUserData } from '../store/user-reset';
import { sendPrompt } from './usePromptActions';

let sent: ClientEvent[] = [];
let isSignedIn: () => void;
let isSignedOut: (reason: Error) => void;
let undo: () => void;
const send = (event: ClientEvent) => void sent.push(event);
const app = () => useAppStore.getState();

beforeEach(() => {
  resetUserData();
  sent = [];
  // The executor runs at once, so both functions are set before a test uses them.
  const header = new Promise<{ Authorization: string }>((resolve, reject) => {
    isSignedIn = () => resolve({ Authorization: 'Bearer x' });
    isSignedOut = reject;
  });
  undo = overrideBridge({ auth: { getAuthHeader: () => header } });
  useAppStore.setState({ agentSlug: 'scout', sessions: { a: createSessionRecord('a'), b: createSessionRecord('b') } });
});
afterEach(() => undo());

test('one prompt goes to the session it was meant for, and text typed meanwhile stays', async () => {
  useAppStore.setState({ activeSessionId: 'a', prompt: 'First' });
  const sending = sendPrompt(send);
  // The first call still waits for the header, so the second is turned away by the sending flag.
  expect(await sendPrompt(send)).toBe(false);
  // Stands for a user who typed on in `a` and then opened `b`. The draft of `a` still begins with
  // the sent text, and only "And then" may remain of it.
  useAppStore.setState({ activeSessionId: 'b', prompt: 'Second', drafts: { a: 'FirstAnd then' } });
  isSignedIn();
  expect(await sending).toBe(true);
  expect(app().drafts).toEqual({ a: 'And then' });
  expect(sent).toMatchObject([{ type: 'session.continue', payload: { sessionId: 'a', prompt: 'First' } }]);
  expect(app().prompt).toBe('Second');
  expect(app().sessions.a?.messages).toMatchObject([{ prompt: 'First' }]);
});

test('the start card begins a new session, whichever one is open', async () => {
  isSignedIn();
  // The prompt goes out with its spaces, as trimming only decides whether it is empty. The blank
  // folder is sent as undefined.
  useAppStore.setState({ activeSessionId: 'a', prompt: ' Go ', cwd: ' ' });
  expect(await sendPrompt(send, { newSession: true })).toBe(true);
  const { pendingStartItems, pendingStart, prompt, activeSessionId } = app();
  expect(sent).toMatchObject([
    { type: 'session.start', payload: { prompt: ' Go ', agentSlug: 'scout', queueItemId: pendingStartItems[0]?.id } },
  ]);
  expect(sent[0]).toMatchObject({ payload: { cwd: undefined, workspaceId: undefined, permissionMode: 'autoReview' } });
  expect({ pendingStart, prompt, activeSessionId }).toEqual({ pendingStart: true, prompt: '', activeSessionId: null });
  useAppStore.setState({ prompt: 'Again' });
  // The first start is still pending and no session is open, so this prompt would begin a second
  // one and is refused.
  expect(await sendPrompt(send)).toBe(false);
  useAppStore.setState({ activeSessionId: 'b' });
  // With `b` open, a new session is still held back by the pending start, while a message to `b`
  // may go. The refused call sends nothing, so the message is the second event.
  expect([await sendPrompt(send, { newSession: true }), await sendPrompt(send)]).toEqual([false, true]);
  expect(sent[1]).toMatchObject({ type: 'session.continue', payload: { sessionId: 'b', prompt: 'Again' } });
});

// The first case passes the sign-in and stops at the blank agent; the second fails at the sign-in
// itself. Both must keep the prompt and send no event.
test.each([
  ['Agent is required to start a session.', { agentSlug: ' ' }, true],
  ['Authentication required. Please sign in.', {}, false],
])('a prompt that cannot go stays: %s', async (text, state, hasUser) => {
  useAppStore.setState({ prompt: 'Go', ...state });
  if (hasUser) isSignedIn();
  else isSignedOut(new Error(text));
  expect(await sendPrompt(send)).toBe(false);
  expect(app()).toMatchObject({ prompt: 'Go', globalError: text, pendingStart: false });
  expect(sent).toEqual([]);
});
