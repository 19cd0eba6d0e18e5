/*
 * Drives the approvals store against a bridge whose requests stay open until the test answers
 * them, so that pushes, decisions and a sign-out can fall between a request and its reply. Each
 * request adds its path and a function that answers it to two lists, and the assertions read the
 * store's state and those paths. The user is signed in before each test, as a load returns at once
 * otherwise.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ApiFetchRequest, ApiFetchResponse } from '../../shared/types';
import { approvalRequestTitle } from '../lib/system-requests';
import { overrideBridge } from '../services/desktop-bridge';
import { useApprovalsStore } from './useApprovalsStore';
import { useAuthStore } from './useAuthStore';
import { resetUserData } from './user-reset';

const store = () => useApprovalsStore.getState();
const listed = () => store().requests.map(({ id }) => id);
const connection = (id: string) => ({ id, kind: 'local_agent_connection' as const, tool_input: {} });
const payment = (id: string) => ({ id, kind: 'wallet_user_action' as const, tool_input: {} });

const openExternal = vi.fn(async () => {});
let paths: string[];
let answers: ((body: object) => Promise<void>)[];
let restore: () => void;

beforeEach(() => {
  paths = [];
  answers = [];
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const fetch = ({ path }: ApiFetchRequest) =>
    new Promise<ApiFetchResponse>((resolve) => {
      paths.push(path);
      answers.push(async (body) => {
        const headers = { 'content-type': 'application/json' };
        resolve({ status: 200, statusText: '', headers, body: JSON.stringify(body) });
        // Lets the pending promise callbacks run first, so that the store has dealt with the
        // reply, or sent its next request, once the answer is awaited.
        await new Promise((settled) => setImmediate(settled));
      });
    });
  restore = overrideBridge({ api: { fetch }, openExternal });
  useAuthStore.setState({ isAuthenticated: true });
});
afterEach(() => {
  resetUserData();
  restore();
  vi.restoreAllMocks();
  openExternal.mockClear();
});

/**
 * Settles the oldest open request, so the order of the store's calls decides which reply goes
 * where; with none open it throws.
 */
const answer = (body: object) => answers.shift()!(body);

test('a load never undoes what was pushed while it ran', async () => {
  void store().load();
  store().add(connection('new'), 'local_agent_connection');
  store().remove('old');
  // The push and the removal have raised the change count from 0 to 2 since the load began: this
  // reply is dropped and the list is asked for again.
  await answer({ permissions: [connection('old')] });
  expect(listed()).toEqual(['new']);
  await answer({ permissions: [connection('new'), { id: 'other', kind: 'tool_call' }, payment('card')] });
  expect(listed()).toEqual(['new', 'card']);

  store().add(connection('new'), 'local_agent_connection');
  store().add(payment('wrong notice'), 'local_agent_connection');
  expect(listed()).toEqual(['new', 'card']);

  void store().load();
  await answer({ detail: 'not a list' });
  expect(store()).toMatchObject({ loadFailed: true, requests: [{ id: 'new' }, { id: 'card' }] });
});

test("a name turns none of the application's words round", async () => {
  void store().load();
  // U+202E makes the text after it run from right to left, so the title has to show it as an
  // escape.
  await answer({ permissions: [{ ...connection('a'), tool_input: { agent_name: 'Mika\u202e' } }] });
  expect(approvalRequestTitle(store().requests[0]!)).toBe('Mika\\u202e wants to connect');
});

test('nothing that was under way at sign-out reaches the next user', async () => {
  void store().decide(payment('card'), true);
  void store().load();
  resetUserData();
  // This goes to the launch request, which was sent before the list; its user has gone, so no
  // browser opens.
  await answer({ url: 'https://pay.example/card' });
  await answer({ permissions: [connection('old')] });
  expect(openExternal).not.toHaveBeenCalled();
  expect(store()).toMatchObject({ requests: [], decidingId: null, selectedId: null, error: '' });
});

test.each([{}, { url: '/home/ada/run.sh' }, { url: 'file:///etc/passwd' }])(
  'a payment step that leads to no web page (%j) has failed and stays',
  async (reply) => {
    store().add(payment('card'), 'wallet_user_action');
    void store().decide(payment('card'), true);
    await answer(reply);
    expect(openExternal).not.toHaveBeenCalled();
    expect(store()).toMatchObject({ error: expect.stringContaining('secure page'), requests: [{ id: 'card' }] });
    // The failed decision has started a load of its own, which is the last request sent.
    expect(paths.at(-1)).toContain('/api/permissions');
  },
);
