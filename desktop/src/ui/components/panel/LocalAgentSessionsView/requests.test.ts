/*
 * Runs the session requests against the real panel store, with only the bridge's `fetch` replaced.
 * Each test sets `answer` to decide the reply, calls a request, and then looks at the store, the
 * alerts and the list of what was asked. Agent events are fed in through the store's own handler,
 * so the tests also cover how events and replies that cross each other are settled.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { overrideBridge } from '../../../services/desktop-bridge';
import { usePanelStore } from '../../../store/usePanelStore';
import { resetUserData } from '../../../store/user-reset';
import {
  answerLocalAgentPermission,
  cancelLocalAgentTurn,
  closeLocalAgentSession,
  loadLocalAgentHistory,
  sendLocalAgentFollowUp,
} from './requests';

/** What the service answers, and what it was asked. */
let answer: (path: string) => { status?: number; body?: object } = () => ({});
/**
 * Every call is recorded before it is answered, so an empty list proves that nothing was sent.
 */
let asked: { path: string; body: object }[] = [];
const undo = overrideBridge({
  api: {
    fetch: async ({ path, body }) => {
      asked.push({ path, body: JSON.parse(body ?? '{}') });
      const { status = 200, body: reply = {} } = answer(path);
      return {
        status,
        statusText: '',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(reply),
      };
    },
  },
});
afterAll(undo);

const panel = () => usePanelStore.getState();
/**
 * The key joins the conversation id 'A' and the local session id 'l'. It is read anew at each
 * call, since a kept object would not show later changes.
 */
const session = () => panel().localAgentSessions['A:l']!;
const alerts = () => panel().notifications.map(({ message }) => message);
const event = (type: string, fields: object = {}, workspace?: string) =>
  panel().handleLocalAgentEvent({ sessionId: 'A', localSessionId: 'l', workspace, event: { type, ...fields } });

// The event comes after the reset, so each test begins with one session in workspace 'w' and one
// open request 'p'.
beforeEach(() => {
  answer = () => ({});
  asked = [];
  resetUserData();
  event('permission_request', { permission_id: 'p', options: [{ id: 'allow_once' }] }, 'w');
});

test('a history that comes after its session was closed does not bring it back', async () => {
  answer = () => ({ body: { success: true, events: [{ id: 's', event: { type: 'completed' } }] } });
  await loadLocalAgentHistory(session());
  expect(session().events.map(({ id }) => id)).toEqual(['s']);
  expect(asked).toEqual([{ path: '/api/local-agent/events', body: { thread_id: 'A', session_id: 'l', tail: 50 } }]);
  // Deliberately not awaited: the 'stopped' event removes the session while the reply is still on
  // its way, and the reply must then find nothing to fill.
  const loading = loadLocalAgentHistory(session());
  event('stopped');
  await loading;
  expect(panel().localAgentSessions).toEqual({});
});

test('an answer counts once the agent has it', async () => {
  const request = () => session().permissions.p!;
  // The call succeeds, yet the agent was reloaded, so the request must stay open.
  answer = () => ({ body: { reloaded: true } });
  await answerLocalAgentPermission(session(), request(), 'allow_once');
  expect(request().resolvedAt).toBeUndefined();

  // A refusal leaves its text on the request but no `resolvedAt`, so the same request can be
  // answered again below.
  answer = () => ({ status: 409, body: { detail: 'The agent is away.' } });
  await answerLocalAgentPermission(session(), request(), 'allow_once');
  expect(request()).toMatchObject({ error: 'The agent is away.' });
  expect(request().resolvedAt).toBeUndefined();
  expect(alerts()).toEqual(['The agent is away.']);

  answer = () => ({ body: { reloaded: false } });
  await answerLocalAgentPermission(session(), request(), 'allow_once');
  // The answer that succeeds also clears the error left by the one before.
  expect(request()).toMatchObject({ selectedOptionId: 'allow_once', error: undefined });
  expect(request().resolvedAt).toBeDefined();
});

test('an older history asks nothing again that was answered, nor what a restarted agent has forgotten', async () => {
  const request = { id: 'r', event: { type: 'permission_request', permission_id: 'p' } };
  await answerLocalAgentPermission(session(), session().permissions.p!, 'allow_once');
  // The history brings the same `permission_id` without an answer; the answer held in the store
  // must outlast it.
  answer = () => ({ body: { success: true, events: [request] } });
  await loadLocalAgentHistory(session());
  expect(session().permissions.p).toMatchObject({ selectedOptionId: 'allow_once', resolvedAt: expect.any(Number) });

  const restart = { type: 'started', resumed: true };
  event('started', restart);
  // Here the resumed start follows the request in the history, so the request belongs to the
  // earlier run and is dropped.
  answer = () => ({ body: { success: true, events: [request, { id: 's', event: restart }] } });
  await loadLocalAgentHistory(session());
  expect(session().permissions).toEqual({});
});

test('a session that the service no longer knows can be closed, but not cancelled', async () => {
  answer = () => ({ status: 404, body: { detail: 'Unknown local agent session: l' } });
  // Cancelling does not pass `mayBeUnknown`, so the same 404 that closing accepts is a failure
  // here and raises an alert.
  expect(await cancelLocalAgentTurn(session())).toBe(false);
  expect(alerts()).toEqual(['Unknown local agent session: l']);
  await closeLocalAgentSession(session());
  expect(panel().localAgentSessions).toEqual({});
});

test('without a workspace nothing is sent', async () => {
  const lost = { ...session(), workspace: undefined };
  expect(await sendLocalAgentFollowUp(lost, 'Hello')).toBe(false);
  await answerLocalAgentPermission(lost, lost.permissions.p!, 'allow_once');
  expect(asked).toEqual([]);
  // Sorted, so the check does not hang on the order in which the alerts are kept.
  expect(alerts().sort()).toEqual([
    'Local agent permission is missing workspace routing.',
    'Local agent session is missing workspace routing.',
  ]);
});
