/*
 * Runs the connections store against a bridge that answers from the table `answers`, so each step
 * can decide which requests succeed. The lists are loaded first, then two writes are refused and
 * two are granted, with the three counts compared after each pair.
 */
import { afterAll, expect, test } from 'vitest';
import { overrideBridge } from '../services/desktop-bridge';
import { useConnectionsStore } from './useConnectionsStore';

/** What the service answers by method and path; anything else is refused. */
let answers: Record<string, unknown> = {};
const undo = overrideBridge({
  api: {
    // A request that the table does not name gets 409 with a detail, the text that the store's
    // error must carry. An empty object counts as an answer and gives 200.
    fetch: async ({ method, path }) => {
      const reply = answers[`${method} ${path}`];
      const body = JSON.stringify(reply ?? { detail: 'Not now' });
      const headers = { 'content-type': 'application/json' };
      return { status: reply === undefined ? 409 : 200, statusText: '', headers, body };
    },
  },
});
afterAll(undo);

test('what is refused changes nothing and says why; what is answered leaves the list', async () => {
  const [ada, robin] = ['ada', 'robin'].map((username) => ({ id: `id of ${username}`, username }));
  // The null entry names nobody and is dropped in reading, hence one connection and not two.
  answers = { 'GET /api/connections': { connections: [ada, null] }, 'GET /api/connections/pending': [robin] };
  const store = useConnectionsStore.getState;
  await Promise.all([store().loadConnections(), store().loadPendingReceived()]);
  const known = () => [store().connections.length, store().pendingReceived.length, store().pendingCount];
  expect(known()).toEqual([1, 1, 1]);
  await expect(store().remove(ada!.id)).rejects.toThrow('Not now');
  await expect(store().accept(robin!.id)).rejects.toThrow('Not now');
  expect(known()).toEqual([1, 1, 1]);

  // Reading the lists is refused from here on, so the zeros can come only from the store's own
  // removal.
  answers = { 'DELETE /api/connections/id%20of%20ada': {}, 'POST /api/connections/id%20of%20robin/decline': {} };
  await store().remove(ada!.id);
  await store().decline(robin!.id);
  expect(known()).toEqual([0, 0, 0]);
});
